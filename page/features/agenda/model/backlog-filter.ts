/*
 * Decides which cards pass the backlog's search and source choice, and which cards the editor can
 * step through. `filterCards` gathers a card's searchable text and leaves the test to
 * `shouldShowAgendaBacklogRow`, which takes plain text and so also fits rows that aren't cards.
 * `agendaEditableCards` puts the backlog through the same groups and filter, so "next" skips what
 * the filter hides.
 */
import type { AgendaCard, AgendaSnapshot } from "../../../../shared/agenda/snapshot.ts";
import { defineTexts } from "../../../texts/texts.ts";
import { cardSourceLabel, cardsOfDay, distinctCards, type SourceKey, sourceOf } from "./entries.ts";

const t = defineTexts({
  archived: { "zh-CN": "已归档", "en-US": "Archived" },
  cancelled: { "zh-CN": "已取消", "en-US": "Cancelled" },
  completed: { "zh-CN": "已完成", "en-US": "Completed" },
});

export type AgendaView = "today" | "week" | "backlog";

export interface BacklogFilter {
  search: string;
  source: SourceKey | "all";
}

/**
 * A search of nothing but spaces counts as none.
 */
export const isFilterActive = ({ search, source }: BacklogFilter): boolean => search.trim() !== "" || source !== "all";

/**
 * Both tests must pass. An empty search passes every text, as each string includes the empty one.
 */
export function shouldShowAgendaBacklogRow(filter: BacklogFilter, rowText: string, rowSource: SourceKey): boolean {
  if (filter.source !== "all" && filter.source !== rowSource) return false;
  return rowText.toLocaleLowerCase().includes(filter.search.trim().toLocaleLowerCase());
}

/** Empty for an item that is still open. */
export function historyStatus({ canonicalStatus, agendaStatus }: AgendaCard): string {
  // Asked first, so a completed item that was archived reads as archived.
  if (canonicalStatus === "archived") return t("archived");
  return agendaStatus === "cancelled" || agendaStatus === "completed" ? t(agendaStatus) : "";
}

export function filterCards(cards: AgendaCard[], filter: BacklogFilter): AgendaCard[] {
  // Hands back the caller's own array, not a copy, so the result must not be changed in place.
  if (!isFilterActive(filter)) return cards;
  // Source and status are searched too, in the words of the current language: "completed" finds
  // finished items in English.
  const searchText = (card: AgendaCard) => `${card.title} ${cardSourceLabel(card)} ${historyStatus(card)}`;
  return cards.filter((card) => shouldShowAgendaBacklogRow(filter, searchText(card), sourceOf(card)));
}

/**
 * The order of the keys matters: `agendaEditableCards` flattens the groups in it.
 */
export const backlogGroups = ({ backlog, planned, recentCompleted }: AgendaSnapshot) => ({
  pending: backlog,
  scheduled: planned,
  history: recentCompleted,
});

export type BacklogGroup = keyof ReturnType<typeof backlogGroups>;

/** The cards through which the editor's "next" leads, in the order of the view. */
export function agendaEditableCards(
  snapshot: AgendaSnapshot | null,
  view: AgendaView,
  selectedWeekDate: string | null,
  filter: BacklogFilter,
): AgendaCard[] {
  if (!snapshot) return [];
  if (view === "backlog") return distinctCards(filterCards(Object.values(backlogGroups(snapshot)).flat(), filter));
  // With no day selected, the whole week counts.
  const days = snapshot.week.days.filter(({ date }) => !selectedWeekDate || date === selectedWeekDate);
  return distinctCards((view === "today" ? [snapshot.today] : days).flatMap(cardsOfDay));
}
