/*
 * Turns agenda items into reminder candidates, each with the instant it fires and the instant it
 * is about. Items without a parent are the starting points: a single item gives at most one
 * candidate, while a series is expanded together with its overrides. Past, closed and remotely
 * managed ones are not filtered out here, so the consumer has to decide what to deliver.
 */
import { type AgendaItem, type AgendaReminder, isOpenItem } from "../../../../shared/agenda/item.ts";
import { DAY_MS, MINUTE_MS } from "../../../../shared/zoned-time.ts";
import { mapInSlices } from "../../../core/time-slices.ts";
import { parseIsoWithOffset } from "../recurrence/expand-series.ts";
import { queryOccurrences } from "../recurrence/occurrences.ts";

/**
 * Both spans bound only recurring series; a single item gives its candidate however far away it
 * is.
 */
const LOOK_BACK_DAYS = 2;
const LOOK_AHEAD_DAYS = 60;

export interface ReminderCandidate {
  itemId: string;
  occurrenceId: string;
  offsetMinutes: number;
  /** The instant at which it fires. */
  dueAt: number;
  /** The instant of which it reminds. */
  target: number;
  title: string;
  active: boolean;
  remoteManaged: boolean;
  /** Only of a snoozed copy. */
  triggerId?: string;
}

/** Identifies one trigger. A snoozed one has a key of its own. */
export function reminderKey({
  occurrenceId,
  offsetMinutes,
  triggerId,
}: Pick<ReminderCandidate, "occurrenceId" | "offsetMinutes" | "triggerId">): string {
  // Occurrence `a` with offset 10 gives `a|10`, and its snoozed copy `t1` gives `a|10|t1`, so a
  // claim on the first doesn't block the second.
  return [occurrenceId, offsetMinutes, ...(triggerId ? [triggerId] : [])].join("|");
}

export const isOursToDeliver = ({ active, remoteManaged }: ReminderCandidate): boolean => active && !remoteManaged;

/** A series that can't be expanded is reported and left out, so that it silences no other reminder. */
export async function buildReminderCandidates(
  items: readonly AgendaItem[],
  now: string,
  onSkippedSeries: (series: AgendaItem, error: unknown) => void,
): Promise<ReminderCandidate[]> {
  const instant = parseIsoWithOffset(now, "Reminder query time");
  // Overrides are reached only through their series; one whose parent is absent from `items` gives
  // no candidate.
  const byParent = Map.groupBy(items, (item) => item.recurrenceParentId);
  const candidates = await mapInSlices(byParent.get(null) ?? [], (item) => {
    const target = item.scheduledStart ?? item.dueAt;
    // The time is part of the id, so a rescheduled item counts as a new occurrence.
    if (!item.recurrence) return buildCandidate(item, item.reminder, `${item.id}:${target}`, target);
    try {
      return buildRecurringCandidates(item, byParent.get(item.id) ?? [], instant);
    } catch (error) {
      onSkippedSeries(item, error);
      return [];
    }
  });
  return candidates.flat();
}

function buildRecurringCandidates(series: AgendaItem, overrides: AgendaItem[], now: number): ReminderCandidate[] {
  // Spares the expansion when no reminder could come of it.
  if (![series, ...overrides].some(({ reminder }) => reminder)) return [];
  const start = new Date(now - LOOK_BACK_DAYS * DAY_MS).toISOString();
  const end = new Date(now + LOOK_AHEAD_DAYS * DAY_MS).toISOString();
  return queryOccurrences({ series, overrides, start, end }).flatMap(({ itemId, occurrenceId, scheduledStart }) => {
    const item = overrides.find(({ id }) => id === itemId) ?? series;
    // An override without a reminder of its own takes that of the series.
    return buildCandidate(item, item.reminder ?? series.reminder, occurrenceId, scheduledStart);
  });
}

function buildCandidate(
  item: AgendaItem,
  reminder: AgendaReminder | null,
  occurrenceId: string,
  target: string | null,
): ReminderCandidate[] {
  if (!reminder || !target) return [];
  const { offsetMinutes, remoteManaged } = reminder;
  // With an offset of 15, a target of 09:00 is due at 08:45.
  const instant = Date.parse(target);
  return [
    {
      itemId: item.id,
      occurrenceId,
      offsetMinutes,
      dueAt: instant - offsetMinutes * MINUTE_MS,
      target: instant,
      title: item.title,
      active: isOpenItem(item),
      remoteManaged,
    },
  ];
}
