import type { PoolFilter } from "../../../../shared/field-sales/addable-sites.ts";
import type { CandidateMarkers, FieldSalesOverview } from "../../../../shared/field-sales/customer-pages.ts";
import { isElsewhere, type MapView, middleOf, WHOLE_COUNTRY } from "../../../../shared/field-sales/map-markers.ts";
import type { LngLat } from "../../../../shared/field-sales/map-service.ts";
import type { VisitPlan, VisitStop } from "../../../../shared/field-sales/records.ts";
import { isLocated } from "../../../../shared/field-sales/roster-rows.ts";
import { errorReason } from "../../../../shared/text/error-message.ts";
import { createLatestOnlyGuard } from "../../../controls/latest-only.ts";
import type { FieldSales } from "../field-sales.ts";
import type { AmapSdk } from "../map/load-sdk.ts";
import { type MapConfig, MissingMapKeys, resolveAmapRuntimeConfig } from "../map/map-keys.ts";
import type { MapState } from "../map/map-place.ts";
import { currentAmapMapStyle, currentTheme } from "../map/map-style.ts";
import { effectiveOrigin } from "../routes/origins.ts";
import { createPlanMapView, stopsOfPlan } from "../routes/plan-markers.ts";
import { t } from "./texts.ts";

export type TransportMode = "driving" | "transit";

type PlanText = Parameters<typeof t>[0];

/** Times that were chosen but not saved, since one is missing or they are in the wrong order. */
export interface TimeEntry {
  start: string;
  end: string;
  message: string;
}

const noFilter: PoolFilter = { query: "", city: "", tiers: [], stages: [] };
const noCandidates: CandidateMarkers = { places: [], groups: [] };

/** The whole state of the plan tab. Every change goes to the host, after which all records are read again. */
export class VisitPlans {
  readonly fieldSales: FieldSales;
  planId: string | null = null;
  config: MapConfig | null = null;
  /** Null until the user chooses one; then also `ORIGIN_NONE_VALUE`. */
  originId: string | null = null;
  mode: TransportMode = "driving";
  roundTrip = false;
  filter: PoolFilter = noFilter;
  /** Shows the customers that can be added as a list in place of the map. */
  showsList = false;
  summary = "";
  hasFailed = false;
  /** Customers on their way into the plan. */
  adding: readonly string[] = [];
  /** Never fails. */
  lastChange: Promise<unknown> = Promise.resolve();
  lastKeyMove: Promise<void> = Promise.resolve();
  /** What the running route is for. */
  routing: TransportMode | null = null;
  readonly routes = createLatestOnlyGuard();
  readonly times = new Map<string, TimeEntry>();
  sdk: AmapSdk | undefined;
  mapState: MapState = { kind: "none" };
  /** The customers on the map that the plan can take in. */
  candidates = noCandidates;
  readonly #mapView = createPlanMapView();
  readonly #drawings = createLatestOnlyGuard();
  #openingMap: Promise<AmapSdk> | undefined;
  /** False until a customer has a place that the map could turn to. */
  #isFocused = false;
  #view = WHOLE_COUNTRY;
  /** For which the markers were drawn. */
  #drawnView = WHOLE_COUNTRY;

