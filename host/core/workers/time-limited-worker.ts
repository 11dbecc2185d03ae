import { MessageChannel, Worker } from "node:worker_threads";
import { createSerialQueue } from "../../../shared/serial-queue.ts";
import { reportDamaged } from "../storage/damaged-files.ts";
import type { JobMessage, ThreadOrder } from "./answer-jobs.ts";

export interface WorkerOptions {
  /** A module that calls `answerJobs`: `new URL("./x-worker.ts", import.meta.url)`. */
  script: URL;
  /** For one job. */
  timeLimitMs: number;
  memoryLimitMb: number;
  /** What a job fails with when it exceeds a limit. */
  messages: { timedOut: string; outOfMemory: string };
}

interface Thread {
  worker: Worker;
  stopped: AbortController;
}

const EXIT_LIMIT_MS = 1_000;

/** Runs jobs in a thread, so that a large or hostile input can't stall the host or exhaust its memory. */
export class TimeLimitedWorker<Job, Result, News = never> {
  readonly #options: WorkerOptions;
  readonly #inTurn = createSerialQueue();
  #thread: Thread | null = null;

  constructor(options: WorkerOptions) {
    this.#options = options;
  }

  /** One job at a time. The signal ends the thread at once, and the job fails with its reason. */
  run(job: Job, signal?: AbortSignal): Promise<Result> {
    return this.#inTurn(async () => {
      signal?.throwIfAborted();
      const stop = () => this.stop(signal?.reason);
      signal?.addEventListener("abort", stop);
      return this.supervise(job).finally(() => signal?.removeEventListener("abort", stop));
    });
  }

  /** Runs a job beside any others. The signal only asks it to stop, so that it can clean up after itself. */
  async supervise(job: Job, signal?: AbortSignal, onNews?: (news: News) => void): Promise<Result> {
    this.#thread ??= this.#start();
    const { worker, stopped } = this.#thread;
    const { promise: outcome, resolve, reject } = Promise.withResolvers<Result>();
    const { port1: port, port2: threadsPort } = new MessageChannel();
    port.on("message", (message: JobMessage<Result, News>) => {
      if ("news" in message) onNews?.(message.news);
      else if ("damaged" in message) for (const file of message.damaged) reportDamaged(file);
      else if ("failure" in message) reject(new Error(message.failure));
      else resolve(message.result);
    });
    const fail = () => reject(stopped.signal.reason);
    const askToStop = () => port.postMessage("stop");
    const { timeLimitMs, messages } = this.#options;
    const timer = setTimeout(() => stopped.abort(new Error(messages.timedOut)), timeLimitMs);
    stopped.signal.addEventListener("abort", fail);
    signal?.addEventListener("abort", askToStop);
    try {
      if (signal?.aborted) askToStop();
      worker.postMessage({ job, port: threadsPort } satisfies ThreadOrder<Job>, [threadsPort]);
      return await outcome;
    } finally {
      clearTimeout(timer);
      stopped.signal.removeEventListener("abort", fail);
      signal?.removeEventListener("abort", askToStop);
      port.close();
    }
  }

  /** Ends the thread, and with it its jobs. The next job starts a new one. */
  stop(reason: unknown = new Error("The worker was stopped.")): void {
    this.#thread?.stopped.abort(reason);
  }

  /** For the host's last moment: lets the thread run its "exit" handlers, which its end with the host would skip. */
  exit(): void {
    const exited = new Int32Array(new SharedArrayBuffer(4));
    this.#thread?.worker.postMessage({ exited } satisfies ThreadOrder<Job>);
    if (this.#thread) Atomics.wait(exited, 0, 0, EXIT_LIMIT_MS);
  }

  #start(): Thread {
    const { script, memoryLimitMb, messages } = this.#options;
    const worker = new Worker(script, { execArgv: [], resourceLimits: { maxOldGenerationSizeMb: memoryLimitMb } });
    const stopped = new AbortController();
    const thread = { worker, stopped };
    stopped.signal.addEventListener("abort", () => {
      if (this.#thread === thread) this.#thread = null;
      void worker.terminate();
    });
    // An idle thread must not keep the process alive. A running job does, through its timer.
    worker.unref();
    // A job can also fail after its reply; without a listener, that would end the host.
    worker.on("error", (error: NodeJS.ErrnoException) => {
      stopped.abort(error.code === "ERR_WORKER_OUT_OF_MEMORY" ? new Error(messages.outOfMemory) : error);
    });
    worker.on("exit", () => stopped.abort(new Error("The worker was stopped.")));
    return thread;
  }
}
