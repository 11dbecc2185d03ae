/*
 * Turns the listed items, calendar events and route groups into what the agenda page shows: today,
 * the week around the anchor date, the backlog, the planned items and the recently completed ones.
 * Open items become sorted cards first, and the entries are then grouped by date once, so that
 * building a day is only a lookup. Days are reckoned in the requested time zone, except for
 * all-day events and all-day deadlines.
 */
import { AGENDA_TIMEZONE, isOpenItem } from "../../../../shared/agenda/item.ts";
import type {
  AgendaCard,
  AgendaDay,
  AgendaRouteGroup,
  AgendaScheduledEntry,
  AgendaSnapshot,
  AgendaSnapshotRequest,
} from "../../../../shared/agenda/snapshot.ts";
import type { AgendaCalendarProjection } from "../../../../shared/agenda/source-state.ts";
import { addDays, DAY_MS, daysBetween, localDate, weekBounds } from "../../../../shared/zoned-time.ts";
import { instantOf, type ListedItem, NO_TIME, sortedBy, sortedCards, toAgendaCard } from "./cards.ts";

const MOST_RECENT_COMPLETED = 30;

export interface SnapshotInput extends AgendaSnapshotRequest {
  items: readonly ListedItem[];
  now: string;
  calendarProjections?: readonly AgendaCalendarProjection[];
  routeGroups?: readonly AgendaRouteGroup[];
}

export function buildAgendaSnapshot(input: SnapshotInput): AgendaSnapshot {
  const { items, anchorDate, timezone, now, calendarProjections = [], routeGroups = [], historySearch } = input;
  // An open item that belongs to a route is shown inside its group, so it gets no card of its own
  // and is missing from the backlog, the planned and the overdue items.
  const inRoutes = new Set(routeGroups.flatMap((group) => group.items.map(({ id }) => id)));
  const cards = sortedCards(items.filter((item) => isOpenItem(item) && !inRoutes.has(item.id)));
  const backlog = cards.filter((card) => !card.scheduledStart);
  const overdue = cards.filter((card) => isOverdue(card, Date.parse(now)));

  const startDate = weekBounds(anchorDate).first;
  const dateOf = datesNearWeek(startDate, timezone);
  // Sorting a day keeps this order among entries of the same instant: cards, then calendar events,
  // then routes.
  const entries: AgendaScheduledEntry[] = [...cards, ...calendarProjections, ...routeGroups];
  const scheduledOn = Map.groupBy(
    entries.flatMap((entry) => coveredDates(entry, startDate, timezone).map((date) => ({ date, entry }))),
    ({ date }) => date,
  );
  // Overdue cards from outside the week may be grouped under null, which no day asks for. They
  // still show today, where the whole overdue list replaces the day's own.
  const overdueOn = Map.groupBy(overdue, (card) => dateOf(attentionTime(card)));
  const buildDay = (date: string): AgendaDay => ({
    date,
    scheduled: sortedBy(scheduledOn.get(date)?.map(({ entry }) => entry) ?? [], scheduledInstant),
    needsAttention: overdueOn.get(date) ?? [],
    unscheduled: backlog,
  });

  const closed = items.filter((item) => !isOpenItem(item));
  const newestFirst = sortedBy(closed, (item) => -Date.parse(item.completedAt ?? item.archivedAt ?? item.updatedAt));
  // A search adds to the most recent 30 and doesn't narrow them: the item at index 30 or later is
  // kept only if its title matches, whatever the case.
  const isFound = ({ title }: ListedItem) =>
    Boolean(historySearch) && title.toLocaleLowerCase().includes(historySearch!.toLocaleLowerCase());
  return {
    generatedAt: now,
    timezone,
    today: { ...buildDay(anchorDate), needsAttention: overdue },
    week: { startDate, days: Array.from({ length: 7 }, (_, day) => buildDay(addDays(startDate, day))) },
    backlog,
    planned: cards.filter((card) => card.scheduledStart),
    recentCompleted: newestFirst
      .filter((item, index) => index < MOST_RECENT_COMPLETED || isFound(item))
      .map(toAgendaCard),
    sourceHealth: [],
    quarantinedItemCount: 0,
    quarantinedFiles: [],
  };
}

/**
 * The deadline counts before the start, so a card whose start has passed isn't overdue while its
 * deadline lies ahead.
 */
const attentionTime = (card: AgendaCard) => card.dueAt ?? card.scheduledStart;

function isOverdue(card: AgendaCard, now: number): boolean {
  // A card without any time gets `NO_TIME`, which lies after now, and so is never overdue.
  const instant = instantOf(attentionTime(card));
  if (instant >= now) return false;
  // Such a deadline lasts until its day is over, whatever time of day stands for it.
  return !card.isDueAllDay || localDate(instant, AGENDA_TIMEZONE) < localDate(now, AGENDA_TIMEZONE);
}

/** Every day that the entry covers in or beside the week. An end at midnight doesn't reach into its day. */
function coveredDates(entry: AgendaScheduledEntry, startDate: string, timezone: string): string[] {
  if ("visitDate" in entry) return [entry.visitDate];
  const isEvent = "start" in entry;
  const start = instantOf(isEvent ? entry.start : entry.scheduledStart);
  const end = instantOf(isEvent ? entry.end : (entry.scheduledEnd ?? entry.scheduledStart));
  // This is midnight in UTC, while the week may begin up to 14 hours earlier or 12 hours later in
  // the given zone. Hence the spare day on each side. The limits also keep an event of many years
  // from yielding thousands of dates.
  const monday = Date.parse(startDate);
  const from = Math.max(start, monday - DAY_MS);
  // An event from 22:00 to midnight ends one millisecond earlier here and so covers one day. An
  // entry without length keeps the day of its start.
  const to = Math.min(Math.max(end - 1, start), monday + 8 * DAY_MS);
  // Also the way out for cards without a start, whose `NO_TIME` lies beyond the week.
  if (from > to) return [];
  // The day of an all-day event is the same everywhere.
  const zone = isEvent && entry.allDay ? entry.timezone : timezone;
  const first = localDate(from, zone);
  return Array.from({ length: daysBetween(first, localDate(to, zone)) + 1 }, (_, day) => addDays(first, day));
}

/** Reading a date in a zone is slow, so a time that can't be in the week in any zone gets none. */
function datesNearWeek(startDate: string, timezone: string): (timestamp: string | null) => string | null {
  const monday = Date.parse(startDate);
  return (timestamp) => {
    const instant = instantOf(timestamp);
    return instant > monday - DAY_MS && instant < monday + 8 * DAY_MS ? localDate(instant, timezone) : null;
  };
}

function scheduledInstant(entry: AgendaScheduledEntry): number {
  if ("scheduledStart" in entry) return instantOf(entry.scheduledStart);
  // An all-day event leads its day, whichever zone its midnight is in.
  if ("start" in entry) return entry.allDay ? -NO_TIME : instantOf(entry.start);
  // A route takes the place of its earliest timed stop. If it has none, it sorts by midnight UTC
  // of its visit date.
  const earliest = Math.min(NO_TIME, ...entry.items.map(scheduledInstant));
  return earliest < NO_TIME ? earliest : Date.parse(entry.visitDate);
}
