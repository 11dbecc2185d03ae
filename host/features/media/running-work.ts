/** Counts work that has been paid for, so that an update can wait for it. */
export class RunningWork {
  #count = 0;

  get isRunning(): boolean {
    return this.#count > 0;
  }

  track<Result>(work: Promise<Result>): Promise<Result> {
    this.#count++;
    return work.finally(() => this.#count--);
  }
}
