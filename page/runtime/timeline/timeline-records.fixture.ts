/*
 * Builds timeline records for the tests from a few defaults, with the caller's changes laid over
 * them.
 */
import type { ToolActionResult } from "../../../shared/agent/tool-action-result.ts";
import type { TaskTimelineEntry } from "../../../shared/session/progress/task-timeline.ts";
import { moment, turnMessageId } from "../session-records.fixture.ts";

/**
 * The id and both times follow the changed sequence: sequence 3 gives the id "tool:3". The changes
 * are spread last, so an explicit id or time still wins.
 */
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

/**
 * A sequence inside the changes would replace the first argument but leave the id built from it.
 */
export const answer = (sequence: number, text: string, changes: Partial<TaskTimelineEntry> = {}): TaskTimelineEntry =>
  toolEntry({ id: `assistant:${sequence}`, kind: "assistant_segment", sequence, text, ...changes });

export const command = (
  text: string,
  outcome: { stdout?: string; stderr?: string; exitCode?: number } = {},
): ToolActionResult["command"] => ({ command: text, executable: "", args: [], exitCode: 0, ...outcome });
