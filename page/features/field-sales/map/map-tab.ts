/*
 * Shows the customers on a map, with a toolbar and the path of regions above it. Activation reads
 * the overview first, then either opens a map or restyles and redraws the one there. Opening goes
 * from the settings to the keys, the script and the map itself, and only then asks for markers and
 * regions. Changes of status or state end in a draw of the whole panel, which comes back to
 * `render` while this tab is shown. A run of lookups is handed the object itself, with its public
 * fields.
 */
import { html, nothing, render, type TemplateResult } from "lit-html";
import type { FieldSalesOverview } from "../../../../shared/field-sales/customer-pages.ts";
import { type ColorBy, isElsewhere, type MapView, WHOLE_COUNTRY } from "../../../../shared/field-sales/map-markers.ts";
import { errorReason } from "../../../../shared/text/error-message.ts";
import { type ProgressCount, progressBar } from "../../../controls/content/progress.ts";
import { icon } from "../../../controls/icon.ts";
import { createLatestOnlyGuard } from "../../../controls/latest-only.ts";
import type { FieldSales } from "../field-sales.ts";
import type { AmapSdk } from "./load-sdk.ts";
import { runGeocode } from "./locate-customers.ts";
import { MissingMapKeys, resolveAmapRuntimeConfig } from "./map-keys.ts";
import { type MapState, mapPlace } from "./map-place.ts";
import { currentAmapMapStyle, currentTheme } from "./map-style.ts";
import { customerMarker, groupMarker, legendOf } from "./markers.ts";
import { RegionPath } from "./region-path.ts";
import { t } from "./texts.ts";

/**
 * Names the colouring now in force, not the one that a click would bring.
 */
const colorByCapsuleLabel = (colorBy: ColorBy) => t(colorBy === "tier" ? "colorByTier" : "colorByStage");

export class CustomerMap {
  readonly dom = Object.assign(document.createElement("div"), { className: "field-map-tab" });
  readonly fieldSales: FieldSales;
  /** Takes data that a run of lookups has changed. */
  readonly onDataChanged: (data: FieldSalesOverview) => Promise<void>;
  /**
   * Set only once the map exists and cleared when it is destroyed, so the optional calls on it do
   * nothing in between.
   */
  sdk: AmapSdk | undefined;
  data: FieldSalesOverview | undefined;
  isLocating = false;
  stopLocating: (() => void) | undefined;
  /**
   * While this is set, the progress line with its stop button stands where the located and pending
   * counts would be.
   */
  progress: ProgressCount | null = null;
  /** The outcome of the last run of lookups. */
  runNote = "";
  #status = "";
  #state: MapState = { kind: "none" };
  #colorBy: ColorBy = "tier";
  #view = WHOLE_COUNTRY;
  /** For which the markers were drawn. */
  #drawnView = WHOLE_COUNTRY;
  /** Customers near each other share a marker, until the view is near enough to tell them apart. */
  #isGathered = false;
  /**
   * The opening under way, shared by activations that come during it.
   */
  #opening: Promise<void> | undefined;
  readonly #regions: RegionPath;
  readonly #drawings = createLatestOnlyGuard();

