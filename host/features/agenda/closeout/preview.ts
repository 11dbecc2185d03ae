/*
 * Picks the open items to ask about when the day is closed and recommends rolling each one
 * forward. It changes nothing itself.
 */
import type { AgendaCloseoutPreview } from "../../../../shared/agenda/closeout.ts";
import { type AgendaItem, isOpenItem } from "../../../../shared/agenda/item.ts";
import { localDate } from "../../../../shared/zoned-time.ts";
import { sortedCards } from "../snapshot/cards.ts";

export function buildCloseoutPreview(
  items: readonly AgendaItem[],
  date: string,
  timezone: string,
  now: string,
): AgendaCloseoutPreview {
  // Covers starts before now, from whatever day, and those still ahead on `date` in the given
  // zone. Items without a start never get here.
  const isDue = (start: number) => start < Date.parse(now) || localDate(start, timezone) === date;
  const due = items.filter((item) => isOpenItem(item) && item.scheduledStart && isDue(Date.parse(item.scheduledStart)));
  const candidates = sortedCards(due).map((item) => ({ item, recommendedAction: "roll_forward" as const }));
  return { date, timezone, generatedAt: now, candidates };
}
