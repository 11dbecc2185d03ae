import { instantOfLocalTime, isCalendarDate, localDate } from "../zoned-time.ts";

/** The zone of the agenda's views and of new items. */
export const AGENDA_TIMEZONE = "Asia/Shanghai";

export const AGENDA_TYPES = ["task", "field_visit"] as const;
export const AGENDA_STATUSES = ["open", "in_progress", "completed", "cancelled"] as const;
export const CANONICAL_STATUSES = ["active", "archived"] as const;
export const AGENDA_ITEM_SOURCES = ["local", "feishu_task"] as const;
export const AGENDA_SYNC_STATES = [
  "local_only",
  "pending_push",
  "synced",
  "conflict",
  "remote_deleted",
  "error",
] as const;
/** Minutes before the item's time. */
export const REMINDER_OFFSETS: readonly number[] = [0, 5, 10, 15, 30, 60, 120, 1440, 2880, 10080];

export type AgendaType = (typeof AGENDA_TYPES)[number];
export type AgendaStatus = (typeof AGENDA_STATUSES)[number];
export type AgendaCanonicalStatus = (typeof CANONICAL_STATUSES)[number];
export type AgendaItemSource = (typeof AGENDA_ITEM_SOURCES)[number];
export type AgendaSyncState = (typeof AGENDA_SYNC_STATES)[number];

/** The Feishu task that an item is linked to. */
export interface AgendaSourceRef {
  accountId: string;
  /** The task list. */
  containerId: string | null;
  itemId: string;
  remoteRevision: string | null;
  /** The key of the last version that both sides agreed on. */
  baseHash: string | null;
  /** The deadline as Feishu gave it, if that is a day without a time. It no longer holds once the item has another. */
  allDayDueAt?: string;
}

/** The Feishu task list in which a local task is to be created. */
export interface AgendaRemoteCreateTarget {
  source: "feishu_task";
  accountId: string;
  containerId: string;
}

/** The customer, site and visit plan of a field visit. */
export interface AgendaFieldContext {
  accountId: string;
  siteId: string | null;
  routeGroupId: string | null;
}

export interface AgendaRecurrence {
  rrule: string;
  timezone: string;
  excludedStarts: string[];
  /** True for a rule beyond the simple ones that can be edited. */
  readOnly: boolean;
}

export interface AgendaReminder {
  offsetMinutes: number;
  channel: "in_app_windows";
  /** Feishu reminds of its own tasks. */
  remoteManaged: boolean;
}

/** A task or a field visit. Every time is ISO 8601 with an explicit offset. */
export interface AgendaItem {
  id: string;
  title: string;
  agendaType: AgendaType;
  agendaStatus: AgendaStatus;
  canonicalStatus: AgendaCanonicalStatus;
  scheduledStart: string | null;
  /** Only with a start, and never before it. */
  scheduledEnd: string | null;
  dueAt: string | null;
  timezone: string;
  source: AgendaItemSource;
  syncState: AgendaSyncState;
  /** Replaced by every write. */
  revision: string;
  tags: string[];
  fieldContext: AgendaFieldContext | null;
  memoryArticleId: string | null;
  pendingRemoteCreate?: AgendaRemoteCreateTarget;
  updatedAt: string;
  body: string;
  sourceRef: AgendaSourceRef | null;
  recurrence: AgendaRecurrence | null;
  reminder: AgendaReminder | null;
  /** The series of which this item replaces one occurrence, and that occurrence's start. */
  recurrenceParentId: string | null;
  recurrenceOriginalStart: string | null;
  completedAt: string | null;
  archivedAt: string | null;
  createdAt: string;
}

/** Neither archived, completed nor cancelled. */
export function isOpenItem({
  canonicalStatus,
  agendaStatus,
}: Pick<AgendaItem, "canonicalStatus" | "agendaStatus">): boolean {
  return canonicalStatus === "active" && (agendaStatus === "open" || agendaStatus === "in_progress");
}

/** True for a deadline that is a day without a time. */
export const isDueAllDay = ({ dueAt, sourceRef }: Pick<AgendaItem, "dueAt" | "sourceRef">): boolean =>
  !!dueAt && !!sourceRef?.allDayDueAt && Date.parse(dueAt) === Date.parse(sourceRef.allDayDueAt);

/** The deadline's last moment, since it may be a whole day. */
export function endOfDeadline(dueAt: string, isDay = false): number {
  const due = Date.parse(dueAt);
  return (isDay && instantOfLocalTime(localDate(due, AGENDA_TIMEZONE), "23:59", AGENDA_TIMEZONE)) || due;
}

const TIMESTAMP = /^(\d{4}-\d\d-\d\d)T([01]\d|2[0-3]):\d\d:\d\d(\.\d{1,9})?(Z|[+-]\d\d:\d\d)$/;

export function isAgendaTimestamp(value: unknown): value is string {
  return typeof value === "string" && isCalendarDate(TIMESTAMP.exec(value)?.[1]) && Number.isFinite(Date.parse(value));
}
