/*
 * Sends files to a worker with limits on time and memory, and gives back either a finished
 * conversion or a thrown error. Failures arrive in two ways, as a rejection of the run or as a
 * reply that holds a notice, and both leave here as exceptions.
 */
import type { SourceNotice } from "../../../../shared/knowledge/notices.ts";
import type { SourceQuality } from "../../../../shared/knowledge/sources.ts";
import { TimeLimitedWorker } from "../../../core/workers/time-limited-worker.ts";
import type { ConversionPurpose, SourceAdapterInput } from "./adapter.ts";
import { SourceFailure } from "./source-quality.ts";

export interface Conversion {
  /** In UTF-8: bytes pass between threads without a copy. */
  markdown: Uint8Array<ArrayBuffer>;
  quality: SourceQuality;
}

export interface ConversionJob extends SourceAdapterInput {
  purpose: ConversionPurpose;
}

export type ConversionReply = Conversion | { failure: SourceNotice };

/**
 * Each value is both the message with which the worker's run is rejected and the code of a notice,
 * so the two must stay the same.
 */
const limits = { timedOut: "timed_out", outOfMemory: "out_of_memory" } as const;

/** Converts one file at a time, off the event loop. */
export class Converter {
  readonly #worker: TimeLimitedWorker<ConversionJob, ConversionReply>;

  readonly #purpose: ConversionPurpose;

  constructor(timeLimitMs = 120_000, purpose: ConversionPurpose = "search") {
    this.#purpose = purpose;
    this.#worker = new TimeLimitedWorker({
      script: new URL("./conversion-worker.ts", import.meta.url),
      timeLimitMs,
      memoryLimitMb: 1_536,
      messages: limits,
    });
  }

  async convert(input: SourceAdapterInput, signal?: AbortSignal): Promise<Conversion> {
    // Other rejections are passed on unchanged.
    const reply = await this.#worker.run({ ...input, purpose: this.#purpose }, signal).catch((error: Error) => {
      const code = Object.values(limits).find((limit) => limit === error.message);
      throw code ? new SourceFailure({ code }) : error;
    });
    // The worker sends a failure as plain data; here it becomes an exception again.
    if ("failure" in reply) throw new SourceFailure(reply.failure);
    return reply;
  }

  /** The next conversion starts a new worker. */
  stop(): void {
    this.#worker.stop();
  }
}