  constructor(fieldSales: FieldSales, onDataChanged: (data: FieldSalesOverview) => void) {
    this.fieldSales = fieldSales;
    this.#regions = new RegionPath(fieldSales, (view) => this.#moveTo(view));
    fieldSales.replacing.on(() => {
      this.runNote = "";
    });
    // The loader reports moves of the plan's map too, so those are left out by name.
    fieldSales.maps.moved.on(({ map, view }) => map === "customers" && this.#followView(view));
    // The new data is stored before it is passed on, so a draw that the callback sets off already
    // counts with it.
    this.onDataChanged = async (data) => {
      this.data = data;
      onDataChanged(data);
    };
  }

  get isShown(): boolean {
    return this.#state.kind === "shown";
  }

  say(status: string): void {
    this.#status = status;
    this.fieldSales.draw();
  }

  /**
   * If the overview can't be read, the reason goes into the status line and no map is opened. A
   * map that is already shown stays as it is.
   */
  async activate(): Promise<void> {
    try {
      this.data = await this.fieldSales.api.fsGetOverview();
    } catch (error) {
      return this.say(t("readFailed", { reason: errorReason(error) }));
    }
    if (this.isShown) {
      this.syncTheme();
      void this.renderMarkers();
      return;
    }
    // A second activation waits for the first, or the frame would get two maps.
    this.#opening ??= this.#open().finally(() => {
      // Cleared after a failure as well, or the retry button would wait for an attempt that has
      // long ended.
      this.#opening = undefined;
    });
    await this.#opening;
  }

  /**
   * A failure at any step ends in the "failed" state. Only `MissingMapKeys` leads the user to the
   * settings; other errors offer another attempt.
   */
  async #open(): Promise<void> {
    const { api, maps } = this.fieldSales;
    this.#setState({ kind: "loading" });
    try {
      // The error is wrapped so that the reason says which read failed. It becomes the `{reason}`
      // inside the "failed" sentence below.
      const stored = await api.fsGetConfig().catch((error) => {
        throw new Error(t("configFailed", { reason: errorReason(error) }));
      });
      const { config } = await resolveAmapRuntimeConfig(api, stored);
      const sdk = await maps.loadAMap(config);
      // The view of an earlier map must not carry over, because the new map is created with this
      // very zoom and centre.
      this.#view = WHOLE_COUNTRY;
      await sdk.call("createMap", "customers", { ...this.#view, mapStyle: currentAmapMapStyle() });
      this.sdk = sdk;
      this.#setState({ kind: "shown" });
      // Not awaited, so a failed read of markers lands in the status line and leaves the map
      // shown.
      void this.renderMarkers();
      this.#regions.open(sdk);
    } catch (error) {
      const reason = t("failed", { reason: errorReason(error) });
      this.#setState({ kind: "failed", reason, needsKeys: error instanceof MissingMapKeys });
    }
  }

  #moveTo(view: MapView): void {
    void this.sdk?.call("moveTo", "customers", view.zoom, view.center);
    this.#followView(view);
  }

  /**
   * Single markers stay right wherever the map moves. Groups depend on the view, so they are asked
   * for again once the view differs enough from the one they were drawn for.
   */
  #followView(view: MapView): void {
    this.#view = view;
    if (this.#isGathered && isElsewhere(view, this.#drawnView)) void this.renderMarkers();
  }

  #setState(state: MapState): void {
    this.#state = state;
    this.fieldSales.draw();
  }

  /** The script stays loaded; the next activation makes another map. */
  destroy(state: MapState = { kind: "none" }): void {
    // The frame may be gone already or be unloaded right after this, so a failed call is of no
    // interest.
    void this.sdk?.call("destroyMap", "customers").catch(() => undefined);
    this.sdk = undefined;
    this.#regions.close();
    this.#setState(state);
  }

  syncTheme(): void {
    void this.sdk?.call("setStyle", "customers", currentAmapMapStyle(), currentTheme());
  }

  toggleColorBy(): void {
    this.#colorBy = this.#colorBy === "tier" ? "stage" : "tier";
    void this.renderMarkers();
  }

  /**
   * Draws nothing until there are both a map and data. Calls may overlap, as when the user
   * switches the colouring while the map moves; the newest one wins.
   */
  async renderMarkers(): Promise<void> {
    const { sdk } = this;
    if (!sdk || !this.data) return;
    const isLatest = this.#drawings.begin();
    this.#drawnView = this.#view;
    try {
      const { places, groups } = await this.fieldSales.api.fsGetCustomerMarkers({
        colorBy: this.#colorBy,
        view: this.#view,
      });
      // An answer is dropped if a newer drawing has begun or if the map was closed or replaced
      // during the wait.
      if (!isLatest() || sdk !== this.sdk) return;
      this.#isGathered = groups.length > 0;
      const markers = [...places.map(customerMarker), ...groups.map(groupMarker)];
      void sdk.call("drawMarkers", "customers", markers);
      // Clears the message of an earlier failed read.
      this.say("");
    } catch (error) {
      if (isLatest()) this.say(t("readFailed", { reason: errorReason(error) }));
    }
  }

  /**
   * The toolbar needs a shown map and at least one customer; without them only the status and the
   * map's place remain.
   */
  render(): void {
    render(
      html`${this.isShown && this.data?.totals.accounts ? this.#tools() : nothing}
        <p class="field-status" role="status" ?hidden=${!this.#status}>${this.#status}</p>
        ${mapPlace(this.fieldSales, this.#state, () => void this.activate())}`,
      this.dom,
    );
  }

  #tools(): TemplateResult {
    return html`<div class="field-bar">
      <button type="button" class="button" data-tooltip=${t("colorHint")} @click=${() => this.toggleColorBy()}>
        ${icon("palette")} ${colorByCapsuleLabel(this.#colorBy)}
      </button>
      ${this.#legend()}
      <div class="field-end field-locate">${this.progress ? this.#progressLine(this.progress) : this.#renderPendingList()}</div>
      <button type="button" class="button primary" ?disabled=${this.isLocating} @click=${() => void runGeocode(this)}>
        ${icon("current-location")} ${t("locate")}
      </button>
    </div>
    ${this.#regions.render()}`;
  }

  #legend(): TemplateResult {
    return html`<ul class="field-legend">
      ${legendOf(this.data?.totals.commonStages ?? [], this.#colorBy).map(
        ({ label, color }) =>
          html`<li title=${label}><i style="background: ${color}" aria-hidden="true"></i><span>${label}</span></li>`,
      )}
    </ul>`;
  }

  #progressLine(count: ProgressCount): TemplateResult {
    const text = t("locating", { ...count });
    return html`<div class="progress-line"><span role="status">${text}</span><button type="button" @click=${() => this.stopLocating?.()}>${t("stop")}</button>${progressBar(text, count)}</div>`;
  }

  /**
   * With 12 sites located, 3 pending and no note, the line reads "12 located · 3 not located" and
   * offers another run. Empty facts are filtered out, or they would leave a stray separator.
   */
  #renderPendingList(): unknown {
    const { located, pending } = this.data?.totals.sites ?? { located: 0, pending: 0 };
    if (!located && !pending) return nothing;
    const facts = [t("located", { count: located }), this.runNote, pending ? t("pending", { count: pending }) : ""];
    const again = html`· ${t("locateUnfinished")} <button type="button" class="button quiet small" ?disabled=${this.isLocating} @click=${() => void runGeocode(this)}>${t("locateAgain")}</button>`;
    return html`<p class="field-note">${facts.filter(Boolean).join(" · ")} ${pending ? again : nothing}</p>`;
  }
}
