import type { ToolActionResult } from "../../../shared/agent/tool-action-result.ts";
import {
  INTERRUPTED_NOTICE,
  type TaskTimelineEntry,
  type TaskTimelineEntryStatus,
} from "../../../shared/session/progress/task-timeline.ts";
import type { Session } from "../../../shared/session/session.ts";

/** What had been said of an answer stays readable; an action never got to its end. */
const endedStatus: Partial<Record<TaskTimelineEntryStatus, TaskTimelineEntryStatus>> = {
  streaming: "completed",
  running: "cancelled",
};

/** Ends the rows and actions that were under way when the last run ended, which the page would show running for ever. */
export function withInterruptedWorkEnded(session: Session): Session {
  const { taskTimeline, toolActionResults } = session;
  return {
    ...session,
    ...(Array.isArray(taskTimeline) && { taskTimeline: taskTimeline.map(endedEntry) }),
    ...(Array.isArray(toolActionResults) && { toolActionResults: toolActionResults.map(endedAction) }),
  };
}

// Stored lists are checked only when they are first used, so an element may be anything here.
function endedEntry(entry: TaskTimelineEntry): TaskTimelineEntry {
  const status = endedStatus[entry?.status];
  if (!status) return entry;
  const notice = status === "cancelled" && { systemNotice: { code: INTERRUPTED_NOTICE } };
  return { ...entry, status, revision: entry.revision + 1, ...notice };
}

function endedAction(action: ToolActionResult): ToolActionResult {
  return action?.status === "running" ? { ...action, status: "cancelled", finishedAt: action.startedAt } : action;
}
