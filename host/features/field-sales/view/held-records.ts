import type { FieldSalesData } from "../../../../shared/field-sales/records.ts";
import { createFieldSalesStore, type FieldSalesStore } from "../store/field-sales-store.ts";

type List = keyof FieldSalesData;
type Held = { [Name in List]?: { version: string; records: FieldSalesData[Name] } };

/** The records as they are on disk at each call. A list that hasn't changed is the same object, and isn't read again. */
export class HeldRecords {
  readonly #root: string;
  #held: Held = {};

  constructor(root: string) {
    this.#root = root;
  }

  read(): FieldSalesData {
    const store = createFieldSalesStore(this.#root);
    return {
      accounts: this.#list(store, "accounts"),
      sites: this.#list(store, "sites"),
      contacts: [],
      opportunities: [],
      visitPlans: this.#list(store, "visitPlans"),
      visitStops: this.#list(store, "visitStops"),
    };
  }

  #list<Name extends List>(store: FieldSalesStore, name: Name): FieldSalesData[Name] {
    // Taken before the records, so that a change in between is seen the next time.
    const version = store.versionOf(name);
    const known = this.#held[name];
    if (known?.version === version) return known.records as FieldSalesData[Name];
    // The old list would need its room beside the new one.
    delete this.#held[name];
    const records = store.list(name);
    this.#held = { ...this.#held, [name]: { version, records } };
    return records;
  }
}
