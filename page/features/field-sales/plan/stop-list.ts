/*
 * Draws the stops of the chosen plan, grouped by day, as cards that can be dragged, moved by arrow
 * keys, removed and given a time window. The handlers store a change through `plans` or the
 * functions for moving stops, and a later draw shows what came of it. Times pass through a draft
 * in `plans.times` first, so that a half-entered or refused window stays visible until it is
 * stored or cleared.
 */
import { html, nothing, type TemplateResult } from "lit-html";
import { repeat } from "lit-html/directives/repeat.js";
import type { VisitStop } from "../../../../shared/field-sales/records.ts";
import { clickCount } from "../../../controls/floating/double-click.ts";
import { icon } from "../../../controls/icon.ts";
import { renderTimeSlotField } from "../../../controls/time-slot/time-slot-field.ts";
import { currentLanguage } from "../../../texts/texts.ts";
import { tierText } from "../map/markers.ts";
import { buildPlanStopPresentation } from "../routes/plan-markers.ts";
import { groupByDay, type StopDay, UNSCHEDULED_DAY_KEY } from "../routes/stop-order.ts";
import { applyTimeWindow } from "../routes/time-window.ts";
import {
  dragStop,
  dropTarget,
  handleStopDrop,
  handleStopDropOnCard,
  moveStopByKey,
  persistStopUpdate,
} from "./move-stops.ts";
import { openCreateModal } from "./plan-dialogs.ts";
import { t } from "./texts.ts";
import type { VisitPlans } from "./visit-plans.ts";

export function renderStops(plans: VisitPlans): TemplateResult {
  const { stops, plan } = plans;
  if (!plan) {
    const create = () => void openCreateModal(plans);
    return html`<div class="field-days"><button type="button" class="button" @click=${create}>${icon("plus")} ${t("create")}</button></div>`;
  }
  if (!stops.length) return html`<div class="field-days"><p class="field-note">${t("emptyPlan")}</p></div>`;
  // A number belongs to a place in the plan, so that the card and its marker on the map agree.
  const places = new Map(stops.map(({ id }, place) => [id, place]));
  return html`<div class="field-days">
    ${repeat(
      groupByDay(stops),
      ({ key }) => key,
      (day) => dayGroup(plans, day, places),
    )}
  </div>`;
}

function dayGroup(plans: VisitPlans, { key, stops }: StopDay, places: ReadonlyMap<string, number>): TemplateResult {
  // A drop on a day changes only the day, so the position that `dropTarget` also passes is
  // ignored. A stop dropped on a card doesn't get here, because the card's own handler ends the
  // event.
  const target = dropTarget((stopId) => void handleStopDrop(plans, stopId, key));
  return html`<section class="field-day" aria-label=${dayName(key)} @dragover=${target.over} @dragleave=${target.leave} @drop=${target.drop}>
    <h4>${dayName(key)}</h4>
    <ol>${repeat(
      stops,
      ({ id }) => id,
      (stop) => stopCard(plans, stop, places.get(stop.id)!),
    )}</ol>
  </section>`;
}

function dayName(key: string): string {
  if (key === UNSCHEDULED_DAY_KEY) return t("unscheduled");
  // A bare date would be read as midnight in UTC and give the weekday before in zones west of it.
  // With a time and no zone it is local, and noon keeps clear of clock changes around midnight.
  const weekday = new Date(`${key}T12:00:00`).toLocaleDateString(currentLanguage(), { weekday: "short" });
  return `${key} ${weekday}`;
}

