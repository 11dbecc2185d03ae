import { html, nothing, type TemplateResult } from "lit-html";
import type { AddableSite } from "../../../../shared/field-sales/addable-sites.ts";
import type { AddablePage, FieldSalesOverview } from "../../../../shared/field-sales/customer-pages.ts";
import { growingRows } from "../../../controls/content/growing-rows.ts";
import { clickCount } from "../../../controls/floating/double-click.ts";
import { icon } from "../../../controls/icon.ts";
import { createLatestOnlyGuard } from "../../../controls/latest-only.ts";
import { tierText } from "../map/markers.ts";
import { t } from "./texts.ts";
import type { VisitPlans } from "./visit-plans.ts";

const SITES_AT_ONCE = 200;

interface Wanted {
  data: FieldSalesOverview;
  planId: string;
  filter: VisitPlans["filter"];
  count: number;
}

/** The customers that a plan can take in, by name: the keyboard's way to add one, and everybody's while there is no map. */
export class AddableList {
  page: AddablePage = { sites: [], total: 0 };
  readonly #plans: VisitPlans;
  readonly #reads = createLatestOnlyGuard();
  #wanted: Wanted | undefined;

  constructor(plans: VisitPlans) {
    this.#plans = plans;
  }

  /** Reads the list again if it shows another plan, filter or state of the data. */
  follow(): void {
    const { data, planId, filter } = this.#plans;
    if (!data || !planId) {
      this.#reads.invalidate();
      this.#wanted = undefined;
      this.page = { sites: [], total: 0 };
      return;
    }
    const last = this.#wanted;
    const isSameList = planId === last?.planId && filter === last.filter;
    // Below a pointer the rows stay where they are, so that a click meets the customer that it was meant for.
    if (isSameList && (data === last.data || document.querySelector(".field-addable:hover"))) return;
    // Who adds a customer from far down the list goes on from there.
    void this.#read({ data, planId, filter, count: isSameList ? last.count : SITES_AT_ONCE });
  }

  async #read(wanted: Wanted): Promise<void> {
    this.#wanted = wanted;
    const isLatest = this.#reads.begin();
    const { planId, count } = wanted;
    try {
      const page = await this.#plans.fieldSales.api.fsListAddable({ planId, filter: this.#plans.poolFilter, count });
      if (!isLatest()) return;
      this.page = page;
      this.#plans.fieldSales.draw();
    } catch (error) {
      if (isLatest()) this.#plans.fail("readFailed", error);
    }
  }

  render(): TemplateResult {
    const { sites, total } = this.page;
    if (!sites.length) {
      return html`<p class="field-note">${t(this.#plans.planId ? "nothingToAdd" : "choosePlanFirst")}</p>`;
    }
    const more = () => this.#wanted && void this.#read({ ...this.#wanted, count: sites.length + SITES_AT_ONCE });
    const planned = new Set([...this.#plans.stops.map(({ siteId }) => siteId), ...this.#plans.adding]);
    return html`<ul class="field-addable" @pointerleave=${() => this.#plans.fieldSales.draw()}>${growingRows(
      sites,
      ({ siteId }) => siteId,
      (site) => this.#row(site, planned.has(site.siteId)),
    )}</ul>
      ${
        sites.length < total
          ? html`<button type="button" class="button quiet" @click=${more}>${t("showMore", { left: total - sites.length })}</button>`
          : nothing
      }`;
  }

  #row({ siteId, companyName, tier, stage, address }: AddableSite, isPlanned: boolean): TemplateResult {
    const label = t("add", { name: companyName });
    // The second click of a double one would meet the next customer.
    const add = (event: MouseEvent) => clickCount(event) < 2 && void this.#plans.addSites([siteId]);
    return html`<li>
      <strong>${companyName}</strong>
      <span>${[tierText(tier), stage, address].filter(Boolean).join(" · ")}</span>
      <button type="button" class="icon-button small" aria-label=${label} data-tooltip=${label} ?disabled=${isPlanned || this.#plans.routing !== null} @click=${add}>
        ${icon(isPlanned ? "check" : "plus")}
      </button>
    </li>`;
  }
}
