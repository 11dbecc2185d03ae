import { once } from "node:events";
import { Worker } from "node:worker_threads";
import { createSerialQueue } from "../../../shared/serial-queue.ts";
import type { JobReply } from "./answer-jobs.ts";

export interface WorkerOptions {
  /** A module that calls `answerJobs`: `new URL("./x-worker.ts", import.meta.url)`. */
  script: URL;
  /** For one job. */
  timeLimitMs: number;
  memoryLimitMb: number;
  /** What a job fails with when it exceeds a limit. */
  messages: { timedOut: string; outOfMemory: string };
}

/** Runs one job at a time in a thread, so that a large or hostile input can't stall the host or exhaust its memory. */
export class TimeLimitedWorker<Job, Result> {
  readonly #options: WorkerOptions;
  readonly #inTurn = createSerialQueue();
  #thread: { worker: Worker; stopped: AbortController } | null = null;

  constructor(options: WorkerOptions) {
    this.#options = options;
  }

  /** The signal ends the thread at once, and the job fails with its reason. */
  run(job: Job, signal?: AbortSignal): Promise<Result> {
    return this.#inTurn(async () => {
      signal?.throwIfAborted();
      const reply = await this.#send(job, signal);
      if ("failure" in reply) throw new Error(reply.failure);
      return reply.result;
    });
  }

  /** Ends the thread, and with it a running job. The next job starts a new one. */
  stop(): void {
    this.#thread?.stopped.abort(new Error("The worker was stopped."));
    void this.#thread?.worker.terminate();
    this.#thread = null;
  }

  async #send(job: Job, signal?: AbortSignal): Promise<JobReply<Result>> {
    const { timeLimitMs, messages } = this.#options;
    this.#thread ??= { worker: this.#start(), stopped: new AbortController() };
    const { worker, stopped } = this.#thread;
    worker.postMessage(job);
    const timer = setTimeout(() => stopped.abort(new Error(messages.timedOut)), timeLimitMs);
    const ended = signal ? AbortSignal.any([signal, stopped.signal]) : stopped.signal;
    try {
      const [reply] = await once(worker, "message", { signal: ended });
      return reply;
    } catch (error) {
      const { code } = error as NodeJS.ErrnoException;
      this.stop();
      if (code === "ERR_WORKER_OUT_OF_MEMORY") throw new Error(messages.outOfMemory);
      throw code === "ABORT_ERR" ? ended.reason : error;
    } finally {
      clearTimeout(timer);
    }
  }

  #start(): Worker {
    const { script, memoryLimitMb } = this.#options;
    const worker = new Worker(script, { execArgv: [], resourceLimits: { maxOldGenerationSizeMb: memoryLimitMb } });
    // An idle thread must not keep the process alive. A running job does, through its timer.
    worker.unref();
    // A job can also fail after its reply; without a listener, that would end the host.
    worker.on("error", () => {});
    return worker.on("exit", () => worker === this.#thread?.worker && this.stop());
  }
}
