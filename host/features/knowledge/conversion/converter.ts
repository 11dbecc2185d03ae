import type { SourceQuality } from "../../../../shared/knowledge/sources.ts";
import { TimeLimitedWorker } from "../../../core/workers/time-limited-worker.ts";
import type { SourceAdapterInput } from "./adapter.ts";

export interface Conversion {
  /** In UTF-8: bytes pass between threads without a copy. */
  markdown: Uint8Array<ArrayBuffer>;
  quality: SourceQuality;
}

/** Converts one file at a time, off the event loop. */
export class Converter {
  readonly #worker: TimeLimitedWorker<SourceAdapterInput, Conversion>;

  constructor(timeLimitMs = 120_000) {
    this.#worker = new TimeLimitedWorker({
      script: new URL("./conversion-worker.ts", import.meta.url),
      timeLimitMs,
      memoryLimitMb: 1_536,
      messages: {
        timedOut: "整理超时，文件可能过大或已损坏。",
        outOfMemory: "文件过大，整理时内存不足，请拆分后再导入。",
      },
    });
  }

  convert(input: SourceAdapterInput, signal?: AbortSignal): Promise<Conversion> {
    return this.#worker.run(input, signal);
  }

  /** The next conversion starts a new worker. */
  stop(): void {
    this.#worker.stop();
  }
}
