const longestPauseMs = 30_000;

/** Writes the state soon after it changed: many requests become one write, and a failing disk is given time. */
export class PersistScheduler {
  readonly #write: () => void;
  readonly #onError: (error: unknown) => void;
  readonly #delayMs: number;
  readonly #writeDeferred?: () => Promise<void>;
  #timer: NodeJS.Timeout | undefined;
  #dirty = false;
  #isWriting = false;
  #disposed = false;
  #failures = 0;
  /** On the clock of `performance`, which nobody sets back. */
  #retryAt = 0;

  /** `write` alone does it all; with `writeDeferred` it is left to forced writes. */
  constructor(
    write: () => void,
    onError: (error: unknown) => void = rethrow,
    delayMs = 25,
    writeDeferred?: () => Promise<void>,
  ) {
    this.#write = write;
    this.#onError = onError;
    this.#delayMs = delayMs;
    this.#writeDeferred = writeDeferred;
  }

  request(): void {
    if (this.#disposed) return;
    this.#dirty = true;
    if (this.#timer || this.#isWriting) return;
    this.#timer = setTimeout(() => this.#writeState(), Math.max(this.#delayMs, this.#retryAt - performance.now()));
  }

  /** There is a change that can wait for the next write, or for the last. */
  note(): void {
    this.#dirty = true;
  }

  /** Writes now what has changed; unless forced, it leaves a disk that just failed alone. */
  flush(force = false): void {
    if (force) {
      // What a write in flight puts down may already be old.
      if (this.#isWriting) this.#dirty = true;
      this.#writeNow();
    } else if (performance.now() >= this.#retryAt) this.#writeState();
  }

  /** Writes a last time; later requests are ignored. */
  dispose(): void {
    if (this.#disposed) return;
    this.#disposed = true;
    this.flush(true);
  }

  #writeState(): void {
    if (this.#writeDeferred) void this.#writeInBackground(this.#writeDeferred);
    else this.#writeNow();
  }

  async #writeInBackground(write: () => Promise<void>): Promise<void> {
    this.#stopTimer();
    if (this.#isWriting || !this.#dirty) return;
    this.#isWriting = true;
    this.#dirty = false;
    const start = performance.now();
    try {
      await write();
      this.#succeeded();
      // A large workbench must not keep the disk busy for as long as an answer streams.
      const took = performance.now() - start;
      if (took > this.#delayMs) this.#retryAt = performance.now() + Math.min(longestPauseMs, 5 * took);
    } catch (error) {
      this.#failed(error);
    } finally {
      this.#isWriting = false;
      if (this.#dirty) this.request();
    }
  }

  #writeNow(): void {
    this.#stopTimer();
    // A change made by the write itself is written too.
    while (this.#dirty) {
      this.#dirty = false;
      try {
        this.#write();
        this.#succeeded();
      } catch (error) {
        this.#failed(error);
        return;
      }
    }
  }

  #stopTimer(): void {
    clearTimeout(this.#timer);
    this.#timer = undefined;
  }

  #succeeded(): void {
    this.#failures = 0;
    this.#retryAt = 0;
  }

  #failed(error: unknown): void {
    this.#dirty = true;
    this.#retryAt = performance.now() + Math.min(longestPauseMs, 1_000 * 2 ** this.#failures++);
    this.#onError(error);
  }
}

function rethrow(error: unknown): never {
  throw error;
}