function stopCard(plans: VisitPlans, stop: VisitStop, place: number): TemplateResult {
  // `place` counts from zero over the whole plan, not within the day.
  const { markerIndex, companyName, address, tier, stage } = buildPlanStopPresentation(plans.data!, stop, place);
  const target = dropTarget((stopId, position) => void handleStopDropOnCard(plans, stopId, stop, position));
  const name = companyName;

  async function moveByKey(event: KeyboardEvent): Promise<void> {
    // Other keys give undefined and keep their usual effect; neither step is 0, so the check below
    // lets both through.
    const step = ({ ArrowUp: -1, ArrowDown: 1 } as const)[event.key];
    if (!step || event.isComposing) return;
    event.preventDefault();
    // Must be found before the wait, since `currentTarget` is null once the event has been
    // dispatched.
    const list = (event.currentTarget as Element).closest(".field-days")!;
    await moveStopByKey(plans, stop, step);
    // A card that moves in the page, or to another day, loses the focus.
    list.querySelector<HTMLElement>(`[data-stop="${CSS.escape(stop.id)}"] .field-handle`)?.focus();
  }

  function remove(event: MouseEvent): void {
    // The second click of a double one would meet the next customer.
    if (clickCount(event) < 2) void plans.change("removeFailed", () => plans.fieldSales.api.fsRemoveStop(stop.id));
  }

  return html`<li
    class="field-stop"
    draggable="true"
    data-stop=${stop.id}
    ?data-locked=${stop.timeWindowLocked}
    @dragstart=${dragStop(stop)}
    @dragover=${target.over}
    @dragleave=${target.leave}
    @drop=${target.drop}
  >
    <div class="field-stop-head">
      <span class="field-stop-number">${markerIndex}</span>
      <strong title=${companyName}>${companyName}</strong>
      ${stop.timeWindowLocked ? html`<i class="ti ti-lock" role="img" aria-label=${t("hasTime")} data-tooltip=${t("hasTime")}></i>` : nothing}
      <button type="button" class="icon-button small field-handle" aria-label=${t("move", { name })} data-tooltip=${t("move", { name })} @keydown=${moveByKey}>
        ${icon("grip-vertical")}
      </button>
      <button type="button" class="icon-button small" aria-label=${t("removeStopNamed", { name })} data-tooltip=${t("removeStop")} ?disabled=${plans.routing !== null} @click=${remove}>
        ${icon("x")}
      </button>
    </div>
    <p>${[tierText(tier), stage].filter(Boolean).join(" · ")} · <span title=${address}>${address}</span></p>
    ${buildTimeWindowRow(plans, stop)}
  </li>`;
}

function buildTimeWindowRow(plans: VisitPlans, stop: VisitStop): TemplateResult {
  // A draft goes before the stored times, which show again as soon as it is deleted.
  const entry = plans.times.get(stop.id) ?? { start: stop.startTime ?? "", end: stop.endTime ?? "", message: "" };

  async function change(changes: { start?: string; end?: string }): Promise<void> {
    const chosen = { ...entry, ...changes, message: "" };
    // Comparing as text is enough for padded times: "09:30" until "09:00" is refused, and so is
    // "09:00" until "09:00". While either end is empty there is nothing to compare.
    const isOutOfOrder = chosen.start && chosen.end && chosen.start >= chosen.end;
    if (plans.routing) chosen.message = t("busy");
    else if (isOutOfOrder) chosen.message = t("timesInOrder");
    // Kept even with a message, so that the fields go on showing the choice that was refused.
    plans.times.set(stop.id, chosen);
    plans.fieldSales.draw();
    if (chosen.message) return;
    // If `applyTimeWindow` gives back the same object, nothing is stored. After that, as after a
    // failed save, the draft stays for another try, unless both ends are empty; then it is dropped
    // and the stored times show. A save applies the times to the stop as it is by then, not as it
    // was drawn.
    const update = (current: VisitStop) => applyTimeWindow(current, chosen.start || null, chosen.end || null);
    // One time alone waits for the other.
    if (update(stop) !== stop && (await persistStopUpdate(plans, stop, update))) plans.times.delete(stop.id);
    else if (!chosen.start && !chosen.end) plans.times.delete(stop.id);
    plans.fieldSales.draw();
  }

  const field = (end: "start" | "end", ariaLabel: string) =>
    renderTimeSlotField({
      mode: "time",
      value: entry[end],
      ariaLabel,
      // `end` becomes the name of the changed field, so the other one keeps its value from
      // `entry`.
      onChange: (_, value) => void change({ [end]: value }),
    });
  return html`<div class="field-times" data-tooltip=${t("timeHint")}>
      <span>${t("from")}</span>${field("start", t("startTime"))}<span>${t("until")}</span>${field("end", t("endTime"))}
    </div>
    ${entry.message ? html`<p class="field-time-message" role="alert">${entry.message}</p>` : nothing}`;
}
