import { once } from "node:events";
import { Worker } from "node:worker_threads";
import type { SourceQuality } from "../../../../shared/knowledge/sources.ts";
import type { SourceAdapterInput } from "./adapter.ts";

export interface Conversion {
  /** In UTF-8: bytes pass between threads without a copy. */
  markdown: Uint8Array;
  quality: SourceQuality;
}

export type ConversionReply = Conversion | { failure: string };

/** Converts one file at a time in a worker, so that a large or hostile one can't stall the host or exhaust its memory. */
export class Converter {
  readonly #timeLimitMs: number;
  #worker: Worker | null = null;

  constructor(timeLimitMs = 120_000) {
    this.#timeLimitMs = timeLimitMs;
  }

  async convert(input: SourceAdapterInput): Promise<Conversion> {
    this.#worker ??= this.#start();
    this.#worker.postMessage(input);
    const signal = AbortSignal.timeout(this.#timeLimitMs);
    const [reply] = (await once(this.#worker, "message", { signal }).catch((error: NodeJS.ErrnoException) => {
      this.stop();
      if (signal.aborted) throw new Error("整理超时，文件可能过大或已损坏。");
      throw error.code === "ERR_WORKER_OUT_OF_MEMORY" ? new Error("文件过大，整理时内存不足，请拆分后再导入。") : error;
    })) as [ConversionReply];
    if ("failure" in reply) throw new Error(reply.failure);
    return reply;
  }

  /** The next conversion starts a new worker. */
  stop(): void {
    void this.#worker?.terminate();
    this.#worker = null;
  }

  #start(): Worker {
    const worker = new Worker(new URL("./conversion-worker.ts", import.meta.url), {
      execArgv: [],
      resourceLimits: { maxOldGenerationSizeMb: 1_536 },
    });
    // A parser can also fail after its reply; unheard, that would end the host.
    return worker.on("error", () => worker === this.#worker && this.stop());
  }
}
