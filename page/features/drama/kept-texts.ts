import { isRecord } from "../../../shared/rules.ts";
import { readStoredJson, writeStoredJson } from "../../controls/stored-value.ts";

/** So many entries are kept, the newest ones. */
const MOST_ENTRIES = 50;

/** Texts that belong to no save, by what they are about: they outlive the canvas and the page. */
export class KeptTexts<Value> extends Map<string, Value> {
  readonly #name: string;

  constructor(name: string) {
    super();
    this.#name = `corvanta.drama.${name}`;
    const kept = readStoredJson(this.#name);
    for (const [key, value] of Object.entries(isRecord(kept) ? kept : {})) super.set(key, value as Value);
  }

  override set(key: string, value: Value): this {
    super.delete(key);
    super.set(key, value);
    if (this.size > MOST_ENTRIES) super.delete(this.keys().next().value!);
    return this.#keep();
  }

  override delete(key: string): boolean {
    const isKnown = super.delete(key);
    if (isKnown) this.#keep();
    return isKnown;
  }

  override clear(): void {
    super.clear();
    this.#keep();
  }

  #keep(): this {
    writeStoredJson(this.#name, Object.fromEntries(this));
    return this;
  }
}
