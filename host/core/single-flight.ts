/** Lets callers that want the same thing at the same time share one run of it. Nothing is kept once a run has ended. */
export class SingleFlight<Result, Key = void> {
  readonly #flights = new Map<Key, Promise<Result>>();

  /** Joins the run under the key, or starts one. Where there is only one thing to want, the key is `undefined`. */
  run(key: Key, start: () => Promise<Result>): Promise<Result> {
    const flight = this.#flights.get(key) ?? start().finally(() => this.#flights.delete(key));
    this.#flights.set(key, flight);
    return flight;
  }

  running(key: Key): Promise<Result> | undefined {
    return this.#flights.get(key);
  }
}
