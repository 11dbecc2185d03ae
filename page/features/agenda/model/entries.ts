// What the lists of a snapshot hold, and where an entry comes from.
import type {
  AgendaCard,
  AgendaDay,
  AgendaRouteGroup,
  AgendaScheduledEntry,
  AgendaSnapshot,
} from "../../../../shared/agenda/snapshot.ts";
import { type AgendaCalendarProjection, UNTITLED_EVENT } from "../../../../shared/agenda/source-state.ts";
import { defineTexts } from "../../../texts/texts.ts";

/**
 * The keys double as `SourceKey`, so a new source needs its label here before `sourceOf` may
 * return it.
 */
export const sourceLabel = defineTexts({
  local: { "zh-CN": "本地事项", "en-US": "Local" },
  "feishu-task": { "zh-CN": "飞书任务", "en-US": "Feishu task" },
  "feishu-calendar": { "zh-CN": "飞书日历", "en-US": "Feishu calendar" },
  "wecom-calendar": { "zh-CN": "企业微信日历", "en-US": "WeCom calendar" },
  route: { "zh-CN": "外勤路线", "en-US": "Field route" },
  "wecom-todo": { "zh-CN": "企业微信待办", "en-US": "WeCom to-dos" },
});

export type SourceKey = Parameters<typeof sourceLabel>[0];

/**
 * Entries carry no common kind field; a route and a projection are told apart by the id key that
 * each alone has.
 */
export const isRouteGroup = (entry: AgendaScheduledEntry): entry is AgendaRouteGroup => "routeGroupId" in entry;
export const isProjection = (entry: AgendaScheduledEntry): entry is AgendaCalendarProjection => "projectionId" in entry;
/**
 * A card is whatever the two key tests leave over, so a further kind of entry would pass as a card
 * until it gets a test of its own.
 */
const isCard = (entry: AgendaScheduledEntry): entry is AgendaCard => !isRouteGroup(entry) && !isProjection(entry);

/**
 * The last branch of each test is a catch-all: a projection that isn't from "wecom_calendar" reads
 * as Feishu's, and a card that isn't a "feishu_task" reads as local.
 */
export function sourceOf(entry: AgendaScheduledEntry): SourceKey {
  if (isRouteGroup(entry)) return "route";
  if (isProjection(entry)) return entry.source === "wecom_calendar" ? "wecom-calendar" : "feishu-calendar";
  return entry.source === "feishu_task" ? "feishu-task" : "local";
}

export const cardSourceLabel = (card: AgendaCard): string => sourceLabel(sourceOf(card));

export function entryId(entry: AgendaScheduledEntry): string {
  if (isRouteGroup(entry)) return entry.routeGroupId;
  return isProjection(entry) ? entry.projectionId : entry.id;
}

const untitled = defineTexts({ event: { "zh-CN": "未命名日程", "en-US": "Untitled event" } });

/**
 * The placeholder title is translated only when it is shown, and only for projections: a card that
 * happens to have the same title keeps it.
 */
export function entryTitle(entry: AgendaScheduledEntry): string {
  if (isRouteGroup(entry)) return entry.label;
  return isProjection(entry) && entry.title === UNTITLED_EVENT ? untitled("event") : entry.title;
}

/** A route starts with its earliest stop. An all-day event has no start on the clock. */
export function entryStart(entry: AgendaScheduledEntry): string | null {
  if (isProjection(entry)) return entry.allDay ? null : entry.start;
  if (!isRouteGroup(entry)) return entry.scheduledStart;
  // Stops without a start drop out through the empty array; if none has one, the result is null.
  return earliest(entry.items.flatMap((stop) => stop.scheduledStart ?? []));
}

/**
 * Compares instants and not texts, as offsets may differ: "2026-03-11T09:00:00+08:00" comes before
 * "2026-03-11T02:00:00Z", though it sorts after it as text.
 */
export const earliest = (instants: string[]): string | null =>
  instants.toSorted((one, other) => Date.parse(one) - Date.parse(other))[0] ?? null;

export const cardsOfDay = (day: AgendaDay): AgendaCard[] => [
  ...day.scheduled.filter(isCard),
  ...day.needsAttention,
  ...day.unscheduled,
];

/**
 * For a repeated id the last card wins but takes the place of the first: a1, b, a2 becomes a2, b.
 */
export const distinctCards = (cards: AgendaCard[]): AgendaCard[] => [
  ...new Map(cards.map((card) => [card.id, card])).values(),
];

export function findCard(snapshot: AgendaSnapshot | null, id: string | undefined): AgendaCard | undefined {
  if (!snapshot) return;
  return [...snapshot.backlog, ...snapshot.planned, ...snapshot.recentCompleted].find((card) => card.id === id);
}

/** The snapshot with some cards ticked off, for the moment until the host has stored that. */
export function withCompletedCards(snapshot: AgendaSnapshot, ids: readonly string[]): AgendaSnapshot {
  // The very same object comes back when there is nothing to tick.
  if (ids.length === 0) return snapshot;
  // Ticked cards are copies, so the given snapshot stays as it was. Routes and projections pass
  // through unchanged.
  const tick = <Entry extends AgendaScheduledEntry>(entry: Entry): Entry =>
    isCard(entry) && ids.includes(entry.id) ? { ...entry, agendaStatus: "completed" } : entry;
  // A day is rebuilt from these four fields alone; another field of `AgendaDay` would have to be
  // added here to survive.
  const tickDay = ({ date, scheduled, needsAttention, unscheduled }: AgendaDay): AgendaDay => ({
    date,
    scheduled: scheduled.map(tick),
    needsAttention: needsAttention.map(tick),
    unscheduled: unscheduled.map(tick),
  });
  // One card can stand in several lists, so each of these is ticked. The card stays where it is:
  // it isn't moved to `recentCompleted`.
  const { today, week, backlog, planned } = snapshot;
  return {
    ...snapshot,
    today: tickDay(today),
    week: { ...week, days: week.days.map(tickDay) },
    backlog: backlog.map(tick),
    planned: planned.map(tick),
  };
}
