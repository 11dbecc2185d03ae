/*
 * Shows the customer roster and starts imports, clearing and filtering. A render compares the
 * overview in fieldSales with the one it last read for, and opens the pages anew when it is
 * another object. RosterPages then reports arriving rows through changed, which updates the table
 * alone. Typing or choosing a filter goes to the pages directly, without a render of the whole
 * panel. Imports and clearing report back through say and fail, which set the status line and ask
 * fieldSales to draw.
 */
import { html, nothing, render, type TemplateResult } from "lit-html";
import type { FieldSalesOverview } from "../../../../shared/field-sales/customer-pages.ts";
import type { RosterFilters } from "../../../../shared/field-sales/roster-rows.ts";
import { errorReason } from "../../../../shared/text/error-message.ts";
import { selectControl } from "../../../controls/choice.ts";
import { toggleMenu } from "../../../controls/floating/menu.ts";
import { icon } from "../../../controls/icon.ts";
import type { FieldSales } from "../field-sales.ts";
import { tierText } from "../map/markers.ts";
import { clearFieldSalesData } from "./clear-data.ts";
import { beginFieldSalesImport, fileSource, sampleSource } from "./import-customers.ts";
import { RosterPages } from "./roster-pages.ts";
import { createRosterTable } from "./roster-table.ts";
import { t } from "./texts.ts";

const tiers = ["A", "B", "C"];

