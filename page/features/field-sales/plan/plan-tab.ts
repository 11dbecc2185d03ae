/*
 * Draws the plan tab: a toolbar, the day list with its summary on one side, and on the other the
 * customers that can be added, as a map or a list. The state lives in `plans`; the controls write
 * to it and ask for a redraw through `plans.fieldSales.draw()`, or call a method of `plans`. A
 * `render` first lets the customer list follow the state, then draws everything into one lasting
 * element, where the customer side is skipped while its inputs are unchanged.
 */
import { html, nothing, render, type TemplateResult } from "lit-html";
import { guard } from "lit-html/directives/guard.js";
import { live } from "lit-html/directives/live.js";
import type { VisitPlan } from "../../../../shared/field-sales/records.ts";
import { segmentedChoice, selectControl } from "../../../controls/choice.ts";
import { filterChip, statusBadge } from "../../../controls/content/badges.ts";
import { progressLine } from "../../../controls/content/progress.ts";
import { icon } from "../../../controls/icon.ts";
import { currentLanguage } from "../../../texts/texts.ts";
import { mapPlace } from "../map/map-place.ts";
import { tierText } from "../map/markers.ts";
import { buildOriginSelectOptions } from "../routes/origins.ts";
import { AddableList } from "./addable-list.ts";
import { generateRoute } from "./generate-route.ts";
import { openCreateModal, openDeleteModal, openMemoryModal, openRenameModal } from "./plan-dialogs.ts";
import { renderStops } from "./stop-list.ts";
import { t } from "./texts.ts";
import type { TransportMode, VisitPlans } from "./visit-plans.ts";

const modes: readonly TransportMode[] = ["driving", "transit"];

/**
 * `dom` is made once and stays; `render` refills it, so the host can attach it before the first
 * draw and call `render` as often as it likes.
 */
export interface PlanTabView {
  readonly dom: HTMLElement;
  render(): void;
}

export function createFieldSalesPlanController(plans: VisitPlans, openFeishuImport: () => void): PlanTabView {
  const dom = Object.assign(document.createElement("div"), { className: "field-plan" });
  const list = new AddableList(plans);
  return {
    dom,
    render() {
      // Comes before the guard, as it may swap `list.page` at once when no plan is chosen. With
      // the map in view nothing is read, and the list catches up the next time it shows.
      if (isPoolAsList(plans)) list.follow();
      // `guard` compares the array item by item, by identity, and calls `mapSide` only on a
      // difference. Whatever `mapSide` draws has to change along with one of these items, or the
      // old picture stays; an updated page must therefore be a new object, not the old one
      // altered.
      const pool = guard([...shownInPool(plans), list.page], () => mapSide(plans, list));
      render(
        html`${toolbar(plans, openFeishuImport)}
          <div class="field-plan-body">${routeColumn(plans)} ${pool}</div>`,
        dom,
      );
    },
  };
}

function toolbar(plans: VisitPlans, openFeishuImport: () => void): TemplateResult {
  const { plan } = plans;
  const action = (glyph: string, label: string, run: () => unknown, disabled = false) =>
    html`<button type="button" class="icon-button" aria-label=${label} data-tooltip=${label} ?disabled=${disabled} @click=${() => void run()}>
      ${icon(glyph)}
    </button>`;
  return html`<div class="field-bar">
    ${renderPlanSelector(plans)}
    <div class="field-actions">
      ${action("plus", t("create"), () => openCreateModal(plans))}
      ${action("file-import", t("importFeishu"), openFeishuImport)}
      ${action("pencil", t("rename"), () => openRenameModal(plans), !plan)}
      ${action("trash", t("remove"), () => openDeleteModal(plans), !plan)}
    </div>
    <div class="field-end field-travel">${renderOriginSelect(plans)} ${renderTransportSelect(plans)} ${renderRoundTripToggle(plans)}</div>
    <button type="button" class="button primary" aria-busy=${plans.routing !== null} ?disabled=${plans.routing !== null} @click=${() => void generateRoute(plans)}>
      ${plans.routing ? t("generating") : html`${icon("route")} ${t("generate")}`}
    </button>
  </div>`;
}

