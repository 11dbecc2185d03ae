import { isNonBlank } from "../../../../shared/rules.ts";
import type { AgendaRemoteTaskMutation } from "../../agenda/sync/pending-pushes.ts";
import { normalizeVersionBody } from "../../agenda/sync/task-versions.ts";
import type { LarkCommandSpec } from "../client/command-table.ts";
import { MAX_DESCRIPTION_LENGTH, MAX_TITLE_LENGTH, MY_TASKS, type RemoteTask, timestamp } from "./read-task.ts";

const timeoutMs = 15_000;
export const TASK_PAGE_SIZE = 100;

type TaskContent = Pick<RemoteTask, "title" | "body" | "scheduledStart" | "dueAt" | "completed">;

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

function fieldsOf({ title, body, scheduledStart, dueAt, completed }: TaskContent, now: string) {
  const timeOf = (time: string | null) => (time ? { timestamp: String(Date.parse(time)), is_all_day: false } : null);
  return {
    summary: title,
    description: normalizeVersionBody(body),
    start: timeOf(scheduledStart),
    due: timeOf(dueAt),
    completed_at: completed ? String(Date.parse(now)) : "0",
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
 * Sends only the fields that differ from the task as it was read, and returns null if none does. Sending the others
 * would turn an all-day deadline into one with a time, and give a finished task a new time of completion.
 */
export function taskUpdateCommand(
  taskGuid: string,
  wanted: TaskContent,
  remote: TaskContent | undefined,
  now: string,
): LarkCommandSpec<"task.update"> | null {
  const before: Record<string, unknown> = remote ? fieldsOf(remote, now) : {};
  const changed = Object.entries(fieldsOf(wanted, now)).filter(
    ([name, value]) => JSON.stringify(value) !== JSON.stringify(before[name]),
  );
  if (changed.length === 0) return null;
  const data = JSON.stringify({ task: Object.fromEntries(changed), update_fields: changed.map(([name]) => name) });
  return { command: "task.update", args: { taskGuid, data }, timeoutMs };
}
