import type { ToolActionResult } from "../../../shared/agent/tool-action-result.ts";
import type { SessionMessage } from "../../../shared/session/session.ts";
import type { TaskTimelineEntry } from "../../../shared/session/task-timeline.ts";
import { moment, turnMessageId } from "../session-records.fixture.ts";

export const toolEntry = (changes: Partial<TaskTimelineEntry> = {}): TaskTimelineEntry => ({
  id: `tool:${changes.sequence ?? 1}`,
  turnMessageId,
  sequence: 1,
  revision: 1,
  kind: "tool_event",
  status: "completed",
  createdAt: moment(changes.sequence ?? 1),
  updatedAt: moment(changes.sequence ?? 1),
  visibility: "user",
  ...changes,
});

export const answer = (sequence: number, text: string, changes: Partial<TaskTimelineEntry> = {}): TaskTimelineEntry =>
  toolEntry({ id: `assistant:${sequence}`, kind: "assistant_segment", sequence, text, ...changes });

export const message = (id: string, content = id, changes: Partial<SessionMessage> = {}): SessionMessage => ({
  id,
  role: "assistant",
  title: "Corvanta",
  content,
  timestampLabel: "2026-01-05 09:00:00",
  ...changes,
});

export const actionResult = (changes: Partial<ToolActionResult>): ToolActionResult => ({
  actionId: "action-1",
  adapterId: "command.fetch",
  actionKind: "fetch",
  status: "succeeded",
  taskId: null,
  turnMessageId,
  commandExecutionId: null,
  approvalId: null,
  summary: "",
  startedAt: moment(1),
  finishedAt: moment(2),
  command: null,
  artifacts: [],
  approval: null,
  error: null,
  metadata: {},
  ...changes,
});

export const command = (
  text: string,
  outcome: { stdout?: string; stderr?: string; exitCode?: number } = {},
): ToolActionResult["command"] => ({ command: text, executable: "", args: [], exitCode: 0, ...outcome });
