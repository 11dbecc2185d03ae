import type { AgendaItem } from "./item.ts";
import type { AgendaCalendarProjection, AgendaReadonlyTask, AgendaSourceHealth } from "./source-state.ts";

/** What the views show of an item. */
export interface AgendaCard
  extends Pick<
    AgendaItem,
    | "id"
    | "title"
    | "agendaType"
    | "agendaStatus"
    | "canonicalStatus"
    | "scheduledStart"
    | "scheduledEnd"
    | "dueAt"
    | "timezone"
    | "source"
    | "syncState"
    | "revision"
    | "tags"
    | "fieldContext"
    | "memoryArticleId"
    | "updatedAt"
  > {
  activeConflictId: string | null;
  /** The deadline is a day without a time. */
  isDueAllDay?: true;
}

/** A visit plan of one day. The card of a stop that has no item has an id that begins with "field-route:". */
export interface AgendaRouteGroup {
  routeGroupId: string;
  label: string;
  visitDate: string;
  travelMode: "driving";
  totalDistanceMeters: number | null;
  totalDurationMinutes: number | null;
  items: AgendaCard[];
}

/** A card has `scheduledStart`, a calendar event `start`, a route group neither. */
export type AgendaScheduledEntry = AgendaCard | AgendaCalendarProjection | AgendaRouteGroup;

export interface AgendaDay {
  date: string;
  /** Earliest first. */
  scheduled: AgendaScheduledEntry[];
  /** Overdue cards: for today all of them, for a day of the week those of that day. */
  needsAttention: AgendaCard[];
  unscheduled: AgendaCard[];
}

/** An item file that can't be read. It is left as it is until the user mends or removes it. */
export interface AgendaQuarantinedFile {
  /** Relative to the vault. */
  path: string;
  /** The key of the front matter that was refused; "front_matter", "place", "duplicate" or "unreadable" otherwise. */
  problem: string;
}

export interface AgendaSnapshotRequest {
  anchorDate: string;
  timezone: string;
  /** Lists all closed items whose title has this text, however old. */
  historySearch?: string;
}

export interface AgendaSnapshot {
  generatedAt: string;
  timezone: string;
  today: AgendaDay;
  /** Monday to Sunday. */
  week: { startDate: string; days: AgendaDay[] };
  /** The open items without a start. */
  backlog: AgendaCard[];
  /** The open items with a start, earliest first. One that is planned beyond this week is in no other list. */
  planned: AgendaCard[];
  /** Completed, cancelled or archived; the 30 most recent, and older ones that were searched for. */
  recentCompleted: AgendaCard[];
  sourceHealth: AgendaSourceHealth[];
  quarantinedItemCount: number;
  quarantinedFiles: AgendaQuarantinedFile[];
  readonlyTasks?: AgendaReadonlyTask[];
}

type SentAgendaDay = Omit<AgendaDay, "unscheduled"> & Partial<Pick<AgendaDay, "unscheduled">>;

/** A snapshot on its way to the page. Every day lists the whole backlog, which is sent only once. */
export interface SentAgendaSnapshot extends Omit<AgendaSnapshot, "today" | "week"> {
  today: SentAgendaDay;
  week: { startDate: string; days: SentAgendaDay[] };
}

export function toSentSnapshot(snapshot: AgendaSnapshot): SentAgendaSnapshot {
  const send = ({ unscheduled: _, ...day }: AgendaDay): SentAgendaDay => day;
  const { today, week } = snapshot;
  return { ...snapshot, today: send(today), week: { ...week, days: week.days.map(send) } };
}

export function fromSentSnapshot(sent: SentAgendaSnapshot): AgendaSnapshot {
  const { today, week, backlog } = sent;
  const receive = (day: SentAgendaDay): AgendaDay => ({ ...day, unscheduled: day.unscheduled ?? backlog });
  return { ...sent, today: receive(today), week: { ...week, days: week.days.map(receive) } };
}
