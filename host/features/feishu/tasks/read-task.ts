import { hash } from "node:crypto";
import { isNonBlank, isText } from "../../../../shared/rules.ts";
import { membersOf } from "../../agenda/items/contracts.ts";
import type { AgendaRemoteTaskChange } from "../../agenda/sync/task-versions.ts";

/** The user's own task list, the only one that is synced. */
export const MY_TASKS = "my-tasks";
export const MAX_TITLE_LENGTH = 3000;
export const MAX_DESCRIPTION_LENGTH = 65_536;
const MAX_TIMESTAMP_LENGTH = 64;
const REVISION_MEMBERS = ["guid", "summary", "description", "due", "start", "status", "completed_at", "updated_at"];

/** Why a task was skipped. */
export interface TaskPullIssue {
  path: string;
  reason: string;
}

export type RemoteTask = AgendaRemoteTaskChange & { title: string; body: string; remoteRevision: string };

/** Feishu writes a time as seconds, as milliseconds or in ISO 8601. Returns it in UTC, or null if it is none. */
export function timestamp(value: unknown): string | null {
  if (!isText(value) || value.length > MAX_TIMESTAMP_LENGTH) return null;
  const isNumber = /^\d{10,13}$/.test(value);
  if (!isNumber && !/^\d{4}-\d\d-\d\dT/.test(value)) return null;
  const instant = isNumber ? Number(value) * (value.length === 10 ? 1000 : 1) : Date.parse(value);
  return Number.isNaN(instant) ? null : new Date(instant).toISOString();
}

/** Feishu keeps no revision of a task, so this one is made from the time of its last change and its content. */
export function taskRevision(task: Record<string, unknown>, updatedAt: string): string {
  const content = JSON.stringify(Object.fromEntries(REVISION_MEMBERS.map((name) => [name, task[name] ?? null])));
  return `${Date.parse(updatedAt)}:${hash("sha256", content).slice(0, 16)}`;
}

/** Returns null for no time, and undefined for one that can't be read. */
function optionalTime(value: unknown): string | null | undefined {
  if (Object.keys(value ?? {}).length === 0) return null;
  const time = membersOf(value);
  return (typeof time.is_all_day === "boolean" && timestamp(time.timestamp)) || undefined;
}

export function readTask(value: unknown, accountId: string, path: string): RemoteTask | TaskPullIssue {
  const task = membersOf(value);
  const { guid, summary, status } = task;
  const body = task.description ?? "";
  const completedAt = String(task.completed_at);
  const [updatedAt, dueAt, scheduledStart] = [
    timestamp(task.updated_at),
    optionalTime(task.due),
    optionalTime(task.start),
  ];
  if (!isNonBlank(guid) || !isNonBlank(summary) || summary.length > MAX_TITLE_LENGTH)
    return { path, reason: "missing guid or summary" };
  if (!updatedAt) return { path, reason: "invalid updated_at" };
  if (dueAt === undefined) return { path, reason: "invalid due" };
  if (scheduledStart === undefined) return { path, reason: "invalid start" };
  if ((status !== "todo" && status !== "done") || !/^\d+$/.test(completedAt))
    return { path, reason: "invalid task status" };
  if (!isText(body) || body.length > MAX_DESCRIPTION_LENGTH)
    return { path: `${path}.description`, reason: "invalid or oversized description" };
  return {
    accountId,
    containerId: MY_TASKS,
    itemId: guid,
    kind: "upsert",
    remoteRevision: taskRevision(task, updatedAt),
    baseHash: null,
    title: summary,
    body,
    scheduledStart,
    dueAt,
    ...(dueAt && membersOf(task.due).is_all_day === true && { isDueAllDay: true }),
    completed: status === "done" || completedAt !== "0",
    updatedAt,
  };
}
