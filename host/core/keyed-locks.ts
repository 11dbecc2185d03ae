/** Work under one key runs one piece at a time, in the order of the calls. Not re-entrant. */
export class KeyedLocks {
  readonly #tails = new Map<string, Promise<unknown>>();

  async withLock<Result>(key: string, work: () => Promise<Result>): Promise<Result> {
    const result = (this.#tails.get(key) ?? Promise.resolve()).then(work);
    // A failure reaches only its own caller.
    const tail = result.catch(() => {});
    this.#tails.set(key, tail);
    try {
      return await result;
    } finally {
      if (this.#tails.get(key) === tail) this.#tails.delete(key);
    }
  }
}