function renderPlanSelector(plans: VisitPlans): TemplateResult {
  const { plan, data } = plans;
  const all = data?.visitPlans ?? [];
  // The empty entry exists only while no plan is chosen, so a chosen plan can't be deselected
  // here.
  const placeholder = plan ? [] : [{ value: "", label: t(all.length ? "choosePlan" : "noPlans") }];
  const labelOf = ({ name, visitDate }: VisitPlan) => (visitDate ? `${name} · ${visitDate}` : name);
  return selectControl({
    label: t("plan"),
    value: plan?.id ?? "",
    options: [...placeholder, ...all.map((each) => ({ value: each.id, label: labelOf(each) }))],
    // The placeholder's empty value stands for no plan, which is passed on as null.
    choose: (id) => plans.selectPlan(id || null),
  });
}

function renderOriginSelect(plans: VisitPlans): TemplateResult {
  // Until the settings have been read, the options are built from an empty list of origins.
  const { origins = [], defaultOriginId = null } = plans.config ?? {};
  const options = buildOriginSelectOptions(origins, defaultOriginId, plans.originId);
  return selectControl({
    label: t("origin"),
    value: options.find(({ selected }) => selected)?.value,
    options,
    choose(id) {
      plans.originId = id;
      plans.fieldSales.draw();
    },
  });
}

function renderTransportSelect(plans: VisitPlans): TemplateResult {
  return segmentedChoice({
    label: t("transport"),
    value: plans.mode,
    options: modes.map((value) => ({ value, label: t(value) })),
    choose(mode) {
      plans.mode = mode;
      plans.fieldSales.draw();
    },
  });
}

function renderRoundTripToggle(plans: VisitPlans): TemplateResult {
  // `roundTrip` keeps its value while there is no origin; the button merely shows as unpressed,
  // and the choice is back once there is an origin.
  const hasOrigin = Boolean(plans.origin);
  const toggle = () => {
    plans.roundTrip = !plans.roundTrip;
    plans.fieldSales.draw();
  };
  // A disabled button shows no tooltip of its own.
  return html`<span data-tooltip=${t(hasOrigin ? "roundTripHint" : "roundTripNeedsOrigin")}>
    <button type="button" class="filter-chip" aria-pressed=${hasOrigin && plans.roundTrip} ?disabled=${!hasOrigin} @click=${toggle}>
      ${t("roundTrip")}
    </button>
  </span>`;
}

function routeColumn(plans: VisitPlans): TemplateResult {
  const { plan, stops, routing, fieldSales } = plans;
  const inMemory = Boolean(plan?.memoryArticleId);
  // A message in `plans.summary` comes first; without one, the starting hint shows while no plan
  // is chosen, and otherwise the line is hidden.
  const summary = plans.summary || (plan ? "" : t("start"));
  return html`<section class="field-route" aria-label=${t("todaysRoute")}>
    <header>
      <h3>${t("todaysRoute")}</h3>
      ${inMemory ? statusBadge(t("inMemory"), "success") : nothing}
    </header>
    ${
      routing
        ? progressLine({ text: t(routing === "transit" ? "transitLoading" : "drivingLoading") })
        : html`<p class="field-note" role="status" ?data-failed=${plans.hasFailed} ?hidden=${!summary}>${summary}</p>`
    }
    ${renderStops(plans)}
    <footer>
      <button type="button" class="button" ?disabled=${!stops.length} @click=${() => void openMemoryModal(plans)}>
        ${icon("brain")} ${t(inMemory ? "updateMemory" : "addMemory")}
      </button>
      <button type="button" class="icon-button" aria-label=${t("openMemory")} data-tooltip=${t("openMemoryHint")} @click=${() => void fieldSales.page.open("plugin-doz-ariz")}>
        ${icon("external-link")}
      </button>
    </footer>
  </section>`;
}

/** The window renders often, and there may be thousands of customers. */
const shownInPool = ({ data, planId, filter, mapState, showsList, routing, adding, candidates }: VisitPlans) => [
  ...[data, planId, filter, mapState, showsList, routing, adding, candidates],
  currentLanguage(),
];

