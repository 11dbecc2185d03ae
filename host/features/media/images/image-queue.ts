import { AsyncResource } from "node:async_hooks";

/** Runs jobs in the order in which they came, a few at a time. */
export class PromptCorvantaImageQueue {
  readonly concurrency: number;
  readonly #pending: (() => Promise<void>)[] = [];
  activeCount = 0;

  constructor(concurrency = 2) {
    this.concurrency = Math.max(1, Math.floor(concurrency));
  }

  enqueue<Result>(
    run: () => Promise<Result>,
    onStart?: () => void,
    runInContext = (work: () => Promise<Result>) => work(),
  ): Promise<Result> {
    const { promise, resolve, reject } = Promise.withResolvers<Result>();
    const job = async () => {
      onStart?.();
      return runInContext(run);
    };
    // Bound to its caller: it must not run in the name of the thread whose job made room for it.
    this.#pending.push(AsyncResource.bind(() => job().then(resolve, reject)));
    this.#drain();
    return promise;
  }

  snapshot(): { activeCount: number; queuedCount: number } {
    return { activeCount: this.activeCount, queuedCount: this.#pending.length };
  }

  #drain(): void {
    while (this.activeCount < this.concurrency && this.#pending.length > 0) {
      const job = this.#pending.shift()!;
      this.activeCount += 1;
      setImmediate(async () => {
        await job();
        this.activeCount -= 1;
        this.#drain();
      });
    }
  }
}
