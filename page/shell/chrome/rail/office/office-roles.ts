// Shares a turn's work out among the agent's roles.
import type { ToolActionKind } from "../../../../../shared/agent/tool-action-result.ts";
import { type AgentRole, agentRoles } from "../../../../../shared/session/progress/step-rules.ts";
import type { TaskTimelineEntryStatus } from "../../../../../shared/session/progress/task-timeline.ts";
import { taskTimelineEntryTitle } from "../../../../conversation/tools/entry-texts.ts";
import { type Turn, taskTimelineActionResult } from "../../../../conversation/turn/turn.ts";
import { knownActionKind, toolTimelineKind } from "../../../../runtime/timeline/tools/action-kinds.ts";
import { isToolTimelineActivity } from "../../../../runtime/timeline/tools/tool-activity.ts";

export interface RoleWork {
  role: AgentRole;
  /**
   * True while one of the role's steps is running or the model is writing in that role, and then
   * only in an active turn.
   */
  busy: boolean;
  /** Oldest first. */
  steps: { title: string; status: TaskTimelineEntryStatus }[];
}

/**
 * The Record type demands an entry for each kind, so a new ToolActionKind fails to compile until
 * it is given a role here.
 */
const roleByKind: Readonly<Record<ToolActionKind, AgentRole>> = {
  read: "file",
  write: "file",
  edit: "file",
  attachment: "file",
  artifact: "file",
  shell: "computer",
  dependency: "computer",
  approval: "computer",
  verification: "coding",
  provider: "coding",
  task: "coding",
  search: "search",
  fetch: "browser",
  download: "browser",
};

/** Every role, with what it did in the turn. Nobody is busy unless the turn `isActive`. */
export function workByRole(turn: Turn | undefined, isActive: boolean): RoleWork[] {
  const steps = turn ? stepsOf(turn) : [];
  // The host names the role in which the model itself is writing.
  const [latest] = turn?.runtimeSteps ?? [];
  // Only the first runtime step is looked at. If it is missing or not active, the result is
  // undefined, which equals no role, and a running tool step is then the only thing that can make
  // a role busy.
  const writingRole = latest?.status === "active" ? latest.agentRole : undefined;
  // Mapping over agentRoles instead of over the steps gives a role without work its own entry too,
  // with an empty list, and keeps the roles in a fixed order.
  return agentRoles.map((role) => {
    const own = steps.filter((step) => step.role === role);
    return {
      role,
      steps: own,
      busy: isActive && (role === writingRole || own.some(({ status }) => status === "running")),
    };
  });
}

/**
 * Keeps the tool events that count as activity, in the order of `turn.entries`, on which the order
 * of RoleWork.steps rests. The kind is normalised by knownActionKind before the lookup in
 * roleByKind.
 */
function stepsOf(turn: Turn) {
  return turn.entries
    .filter((entry) => entry.kind === "tool_event" && isToolTimelineActivity(entry))
    .map((entry) => ({
      role: roleByKind[knownActionKind(toolTimelineKind(entry, taskTimelineActionResult(turn, entry)))],
      title: taskTimelineEntryTitle(turn, entry),
      status: entry.status,
    }));
}