  constructor(fieldSales: FieldSales) {
    this.fieldSales = fieldSales;
    fieldSales.maps.moved.on(({ map, view }) => map === "plan" && this.#followView(view));
  }

  get data(): FieldSalesOverview | null {
    return this.fieldSales.data ?? null;
  }

  get plan(): VisitPlan | undefined {
    return this.data?.visitPlans.find(({ id }) => id === this.planId);
  }

  get stops(): VisitStop[] {
    return this.data && this.planId ? stopsOfPlan(this.data, this.planId) : [];
  }

  get isMapShown(): boolean {
    return this.mapState.kind === "shown" && !this.showsList;
  }

  get origin() {
    return effectiveOrigin(this.config, this.originId);
  }

  say(summary: string): void {
    this.summary = summary;
    this.hasFailed = false;
    this.fieldSales.draw();
  }

  fail(key: PlanText, error: unknown): void {
    this.summary = t(key, { reason: errorReason(error) });
    this.hasFailed = true;
    this.fieldSales.draw();
  }

  async activate(): Promise<void> {
    const { api } = this.fieldSales;
    this.#keepPlan();
    this.fieldSales.draw();
    try {
      this.takeData(await api.fsGetOverview());
    } catch (error) {
      return this.fail("readFailed", error);
    }
    this.#keepPlan();
    try {
      this.config = await api.fsGetConfig();
    } catch (error) {
      return this.fail("configFailed", error);
    }
    this.fieldSales.draw();
    try {
      if (this.sdk) this.syncTheme();
      else await this.openMap();
      await this.renderPlanMap();
    } catch (error) {
      const reason = t("mapFailed", { reason: errorReason(error) });
      this.mapState = { kind: "failed", reason, needsKeys: error instanceof MissingMapKeys };
      this.fieldSales.draw();
    }
  }

  /** Keeps the selected plan while it exists, and otherwise takes the newest. */
  #keepPlan(): void {
    if (!this.data || this.plan) return;
    if (this.planId) {
      // What was said of the plan goes with it, and so does a route that is still under way.
      this.routes.invalidate();
      this.routing = null;
      this.summary = "";
    }
    this.planId = this.data.visitPlans.at(-1)?.id ?? null;
  }

  /** Whatever the other tabs have begun to read is out of date now. */
  takeData(data: FieldSalesOverview): void {
    this.fieldSales.dataRevisionGuard.invalidate();
    this.fieldSales.applyFieldSalesData(data);
  }

  async reload(): Promise<void> {
    this.takeData(await this.fieldSales.api.fsGetOverview());
  }

  /** Makes one change of the plan's stops, after those before it. While a route is planned it is refused. */
  change(failure: PlanText, step: () => Promise<unknown>): Promise<boolean> {
    const made = this.lastChange.then(() => this.#makeChange(failure, step));
    this.lastChange = made;
    return made;
  }

  async #makeChange(failure: PlanText, step: () => Promise<unknown>): Promise<boolean> {
    if (this.routing) {
      this.say(t("busy"));
      return false;
    }
    try {
      await step();
      // What the line says was measured along the visits as they were.
      this.say("");
      await this.reload();
      void this.renderPlanMap();
      return true;
    } catch (error) {
      this.fail(failure, error);
      return false;
    }
  }

  selectPlan(planId: string | null): void {
    // The route of another plan would be drawn among the visits of this one.
    this.routes.invalidate();
    this.routing = null;
    this.planId = planId;
    this.filter = noFilter;
    this.times.clear();
    this.say("");
    void this.renderPlanMap();
    void this.#focusOnPlan();
  }

  setFilter(changes: Partial<PoolFilter>): void {
    this.filter = { ...this.filter, ...changes };
    void this.renderPlanMap();
    this.fieldSales.draw();
  }

  /** The map isn't in sight meanwhile. */
  search(query: string): void {
    this.filter = { ...this.filter, query };
    this.fieldSales.draw();
  }

  chooseCity(city: string): void {
    this.setFilter({ city });
    if (city) void this.#focusMapOnCity(city, 12);
  }

  async addSites(siteIds: string[]): Promise<void> {
    const { planId } = this;
    if (!planId) return this.say(t("choosePlanFirst"));
    this.adding = [...this.adding, ...siteIds];
    this.fieldSales.draw();
    await this.change("addFailed", () => this.fieldSales.api.fsAddSitesToPlan(planId, siteIds));
    this.adding = this.adding.filter((id) => !siteIds.includes(id));
    this.fieldSales.draw();
  }

