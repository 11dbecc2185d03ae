import type { CustomerPage, CustomerPageRequest } from "../../../../shared/field-sales/customer-pages.ts";
import type { RosterFilters, RosterRow } from "../../../../shared/field-sales/roster-rows.ts";
import { createLatestOnlyGuard } from "../../../controls/latest-only.ts";

export const ROWS_A_PAGE = 100;

interface RosterPagesOptions {
  read(request: CustomerPageRequest): Promise<CustomerPage>;
  /** Rows have arrived. */
  changed(): void;
  failed(error: unknown): void;
}

/** The customers that pass the filters. Only the pages that were looked at are here. */
export class RosterPages {
  /** How many pass. */
  shown = 0;
  readonly #options: RosterPagesOptions;
  readonly #runs = createLatestOnlyGuard();
  #filters: RosterFilters | undefined;
  #pages = new Map<number, RosterRow[]>();

  constructor(options: RosterPagesOptions) {
    this.#options = options;
  }

  /** Resolves to false if another call has overtaken it, or if it failed. The rows of before stay until the new ones are there. */
  async open(wanted: RosterFilters): Promise<boolean> {
    const isLatest = this.#runs.begin();
    // The user goes on typing.
    const filters = { ...wanted };
    const first = await this.#read(filters, 0);
    if (!first || !isLatest()) return false;
    this.#filters = filters;
    this.#pages = new Map([[0, first.rows]]);
    this.shown = first.shown;
    this.#options.changed();
    return true;
  }

  /** With a gap for each row that is still to come. */
  rows(start: number, count: number): (RosterRow | undefined)[] {
    const places = Array.from(
      { length: Math.max(0, Math.min(count, this.shown - start)) },
      (_, place) => start + place,
    );
    return places.map((place) => this.#page(Math.floor(place / ROWS_A_PAGE))[place % ROWS_A_PAGE]);
  }

  #page(number: number): RosterRow[] {
    const known = this.#pages.get(number);
    if (known) return known;
    const pages = this.#pages.set(number, []);
    // A page that fails stays empty: each drawing would ask for it again.
    void this.#read(this.#filters!, number).then((page) => {
      if (!page) return;
      pages.set(number, page.rows);
      if (pages === this.#pages) this.#options.changed();
    });
    return [];
  }

  #read(filters: RosterFilters, page: number): Promise<CustomerPage | undefined> {
    const request = { filters, start: page * ROWS_A_PAGE, count: ROWS_A_PAGE };
    return this.#options.read(request).catch((error) => {
      this.#options.failed(error);
      return undefined;
    });
  }
}
