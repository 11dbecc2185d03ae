import { endOfDeadline } from "../../../../shared/agenda/item.ts";
import { isNonBlank } from "../../../../shared/rules.ts";
import type { AgendaRemoteTaskMutation } from "../../agenda/sync/pending-pushes.ts";
import { normalizeVersionBody } from "../../agenda/sync/task-versions.ts";
import type { LarkCommandSpec } from "../client/command-table.ts";
import { MAX_DESCRIPTION_LENGTH, MAX_TITLE_LENGTH, MY_TASKS, type RemoteTask, timestamp } from "./read-task.ts";

const timeoutMs = 15_000;
export const TASK_PAGE_SIZE = 100;
const TIMES = ["start", "due"];

type TaskContent = Pick<RemoteTask, "title" | "body" | "scheduledStart" | "dueAt" | "isDueAllDay" | "completed">;

export function taskPageCommand(pageToken: string | undefined): LarkCommandSpec<"task.list"> {
  return { command: "task.list", args: { type: "my_tasks", pageToken, pageSize: TASK_PAGE_SIZE }, timeoutMs };
}

export function taskDeleteCommand(taskGuid: string): LarkCommandSpec<"task.delete"> {
  return { command: "task.delete", args: { taskGuid, confirmed: true }, timeoutMs };
}

export function isSendable(mutation: AgendaRemoteTaskMutation): boolean {
  const { kind, remoteItemId, expectedRemoteRevision, title, body, scheduledStart, dueAt } = mutation;
  return (
    (kind === "create" || (isNonBlank(remoteItemId) && isNonBlank(expectedRemoteRevision))) &&
    isNonBlank(title) &&
    title.length <= MAX_TITLE_LENGTH &&
    body.length <= MAX_DESCRIPTION_LENGTH &&
    [scheduledStart, dueAt].every((time) => time === null || timestamp(time) !== null)
  );
}

const taskTime = (instant: number, is_all_day = false) => ({ timestamp: String(instant), is_all_day });

/**
 * Feishu takes a start only up to the deadline, and both with a time of day or both without one. So beside a start a
 * deadline that is a day becomes the end of that day, and a start after the deadline stays on this side.
 */
function timesOf({ scheduledStart, dueAt, isDueAllDay }: TaskContent) {
  const start = scheduledStart ? Date.parse(scheduledStart) : null;
  if (!dueAt) return { start: start === null ? null : taskTime(start), due: null };
  const deadline = endOfDeadline(dueAt, isDueAllDay);
  if (start === null || start > deadline) return { start: null, due: taskTime(Date.parse(dueAt), isDueAllDay) };
  return { start: taskTime(start), due: taskTime(deadline) };
}

function fieldsOf(task: TaskContent, now: string) {
  return {
    summary: task.title,
    description: normalizeVersionBody(task.body),
    ...timesOf(task),
    completed_at: task.completed ? String(Date.parse(now)) : "0",
  };
}

/** The client token lets Feishu answer a repeat with the task that it has made already. */
export function taskCreateCommand(mutation: AgendaRemoteTaskMutation, now: string): LarkCommandSpec<"task.create"> {
  const { summary, description, start, due, completed_at } = fieldsOf(mutation, now);
  const data = JSON.stringify({
    summary,
    description,
    start: start ?? undefined,
    due: due ?? undefined,
    client_token: mutation.mutationId,
    members: [{ id: mutation.accountId, type: "user", role: "assignee" }],
    completed_at: mutation.completed ? completed_at : undefined,
  });
  const taskListGuid = mutation.containerId === MY_TASKS ? undefined : mutation.containerId;
  return { command: "task.create", args: { taskListGuid, data }, timeoutMs };
}

/**
 * Sends only the fields that differ from the task as it was read, and returns null if none does: a finished task would
 * get a new time of completion. Feishu takes start and deadline only together.
 */
export function taskUpdateCommand(
  taskGuid: string,
  wanted: TaskContent,
  remote: TaskContent | undefined,
  now: string,
): LarkCommandSpec<"task.update"> | null {
  const before: Record<string, unknown> = remote ? fieldsOf(remote, now) : {};
  const fields: Record<string, unknown> = fieldsOf(wanted, now);
  const isNew = (name: string) => JSON.stringify(fields[name]) !== JSON.stringify(before[name]);
  const names = Object.keys(fields).filter((name) => (TIMES.includes(name) ? TIMES.some(isNew) : isNew(name)));
  if (names.length === 0) return null;
  const task = Object.fromEntries(names.map((name) => [name, fields[name]]));
  const data = JSON.stringify({ task, update_fields: names });
  return { command: "task.update", args: { taskGuid, data }, timeoutMs };
}