  /** Makes the plan's map, once for all who wait for it. */
  async openMap(): Promise<AmapSdk> {
    if (this.sdk) return this.sdk;
    this.#openingMap ??= this.#makeMap().finally(() => {
      this.#openingMap = undefined;
    });
    return this.#openingMap;
  }

  async #makeMap(): Promise<AmapSdk> {
    const { api, maps } = this.fieldSales;
    this.mapState = { kind: "loading" };
    this.fieldSales.draw();
    const { config } = await resolveAmapRuntimeConfig(api, await api.fsGetConfig());
    const sdk = await maps.loadAMap(config);
    await sdk.call("createMap", "plan", { zoom: 10, center: WHOLE_COUNTRY.center, mapStyle: currentAmapMapStyle() });
    this.sdk = sdk;
    this.mapState = { kind: "shown" };
    this.fieldSales.draw();
    void this.#focusOnPlan();
    return sdk;
  }

  /** Draws the stops and the customers that can be added, and so removes a route. */
  async renderPlanMap(): Promise<void> {
    void this.sdk?.call("clearRoute", "plan");
    await this.#drawMarkers();
  }

  async #drawMarkers(): Promise<void> {
    const { sdk, planId } = this;
    if (!sdk) return;
    const isLatest = this.#drawings.begin();
    this.#drawnView = this.#view;
    // Only the list has a search.
    const request = planId && { planId, filter: { ...this.poolFilter, query: "" }, view: this.#view };
    try {
      const candidates = request ? await this.fieldSales.api.fsGetCandidateMarkers(request) : noCandidates;
      if (!isLatest() || sdk !== this.sdk) return;
      this.candidates = candidates;
    } catch (error) {
      if (isLatest()) this.fail("readFailed", error);
      return;
    }
    void this.#mapView.renderMarkers(sdk, this.data, planId, this.candidates);
    this.fieldSales.draw();
    if (!this.#isFocused) void this.#focusOnPlan();
  }

  /** What the user has chosen, without cities and stages that no longer occur. */
  get poolFilter(): PoolFilter {
    const { query = "", city, tiers, stages } = this.filter;
    return {
      query,
      city: this.cities.includes(city) ? city : "",
      tiers,
      stages: stages.filter((stage) => this.stages.includes(stage)),
    };
  }

  get stages(): string[] {
    return this.data?.totals.stages ?? [];
  }

  get cities(): string[] {
    return this.data?.totals.siteCities ?? [];
  }

  /** A new map begins between the provinces, far from every customer. */
  async #focusOnPlan(): Promise<void> {
    const visited = new Set(this.stops.map(({ siteId }) => siteId));
    const places = this.data?.sites.filter(isLocated).filter(({ id }) => visited.has(id)) ?? [];
    if (places.length) this.#moveTo(middleOf(places), 11);
    else await this.#focusMapOnCity("", 11);
  }

  /** Without a name on the city with most customers. */
  async #focusMapOnCity(city: string, zoom: number): Promise<void> {
    const { sdk, planId } = this;
    const middle = await this.fieldSales.api.fsGetMiddleOfCity(city).catch(() => null);
    if (middle && sdk === this.sdk && planId === this.planId) this.#moveTo(middle, zoom);
  }

  #moveTo(place: LngLat, zoom: number): void {
    void this.sdk?.call("moveTo", "plan", zoom, place);
    this.#isFocused = true;
    this.#followView({ center: place, zoom });
  }

  /** What shares a marker may be told apart in another view. */
  #followView(view: MapView): void {
    this.#view = view;
    if (this.candidates.groups.length && isElsewhere(view, this.#drawnView)) void this.#drawMarkers();
  }

  syncTheme(): void {
    void this.sdk?.call("setStyle", "plan", currentAmapMapStyle(), currentTheme());
  }

  /** Ends a running route at its next step. The next activation makes a new map. */
  destroy(state: MapState = { kind: "none" }): void {
    this.routes.invalidate();
    this.routing = null;
    void this.sdk?.call("destroyMap", "plan").catch(() => undefined);
    this.sdk = undefined;
    this.mapState = state;
    this.fieldSales.draw();
  }
}
