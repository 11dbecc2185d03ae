import type { ChildPart } from "lit-html";
import { AsyncDirective, type DirectiveResult, directive } from "lit-html/async-directive.js";
import { repeat } from "lit-html/directives/repeat.js";

const rowsAtOnce = 100;

type Rows<Item> = [items: readonly Item[], keyOf: (item: Item, index: number) => unknown, row: (item: Item) => unknown];

class GrowingRows extends AsyncDirective {
  #limit = rowsAtOnce;
  #rows!: Rows<unknown>;
  #list: Element | null = null;
  readonly #nearEnd = new IntersectionObserver((seen) => seen.at(-1)?.isIntersecting && this.#grow(), {
    scrollMargin: "100%",
  });

  override update(part: ChildPart, rows: Rows<unknown>): unknown {
    this.#rows = rows;
    // The rows reach the page only after this has returned.
    queueMicrotask(() => {
      this.#list = part.parentNode as Element;
      this.#watchLastRow();
    });
    return this.render(...rows);
  }

  render(...[items, keyOf, row]: Rows<unknown>): unknown {
    return repeat(items.slice(0, this.#limit), keyOf, row);
  }

  override disconnected(): void {
    this.#nearEnd.disconnect();
  }

  override reconnected(): void {
    this.#watchLastRow();
  }

  #watchLastRow(): void {
    this.#nearEnd.disconnect();
    const last = this.#list?.lastElementChild;
    if (last && this.isConnected && this.#limit < this.#rows[0].length) this.#nearEnd.observe(last);
  }

  #grow(): void {
    this.#limit += rowsAtOnce;
    this.setValue(this.render(...this.#rows));
    this.#watchLastRow();
  }
}

/** The key of rows that may be alike and never change places. */
export const byPlace = (_item: unknown, index: number): number => index;

/**
 * Like `repeat`, for a long list or grid: draws the first hundred rows, and a hundred more whenever the last one comes
 * near the view. The rows are their parent's last children. Wrap it in `keyed` to start over for another filter.
 */
export const growingRows = directive(GrowingRows) as <Item>(...rows: Rows<Item>) => DirectiveResult;
