/*
 * Makes the cards that the page shows from agenda items, and sorts them. `sortedBy` is the general
 * sort by a numeric rank, in which `instantOf` gives a missing time the far future, and
 * `sortedCards` builds the order of the lists on it.
 */
import { type AgendaItem, isDueAllDay } from "../../../../shared/agenda/item.ts";
import type { AgendaCard } from "../../../../shared/agenda/snapshot.ts";

export type ListedItem = AgendaItem & { activeConflictId?: string | null };

/** Sorts after every real time. */
export const NO_TIME = Date.parse("9999-12-31");

/**
 * One collator serves all comparisons, since creating one for each would slow down the sort.
 */
export const compareIds = new Intl.Collator().compare;

/**
 * Tags and field context are copied, so changing a card's own doesn't reach the item.
 * `isDueAllDay` is left out when it doesn't apply, whereas a missing conflict becomes null.
 */
export function toAgendaCard(item: ListedItem): AgendaCard {
  return {
    id: item.id,
    title: item.title,
    agendaType: item.agendaType,
    agendaStatus: item.agendaStatus,
    canonicalStatus: item.canonicalStatus,
    scheduledStart: item.scheduledStart,
    scheduledEnd: item.scheduledEnd,
    dueAt: item.dueAt,
    ...(isDueAllDay(item) && { isDueAllDay: true }),
    timezone: item.timezone,
    source: item.source,
    syncState: item.syncState,
    revision: item.revision,
    tags: [...item.tags],
    fieldContext: item.fieldContext && { ...item.fieldContext },
    memoryArticleId: item.memoryArticleId,
    activeConflictId: item.activeConflictId ?? null,
    updatedAt: item.updatedAt,
  };
}

export const instantOf = (timestamp: string | null): number => (timestamp ? Date.parse(timestamp) : NO_TIME);

/** Takes each entry's rank once. Entries of the same rank keep their order, unless `compareEqual` tells them apart. */
export function sortedBy<Entry>(
  entries: readonly Entry[],
  rankOf: (entry: Entry) => number,
  compareEqual?: (one: Entry, other: Entry) => number,
): Entry[] {
  // The mapped array is new, so sorting it leaves the caller's list as it was.
  return entries
    .map((entry) => ({ entry, rank: rankOf(entry) }))
    .sort((one, other) => one.rank - other.rank || (compareEqual?.(one.entry, other.entry) ?? 0))
    .map(({ entry }) => entry);
}

/** By start, else by due time, then by id. Items with neither time come last, the newest first. */
export function sortedCards(items: readonly ListedItem[]): AgendaCard[] {
  const timeOf = (item: ListedItem) => item.scheduledStart ?? item.dueAt;
  const byId = (one: ListedItem, other: ListedItem) => compareIds(one.id, other.id);
  const timed = sortedBy(items.filter(timeOf), (item) => instantOf(timeOf(item)), byId);
  const untimed = sortedBy(
    items.filter((item) => !timeOf(item)),
    (item) => -Date.parse(item.createdAt),
    byId,
  );
  // Converted only after sorting, because a card no longer has the `createdAt` that orders the
  // untimed items.
  return [...timed, ...untimed].map(toAgendaCard);
}
