import type { AgendaErrorEnvelope } from "./errors.ts";
import type { AgendaConnectionState, ExternalAgendaSource } from "./source-connection.ts";

export interface AgendaSourceRequest {
  source: ExternalAgendaSource;
  accountId: string;
}

/** What a task can be waiting for although the last pull went well. Most urgent first. */
export const UNSETTLED_STATES = ["conflict", "remote_deleted", "pending_push"] as const;

export interface AgendaSourceHealth {
  source: ExternalAgendaSource;
  accountId: string | null;
  connectionState: AgendaConnectionState;
  syncState: "synced" | "stale" | "error" | (typeof UNSETTLED_STATES)[number];
  lastSuccessfulSyncAt: string | null;
  nextRetryAt: string | null;
  stale: boolean;
  error: AgendaErrorEnvelope | null;
}

/** Stands for the title of an event that has none. The page puts it into the user's language. */
export const UNTITLED_EVENT = "未命名日程";

/** An event of an outside calendar. It is only shown, never stored as an item. */
export interface AgendaCalendarProjection {
  projectionId: string;
  source: "feishu_calendar" | "wecom_calendar";
  accountId: string;
  calendarId: string;
  eventId: string;
  title: string;
  start: string;
  end: string;
  timezone: string;
  allDay: boolean;
  location: string | null;
  organizerLabel: string | null;
  ownership: "external" | "corvanta";
  remoteRevision: string | null;
  cacheState: "fresh" | "stale";
  updatedAt: string;
}

/** A to-do of WeCom. */
export interface AgendaReadonlyTask {
  projectionId: string;
  source: "wecom_todo";
  accountId: string;
  todoId: string;
  title: string;
  dueAt: string | null;
  /** Only for a deadline without a time. */
  dueDate?: string;
  completed: boolean;
  cacheState: "fresh" | "stale";
  updatedAt: string;
}

export interface AgendaSourceState {
  calendarProjections: AgendaCalendarProjection[];
  readonlyTasks?: AgendaReadonlyTask[];
  sourceHealth: AgendaSourceHealth[];
}

export interface AgendaSourceRefreshResult extends AgendaSourceRequest {
  health: AgendaSourceHealth;
  changedCount: number;
  projectionCount: number;
  completedAt: string;
}