/** The customers with their search, and the way in and out for all customer data. */
export class Roster {
  /**
   * Made once and filled by each render, so whoever has placed it can keep it.
   */
  readonly dom = Object.assign(document.createElement("div"), { className: "field-roster" });
  readonly fieldSales: FieldSales;
  /** Goes on to the visit plans, if there are customers now. */
  readonly planWithCustomers: () => void;
  status = "";
  hasFailed = false;
  isImporting = false;
  /**
   * The callbacks read fieldSales only when they are called, since the constructor sets it after
   * this field is made.
   */
  readonly #pages = new RosterPages({
    read: (request) => this.fieldSales.api.fsListCustomers(request),
    changed: () => {
      // Taken over when rows arrive, not when the overview does: until then the rows of before are
      // still shown, and the total belongs to them.
      this.#total = this.#data?.totals.accounts;
      this.#renderRosterRows();
    },
    failed: (error) => this.fail(t("readFailed", { reason: errorReason(error) })),
  });
  /**
   * Has to stand below #pages, as fields are set up in order.
   */
  readonly #table = createRosterTable(this.#pages);
  /**
   * One object, changed in place. That is safe for a running read because open works on a copy.
   */
  readonly #filters: RosterFilters = { query: "", city: "", tier: "", stage: "" };
  /** What the rows were read for. */
  #data: FieldSalesOverview | undefined;
  /** Of the customers whose rows are shown. */
  #total: number | undefined;

  constructor(fieldSales: FieldSales, planWithCustomers: () => void) {
    this.fieldSales = fieldSales;
    this.planWithCustomers = planWithCustomers;
  }

  /** Reads the customers again. Resolves to false if that fails, which the status line then says. */
  async loadFieldSalesRoster(): Promise<boolean> {
    // Clears the line of before, so a text that should last has to be said after loading.
    this.say("");
    let isRead = true;
    await this.fieldSales.refreshFieldSalesSummary((error) => {
      isRead = false;
      this.fail(t("readFailed", { reason: errorReason(error) }));
    });
    return isRead;
  }

  say(text: string): void {
    this.status = text;
    this.hasFailed = false;
    this.fieldSales.draw();
  }

  fail(text: string): void {
    this.status = text;
    this.hasFailed = true;
    this.fieldSales.draw();
  }

  chooseFile(): void {
    const chooser = Object.assign(document.createElement("input"), { type: "file", accept: ".csv,text/csv" });
    // Without a chosen file nothing starts.
    chooser.onchange = () => chooser.files?.[0] && void beginFieldSalesImport(this, fileSource(chooser.files[0]));
    chooser.click();
  }

  importSample(): void {
    void beginFieldSalesImport(this, sampleSource());
  }

  render(): void {
    // Comes first because it may reset a filter, which the options rendered below then show.
    this.#readRows();
    render(
      html`<div class="field-bar">${this.#search()} ${this.#renderRosterFilterOptions()} ${this.#dataActions()}</div>
        <p class="field-status" role="status" ?data-failed=${this.hasFailed} ?hidden=${!this.status}>${this.status}</p>
        ${this.#table.dom}`,
      this.dom,
    );
    this.#renderRosterRows();
  }

  #readRows(): void {
    const data = this.fieldSales.data ?? undefined;
    // Compared by identity: a redraw with the same overview reads nothing, and a refreshed one
    // reads again even if its numbers are equal.
    if (!data || data === this.#data) return;
    // Noted before the read. If that fails, fail asks for a draw, and a render must find this
    // overview already taken or it would start the same read again.
    this.#data = data;
    const { cities, stages } = data.totals;
    // A city that no longer occurs would leave the list empty with no option to show for it, so
    // the filter falls back to all. The stage is treated likewise.
    if (!cities.includes(this.#filters.city)) this.#filters.city = "";
    if (!stages.includes(this.#filters.stage)) this.#filters.stage = "";
    // The table keeps its place here; only a changed filter sends it to the first row.
    void this.#pages.open(this.#filters);
  }

  #renderRosterRows(): void {
    this.#table.update(this.#total);
  }

  /** Typing changes the rows alone, so that a keystroke costs the same however much the panel shows. */
  async #filter(changes: Partial<RosterFilters>): Promise<void> {
    Object.assign(this.#filters, changes);
    // False means that a later keystroke has overtaken this one or that the read failed, and then
    // the table mustn't jump.
    if (await this.#pages.open(this.#filters)) this.#table.showFirst();
  }

  #search(): TemplateResult {
    const search = (event: Event) => void this.#filter({ query: (event.target as HTMLInputElement).value });
    return html`<input
      type="search"
      class="input field-search"
      aria-label=${t("search")}
      placeholder=${t("searchHint")}
      @input=${search}
    />`;
  }

  #renderRosterFilterOptions(): TemplateResult[] {
    // The empty value comes first and stands for no restriction, as in the initial filters.
    const choice = (
      field: "city" | "tier" | "stage",
      all: string,
      values: readonly string[],
      label = (value: string) => value,
    ) =>
      selectControl({
        label: t(field),
        value: this.#filters[field],
        options: [{ value: "", label: all }, ...values.map((value) => ({ value, label: label(value) }))],
        choose: (value) => void this.#filter({ [field]: value }),
      });
    return [
      choice("city", t("allCities"), this.#data?.totals.cities ?? []),
      choice("tier", t("allTiers"), tiers, tierText),
      choice("stage", t("allStages"), this.#data?.totals.stages ?? []),
    ];
  }

  #dataActions(): TemplateResult {
    // The menu's entries are made at the click, so their disabled states are those of that moment.
    // It hangs on currentTarget, the button, as target may be the icon inside.
    const openMore = (event: Event) =>
      toggleMenu(
        event.currentTarget as Element,
        [
          {
            label: t("loadSample"),
            icon: "ti ti-flask",
            disabled: this.isImporting,
            choose: () => this.importSample(),
          },
          {
            label: t("clearData"),
            icon: "ti ti-trash",
            danger: true,
            disabled: !this.fieldSales.hasCustomers,
            choose: () => void clearFieldSalesData(this),
          },
        ],
        t("more"),
      );
    return html`<button
        type="button"
        class="button field-end"
        aria-busy=${this.isImporting}
        ?disabled=${this.isImporting}
        @click=${() => this.chooseFile()}
      >
        ${this.isImporting ? nothing : icon("file-import")} ${t("importCsv")}
      </button>
      <button type="button" class="icon-button" aria-label=${t("more")} data-tooltip=${t("more")} aria-haspopup="menu" @click=${openMore}>
        ${icon("dots")}
      </button>`;
  }
}
