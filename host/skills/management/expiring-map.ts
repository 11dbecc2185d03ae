/** How long selections, plans, confirmations and answers are kept. */
const LIFETIME_MS = 15 * 60_000;

export const expiryFromNow = (): number => Date.now() + LIFETIME_MS;

/** A map whose entries last up to and including their expiry. */
export class ExpiringMap<Value> {
  readonly #entries = new Map<string, { value: Value; expiresAt: number }>();

  get(key: string): Value | undefined {
    return this.#live().get(key)?.value;
  }

  set(key: string, value: Value, expiresAt = expiryFromNow()): void {
    this.#live().set(key, { value, expiresAt });
  }

  delete(key: string): void {
    this.#entries.delete(key);
  }

  get size(): number {
    return this.#live().size;
  }

  #live() {
    for (const [key, { expiresAt }] of this.#entries) if (expiresAt < Date.now()) this.#entries.delete(key);
    return this.#entries;
  }
}
