/*
 * Lists the occurrences of one recurring item that start within a window, with its overrides in
 * place of the starts they replace. Overrides enter a map under their original start first, then
 * the expanded series fills the starts that are neither taken nor excluded. Only after that is the
 * list filtered by actual start, sorted and cut to the requested length.
 */
import type { AgendaItem } from "../../../../shared/agenda/item.ts";
import { isoInZone } from "../../../../shared/zoned-time.ts";
import { compareIds, sortedBy } from "../snapshot/cards.ts";
import { expandRecurrence, MOST_OCCURRENCES, parseIsoWithOffset } from "./expand-series.ts";

const MOST_OVERRIDES = 1000;

/** All its times are in the canonical form of the series' zone. */
export interface OccurrenceProjection {
  /** An override keeps the id of the occurrence that it replaces. */
  occurrenceId: string;
  /** The series, or the override. */
  itemId: string;
  originalStart: string;
  scheduledStart: string;
  scheduledEnd: string | null;
  dueAt: string | null;
}

export interface OccurrenceQuery {
  series: AgendaItem;
  /** Only the series' own count. */
  overrides: readonly AgendaItem[];
  start: string;
  end: string;
  maxResults?: number;
}

export function queryOccurrences({
  series,
  overrides,
  start,
  end,
  maxResults = MOST_OCCURRENCES,
}: OccurrenceQuery): OccurrenceProjection[] {
  const { recurrence, scheduledStart: seriesStart } = series;
  if (!recurrence) throw new Error("Occurrence queries require a recurrence series.");
  if (!Number.isInteger(maxResults) || maxResults < 1 || maxResults > MOST_OCCURRENCES) {
    throw new Error(`Occurrence query result limit must be between 1 and ${MOST_OCCURRENCES}.`);
  }
  if (!seriesStart) throw new Error("Recurring Agenda items require a scheduled start.");
  const from = parseIsoWithOffset(start, "Occurrence query start");
  const to = parseIsoWithOffset(end, "Occurrence query end");
  if (from >= to) throw new Error("Occurrence query end must be after its start.");
  // An item with a recurrence of its own is a series, even if it names this one as its parent.
  const own = overrides.filter((item) => item.recurrenceParentId === series.id && !item.recurrence);
  if (own.length > MOST_OVERRIDES)
    throw new Error(`Occurrence query override inspection exceeded ${MOST_OVERRIDES} records.`);

  // One form for all times lets strings serve as keys: 01:00Z and 09:00+08:00 are the same start
  // in Shanghai.
  const canonical = (time: string, movedBy = 0) => isoInZone(Date.parse(time) + movedBy, recurrence.timezone);
  const project = (item: AgendaItem, originalStart: string, movedBy = 0): OccurrenceProjection => ({
    occurrenceId: `${series.id}:${originalStart}`,
    itemId: item.id,
    originalStart,
    scheduledStart: canonical(item.scheduledStart ?? originalStart, movedBy),
    scheduledEnd: item.scheduledEnd && canonical(item.scheduledEnd, movedBy),
    dueAt: item.dueAt && canonical(item.dueAt, movedBy),
  });

  // An override counts also when the start that it replaces is excluded or outside the window.
  const byOriginalStart = new Map<string, OccurrenceProjection>();
  // Sorting by id settles duplicates: of two overrides for one start, the lower id wins, whatever
  // order they were passed in. The filter made a new array, so the caller's list keeps its order.
  for (const override of own.sort((one, other) => compareIds(one.id, other.id))) {
    const originalStart = canonical(override.recurrenceOriginalStart!);
    if (!byOriginalStart.has(originalStart)) byOriginalStart.set(originalStart, project(override, originalStart));
  }
  const excluded = new Set(recurrence.excludedStarts.map((time) => canonical(time)));
  // The expansion gets the full limit and not the caller's, because overrides and exclusions still
  // change the list.
  const window = { windowStart: start, windowEnd: end, maxResults: MOST_OCCURRENCES };
  for (const originalStart of expandRecurrence({ recurrence, originalStart: seriesStart, ...window })) {
    if (byOriginalStart.has(originalStart) || excluded.has(originalStart)) continue;
    // End and due time move as far as the start: for an occurrence 48 hours after the first, an
    // end on Monday at 10:00 becomes Wednesday at 10:00.
    byOriginalStart.set(
      originalStart,
      project(series, originalStart, Date.parse(originalStart) - Date.parse(seriesStart)),
    );
  }

  const startOf = ({ scheduledStart }: OccurrenceProjection) => Date.parse(scheduledStart);
  // An override that was moved out of the window disappears here, and one moved into it stays.
  const inWindow = [...byOriginalStart.values()].filter((one) => startOf(one) >= from && startOf(one) < to);
  return sortedBy(inWindow, startOf, (one, other) => compareIds(one.occurrenceId, other.occurrenceId)).slice(
    0,
    maxResults,
  );
}
