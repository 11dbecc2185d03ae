// The way from the country down to a district: which region the map shows, and what lies in it.
import { html, nothing, type TemplateResult } from "lit-html";
import type { MapView } from "../../../../shared/field-sales/map-markers.ts";
import { errorReason } from "../../../../shared/text/error-message.ts";
import { selectControl } from "../../../controls/choice.ts";
import type { FieldSales } from "../field-sales.ts";
import { fetchDistrictViaRelay, searchDistrictSdk } from "./districts.ts";
import type { AmapSdk } from "./load-sdk.ts";
import {
  LEVEL_ZOOM,
  NEXT_LEVEL,
  orderProvinceOptions,
  type RegionAnswer,
  type RegionEntry,
  type RegionLevel,
  type SubRegion,
} from "./regions.ts";
import { t } from "./texts.ts";

/**
 * Keyed by the level being loaded, not the one shown: in a province it is the cities that load.
 * The country is nobody's child, so it has no entry.
 */
const LEVEL_LABEL = { province: "loadingProvinces", city: "loadingCities", district: "loadingDistricts" } as const;

/**
 * What stands below the path: a message, perhaps with a retry button, or the child regions, or
 * nothing.
 */
type Below = { note: string; canRetry?: boolean } | { regions: SubRegion[] } | null;

/**
 * Keeps the regions from the country down to the current one as a stack whose first entry is never
 * removed. Closing the map leaves the stack alone, so the next map opens at the region where the
 * user was.
 */
export class RegionPath {
  readonly #fieldSales: FieldSales;
  readonly #moveTo: (view: MapView) => void;
  readonly #stack: RegionEntry[] = [{ level: "country", code: "100000", name: "全国" }];
  #below: Below = null;
  #sdk: AmapSdk | undefined;

  constructor(fieldSales: FieldSales, moveTo: (view: MapView) => void) {
    this.#fieldSales = fieldSales;
    this.#moveTo = moveTo;
  }

  get #current(): RegionEntry {
    return this.#stack.at(-1)!;
  }

  /** Shows the current region on a new map. */
  open(sdk: AmapSdk): void {
    this.#sdk = sdk;
    void this.#searchAndRenderSub();
  }

  /** Without a map there is nothing to move. */
  close(): void {
    this.#sdk = undefined;
    this.#below = null;
  }

  /**
   * Asks the relay for the children first and the map's script second. Each wait may outlast the
   * user's stay in the region, so every result passes `isCurrent` before it is shown.
   */
  async #searchAndRenderSub(): Promise<void> {
    const region = this.#current;
    const sdk = this.#sdk;
    if (!sdk) return;
    const childLevel = NEXT_LEVEL[region.level];
    if (!childLevel) return this.#show(null);
    const name = nameOf(region);
    // An answer for a region that the user has left would describe another place than the map shows.
    const isCurrent = () => region === this.#current && sdk === this.#sdk;
    // Messages go through the same check, so a late failure can't replace the list of another
    // region.
    const note = (text: string, canRetry = false) => isCurrent() && this.#show({ note: text, canRetry });
    const loading = t(LEVEL_LABEL[childLevel as keyof typeof LEVEL_LABEL], { name });
    note(loading);
    const relayed = await fetchDistrictViaRelay(this.#fieldSales.api, region.code);
    // Checked before the script is asked, which spares a search for a region that was left.
    if (!isCurrent()) return;
    try {
      // The script is searched only if the relay gave no answer. Through the callback it can show
      // a reason with a retry button while the search is still pending.
      const answer = relayed ?? (await searchDistrictSdk(sdk, region.code, (reason) => note(reason, true)));
      if (isCurrent()) this.#enter(region.level, answer, name);
    } catch (error) {
      note(errorReason(error), true);
    }
  }

  /**
   * Without a centre the map stays where it is, but the children are still listed. An empty list
   * becomes a note that offers another attempt.
   */
  #enter(level: RegionLevel, { center, subs }: RegionAnswer, name: string): void {
    if (center) this.#moveTo({ center, zoom: LEVEL_ZOOM[level] });
    this.#show(subs.length ? { regions: subs } : { note: t("noRegions", { name }), canRetry: true });
  }

  #show(below: Below): void {
    this.#below = below;
    this.#fieldSales.draw();
  }

  /**
   * Regions can be chosen only where children were listed, so a next level exists here: from the
   * country it is "province", from a province "city".
   */
  #drillInto({ adcode, name }: SubRegion): void {
    this.#stack.push({ level: NEXT_LEVEL[this.#current.level]!, code: adcode, name });
    void this.#searchAndRenderSub();
  }

  /**
   * Cuts off what lies below the chosen place. With country, province and city on the stack, place
   * 1 leaves the first two. The last place may be chosen too, which loads its children again.
   */
  #returnTo(place: number): void {
    this.#stack.length = place + 1;
    // A new entry, so that an answer that is still on its way counts as one for a region that was left.
    this.#stack[place] = { ...this.#stack[place]! };
    void this.#searchAndRenderSub();
  }

  render(): TemplateResult {
    return html`<div class="field-regions">${this.#path()} ${this.#children()}</div>`;
  }

  #path(): unknown {
    // At the country there is nothing to go back to, so no path is drawn.
    if (this.#stack.length === 1) return nothing;
    const last = this.#stack.length - 1;
    return html`<nav class="field-path" aria-label=${t("path")}>
      ${this.#stack.map((region, place) => {
        const name = nameOf(region);
        return html`${place ? html`<span aria-hidden="true">›</span>` : nothing}<button
            type="button"
            class="filter-chip"
            aria-current=${place === last ? "location" : nothing}
            data-tooltip=${t(place === last ? "reload" : "goBack", { name })}
            @click=${() => this.#returnTo(place)}
          >
            ${name}
          </button>`;
      })}
    </nav>`;
  }

  #children(): unknown {
    const below = this.#below;
    if (!below) return nothing;
    if ("note" in below) {
      return html`<p class="field-note" role="status">
        ${below.note}
        ${below.canRetry ? html`<button type="button" class="button quiet small" @click=${() => this.#searchAndRenderSub()}>${t("retry")}</button>` : nothing}
      </p>`;
    }
    // Provinces are offered in a select control, lower levels as a row of buttons.
    if (this.#current.level === "country") return this.#provinces(below.regions);
    return html`<div class="filter-chips" role="group" aria-label=${t("regions")}>
      ${below.regions.map(
        (region) =>
          html`<button type="button" class="filter-chip" @click=${() => this.#drillInto(region)}>${region.name}</button>`,
      )}
    </div>`;
  }

  /**
   * Until the panel has data, the set is empty and no province counts as having customers.
   */
  #provinces(regions: readonly SubRegion[]): TemplateResult {
    const withCustomers = new Set(this.#fieldSales.data?.totals.provinces);
    const ordered = orderProvinceOptions(regions, withCustomers);
    return selectControl({
      label: t("province"),
      value: "",
      options: [
        { value: "", label: t("wholeCountry") },
        ...ordered.map(({ adcode, name }) => ({ value: adcode, label: name })),
      ],
      choose: (adcode) => {
        // The entry for the whole country has an empty value that matches no region, so choosing
        // it changes nothing.
        const chosen = ordered.find((region) => region.adcode === adcode);
        if (chosen) this.#drillInto(chosen);
      },
    });
  }
}

const nameOf = ({ level, name }: RegionEntry) => (level === "country" ? t("country") : name);