/**
 * A map that failed leaves the list as the way to add customers, whatever `showsList` says.
 */
const isPoolAsList = ({ showsList, mapState }: VisitPlans) => showsList || mapState.kind === "failed";

function mapSide(plans: VisitPlans, list: AddableList): TemplateResult {
  const { data, mapState, cities, stages, candidates } = plans;
  const filter = plans.poolFilter;
  // Without a map there is nothing to switch to, so the button for it goes away.
  const hasMap = mapState.kind !== "failed";
  const asList = isPoolAsList(plans);
  // A group counts with all its customers and a single place as one: groups of 12 and 5 beside 3
  // places make 20. The list shows its `total` instead, since it loads only part of the customers
  // at a time.
  const onMap = candidates.groups.reduce((sum, { count }) => sum + count, candidates.places.length);
  const toggleList = () => {
    plans.showsList = !plans.showsList;
    plans.fieldSales.draw();
  };
  // Runs on each input event. The field is bound with `live`, which compares with what the box
  // holds now rather than with the last render, so that a query cleared elsewhere also empties a
  // box that was typed into.
  const search = (event: Event) => plans.search((event.target as HTMLInputElement).value);
  return html`<section class="field-pool">
    <div class="field-filters">
      ${
        asList
          ? html`<input type="search" class="input" aria-label=${t("search")} placeholder=${t("searchHint")} .value=${live(plans.filter.query ?? "")} @input=${search} />`
          : nothing
      }
      ${selectControl({
        label: t("city"),
        value: filter.city,
        options: [{ value: "", label: t("allCities") }, ...cities.map((city) => ({ value: city, label: city }))],
        choose: (city) => plans.chooseCity(city),
      })}
      ${chips(plans, "tiers", ["A", "B", "C"], tierText)} ${chips(plans, "stages", stages, (stage) => stage)}
      <div class="field-end field-addable-count">
        <span class="field-note" role="status">${t("addable", { count: asList ? list.page.total : onMap })}</span>
        ${
          hasMap
            ? html`<button type="button" class="icon-button small" aria-pressed=${plans.showsList} aria-label=${t("showList")} data-tooltip=${t(plans.showsList ? "showMap" : "showList")} @click=${toggleList}>
                ${icon("list")}
              </button>`
            : nothing
        }
      </div>
    </div>
    ${!asList && mapState.kind === "shown" && data?.totals.accounts && !data.totals.sites.located ? nobodyLocated(plans) : nothing}
    ${mapPlace(plans.fieldSales, mapState, () => void plans.activate(), asList ? list.render() : undefined)}
  </section>`;
}

/**
 * Shown over the map when there are accounts but no site has a location, since the map would
 * otherwise be empty without a reason. The button leads to the tab where that is put right.
 */
const nobodyLocated = ({ fieldSales }: VisitPlans): TemplateResult => html`<p class="field-map-notice">
  ${icon("map-pin")}<span>${t("nobodyLocated")}</span>
  <button type="button" class="button small" @click=${() => fieldSales.showTab("map")}>${t("locate")}</button>
</p>`;

function chips(
  plans: VisitPlans,
  field: "tiers" | "stages",
  values: readonly string[],
  label: (value: string) => string,
): TemplateResult | typeof nothing {
  // An empty group still takes its gap, and wraps the bar in a small window.
  if (!values.length) return nothing;
  // A toggle starts from the filter as it was drawn and passes on a new array: with A and B
  // chosen, pressing B leaves A, and pressing C gives A, B and C. The old array isn't altered, so
  // that a comparison by identity sees the change.
  const chosen = plans.filter[field];
  const toggle = (value: string) =>
    plans.setFilter({
      [field]: chosen.includes(value) ? chosen.filter((other) => other !== value) : [...chosen, value],
    });
  return html`<div class="filter-chips" role="group" aria-label=${t(field)}>
    ${values.map((value) => filterChip(label(value), chosen.includes(value), () => toggle(value)))}
  </div>`;
}
