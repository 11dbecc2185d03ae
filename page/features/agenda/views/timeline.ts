/*
 * Renders one day's entries as an ordered list, for today's view and for the selected day of the
 * week. The entries keep the order of the snapshot, as nothing here sorts them. Each goes through
 * `renderTimelineEntry`, which gives route groups and projections a read-only row and leaves cards
 * with their buttons.
 */
import { html, nothing, type TemplateResult } from "lit-html";
import type { AgendaCard, AgendaDay, AgendaScheduledEntry } from "../../../../shared/agenda/snapshot.ts";
import { growingRows } from "../../../controls/content/growing-rows.ts";
import { entryId, entryStart, entryTitle, isProjection, isRouteGroup, sourceOf } from "../model/entries.ts";
import { cardDueLabel, detailLine, listOf, startLabel, syncLabel, timeLabel, untilLabel } from "./labels.ts";
import {
  conflictButton,
  editButton,
  isDone,
  localCheckButton,
  renderTimelineSource,
  rowAction,
  rowText,
  sourceIcon,
  wecomDraftButton,
} from "./rows.ts";
import { t } from "./texts.ts";

const namedStops = 3;

/** With `now`, a line marks the present between what has begun and what is ahead. */
export function renderTimeline({ date, scheduled: entries }: AgendaDay, now?: string): TemplateResult {
  // A copy, because the splice below would otherwise insert the present into the snapshot's own
  // array. A string in `rows` stands for that line.
  const rows: (AgendaScheduledEntry | string)[] = [...entries];
  if (now) {
    // An entry without a start parses to NaN, which is never greater, so it does not count as
    // ahead; nor does one that starts exactly now. For 09:00, 11:00 and 14:00 at 12:00 the index
    // is 2 and the line lands before 14:00. At 18:00 the result is -1 and the line goes last.
    const firstAhead = entries.findIndex((entry) => Date.parse(entryStart(entry) ?? "") > Date.parse(now));
    rows.splice(firstAhead < 0 ? rows.length : firstAhead, 0, now);
  }
  // The fixed key `now` lets the line keep its identity while its time changes.
  return html`<ol class="agenda-rows agenda-timeline">${growingRows(
    rows,
    (row) => (typeof row === "string" ? "now" : entryId(row)),
    (row) => (typeof row === "string" ? nowLine(timeLabel(row)) : renderTimelineEntry(row, date)),
  )}</ol>`;
}

const nowLine = (time: string) =>
  html`<li class="agenda-now" aria-label=${t("now", { time })}><span class="agenda-time">${time}</span></li>`;

function renderTimelineEntry(entry: AgendaScheduledEntry, date: string): TemplateResult {
  const source = sourceOf(entry);
  const readOnlyRow = (detail: string, action: unknown = nothing) =>
    html`<li class="agenda-row">
      <span class="agenda-time">${startLabel(entry, date)}</span>${sourceIcon(source)}
      <div class="agenda-row-main">${rowText(entryTitle(entry), detail)}</div>
      ${renderTimelineSource(source)}<span class="agenda-row-end">${action}</span>
    </li>`;

  if (isRouteGroup(entry)) {
    // Three stops are named while the count covers all: with five stops, the row says five and
    // lists the first three.
    const stops = entry.items.slice(0, namedStops).map((stop) => stop.title);
    return readOnlyRow(detailLine(t("places", { count: entry.items.length }), listOf(stops)));
  }
  if (isProjection(entry)) {
    // All-day entries and those that end when they start get no end time; the resulting `false` is
    // dropped by `detailLine`.
    const until = !entry.allDay && entry.end !== entry.start && untilLabel(entry.start, entry.end);
    const action = source === "wecom-calendar" ? wecomDraftButton("calendar", entry) : nothing;
    return readOnlyRow(detailLine(entry.location || t("calendarEvent"), until), action);
  }
  // With the two guards above passed, the type is narrowed to a card, which can be edited.
  return html`<li class="agenda-row" data-agenda-item=${entry.id} ?data-done=${isDone(entry)}>
    <span class="agenda-time">${startLabel(entry, date)}</span>${localCheckButton(entry)}
    ${editButton(entry, cardDetail(entry))}${conflictButton(entry)}
    ${renderTimelineSource(source)}<span class="agenda-row-end">${rowAction(entry, "edit", "pencil")}</span>
  </li>`;
}

function cardDetail(card: AgendaCard): string {
  const until = card.scheduledEnd && untilLabel(card.scheduledStart, card.scheduledEnd);
  // The fallback keeps the detail from being empty: a local card with no end, no deadline and no
  // sync text reads as saved locally.
  return (
    detailLine(until, cardDueLabel(card), syncLabel(card)) || t(card.source === "local" ? "savedLocally" : "synced")
  );
}
