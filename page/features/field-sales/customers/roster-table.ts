import { html, nothing, render, type TemplateResult } from "lit-html";
import type { RosterRow } from "../../../../shared/field-sales/roster-rows.ts";
import { statusBadge } from "../../../controls/content/badges.ts";
import { icon } from "../../../controls/icon.ts";
import { tierText } from "../map/markers.ts";
import type { RosterPages } from "./roster-pages.ts";
import { t } from "./texts.ts";

/** How many rows are drawn beyond each end of what is seen. */
const ROWS_AROUND = 6;

export interface RosterTable {
  readonly dom: HTMLElement;
  /** Without a total the customers are still to be read. */
  update(total: number | undefined): void;
  showFirst(): void;
}

/** Only the rows in view are drawn; two empty ones take the room of the others. All rows have one height. */
export function createRosterTable(pages: RosterPages): RosterTable {
  const dom = Object.assign(document.createElement("div"), { className: "field-table" });
  let total: number | undefined;
  let rowHeight = 48;
  let drawnFrom = 0;
  // Kept, since asking the page for them would lay it out at every keystroke.
  let top = 0;
  let height = 0;

  const firstInView = () => Math.max(0, Math.min(Math.floor(top / rowHeight), pages.shown - 1) - ROWS_AROUND);

  function followScroll(event: Event): void {
    top = (event.currentTarget as Element).scrollTop;
    if (Math.abs(firstInView() - drawnFrom) >= ROWS_AROUND / 2) draw();
  }

  function draw(): void {
    drawnFrom = firstInView();
    const count = Math.ceil(height / rowHeight) + 2 * ROWS_AROUND;
    const shown = pages.rows(drawnFrom, count);
    const after = pages.shown - drawnFrom - shown.length;
    render(
      html`<div class="field-table-rows" tabindex="0" aria-label=${t("customer")} role="region" @scroll=${followScroll}>
          <table aria-rowcount=${pages.shown + 1}>
            <thead>
              <tr>${(["customer", "industry", "tier", "stage", "address", "location"] as const).map((head) => html`<th scope="col">${t(head)}</th>`)}</tr>
            </thead>
            <tbody>
              ${spacer(drawnFrom)} ${shown.map(rosterRow)} ${spacer(after)}
              ${pages.shown || total === undefined ? nothing : html`<tr class="field-table-empty"><td colspan="6">${t(total ? "noMatch" : "empty")}</td></tr>`}
            </tbody>
          </table>
        </div>
        <footer>${total === undefined ? nothing : t("count", { shown: pages.shown, total })}</footer>`,
      dom,
    );
  }

  /** A height of zero would still be a row for those who hear the table. */
  const spacer = (count: number) =>
    count ? html`<tr aria-hidden="true" style="height: ${count * rowHeight}px"></tr>` : nothing;

  /** The size of the text is the user's, and the height of a row follows it. */
  new ResizeObserver(() => {
    height = dom.clientHeight;
    draw();
    const measured = dom.querySelector<HTMLElement>(".field-table-row")?.offsetHeight || rowHeight;
    if (measured === rowHeight) return;
    rowHeight = measured;
    draw();
  }).observe(dom);

  return {
    dom,
    update(newTotal) {
      total = newTotal;
      draw();
    },
    showFirst() {
      if (!top) return;
      dom.firstElementChild!.scrollTop = 0;
      top = 0;
      draw();
    },
  };
}

function rosterRow(row: RosterRow | undefined): TemplateResult {
  if (!row) return html`<tr class="field-table-row" aria-busy="true"><td colspan="6"></td></tr>`;
  const { companyName, industry, tier, stage, address, city, district, location } = row;
  const isLocated = location === "located";
  const region = [city, district].filter(Boolean).join(" · ");
  return html`<tr class="field-table-row">
    <td title=${companyName}><strong>${companyName}</strong><small>${region || t("regionMissing")}</small></td>
    <td>${industry || t("industryMissing")}</td>
    <td><span class="field-tier" data-tier=${tier.toLowerCase()}>${tierText(tier)}</span></td>
    <td>${statusBadge(stage || t("stageMissing"))}</td>
    <td title=${address}>${address || t("addressMissing")}</td>
    <td><span class="field-location" ?data-located=${isLocated}>${icon(isLocated ? "check" : "clock")} ${t(isLocated ? "located" : "pending")}</span></td>
  </tr>`;
}
