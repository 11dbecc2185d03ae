/*
 * Renders the week as a row of day buttons, a legend of sources and the timeline of one selected
 * day. The selection comes in as a date and is resolved against the days of the snapshot; picking
 * another day is left to the `week-day` action on the buttons. The selected day gets `now` only if
 * it is today, so other days show no line for the present.
 */
import { html, nothing, type TemplateResult } from "lit-html";
import { keyed } from "lit-html/directives/keyed.js";
import type { AgendaDay, AgendaSnapshot } from "../../../../shared/agenda/snapshot.ts";
import { statusBadge } from "../../../controls/content/badges.ts";
import { entryId, entryTitle, sourceLabel, sourceOf } from "../model/entries.ts";
import { dateHeading, listOf, shortDateLabel, weekdayLabel } from "./labels.ts";
import { addToDayButton, renderTimelineSource, sourceDot, viewHead, warningMark } from "./rows.ts";
import { t } from "./texts.ts";
import { renderTimeline } from "./timeline.ts";

/**
 * These four are in the legend even in a week without them; other sources join when an entry has
 * them.
 */
const legend = ["local", "feishu-task", "feishu-calendar", "route"] as const;
/**
 * A day with six entries previews four titles, while its foot still says six.
 */
const previewedEntries = 4;

export function renderWeek({ week, today }: AgendaSnapshot, selectedDate: string | null, now: string): TemplateResult {
  const { startDate, days } = week;
  // No selection, or one outside this week, falls back to the first day. With no days at all,
  // `selected` is undefined and the detail is left out.
  const selected = days.find(({ date }) => date === selectedDate) ?? days[0];
  // A `Set` keeps the order of first insertion, so the fixed four come first and the extra ones
  // follow in order of appearance.
  const sources = [...new Set([...legend, ...days.flatMap(weekSources)])];
  // An entry listed on several days counts once: one that spans three days plus two single ones
  // make 3, not 5.
  const count = new Set(days.flatMap((day) => day.scheduled.map(entryId))).size;
  return html`${viewHead(
    t("week"),
    t("range", { first: startDate, last: days.at(-1)?.date ?? startDate }),
    statusBadge(t("entries", { count })),
  )}
    <div class="agenda-week">${days.map((day) => dayButton(day, day === selected, day.date === today.date))}</div>
    <div class="agenda-legend" role="group" aria-label=${t("legend")}>${sources.map(renderTimelineSource)}</div>
    ${selected ? dayDetail(selected, selected.date === today.date ? now : undefined) : nothing}`;
}

const weekSources = (day: AgendaDay) => [...new Set(day.scheduled.map(sourceOf))];

/**
 * An `aria-label` replaces the content of the button for screen readers, so the date, count,
 * sources and warning are all said again here. Empty parts are filtered out so that no stray
 * separator remains.
 */
function weekDayAriaLabel(day: AgendaDay): string {
  const sources = listOf(weekSources(day).map((source) => sourceLabel(source)));
  const attention = day.needsAttention.length > 0 && t("attention");
  return [day.date, t("entries", { count: day.scheduled.length }), sources, attention]
    .filter(Boolean)
    .join(t("clauseSeparator"));
}

function dayButton(day: AgendaDay, isSelected: boolean, isToday: boolean): TemplateResult {
  const count = day.scheduled.length;
  // Selected and today are separate states: `aria-pressed` follows the selection, `aria-current`
  // stays with today and is absent from other days.
  return html`<button type="button" class="agenda-day" data-agenda-action="week-day" data-agenda-date=${day.date}
    aria-pressed=${isSelected} aria-current=${isToday ? "date" : nothing} aria-label=${weekDayAriaLabel(day)}>
    <span class="agenda-day-head">
      ${weekdayLabel(day.date)}<strong>${shortDateLabel(day.date)}</strong>
      ${day.needsAttention.length > 0 ? warningMark("alert-circle", t("attention")) : nothing}
    </span>
    ${day.scheduled
      .slice(0, previewedEntries)
      .map((entry) => html`<span class="agenda-day-entry" data-source=${sourceOf(entry)}>${entryTitle(entry)}</span>`)}
    <span class="agenda-day-foot">${count > 0 ? t("entries", { count }) : t("freeDay")}${weekSources(day).map(sourceDot)}</span>
  </button>`;
}

function dayDetail(day: AgendaDay, now: string | undefined): TemplateResult {
  const { date } = day;
  const count = day.scheduled.length;
  // Keyed by date, the timeline is rebuilt when another day is selected instead of reusing the
  // former day's rows; within one day it is updated in place.
  return html`<section class="agenda-day-detail">
    ${viewHead(dateHeading(date), count > 0 ? t("dayEntries", { count }) : t("emptyDay"), addToDayButton(date))}
    ${count > 0 ? keyed(date, renderTimeline(day, now)) : nothing}
  </section>`;
}
