// How the report of a tool action reads as a step.
import {
  actionStepStatus,
  type ToolActionKind,
  type ToolActionStatus,
} from "../../../../shared/agent/tool-action-result.ts";
import type { TaskRuntimeStep } from "../../../../shared/session/progress/runtime-step.ts";

/**
 * A kind that has no entry here is shown as a command, by the fallback in the function below.
 */
const kinds: Partial<Record<ToolActionKind, TaskRuntimeStep["kind"]>> = {
  approval: "approval",
  provider: "provider",
  verification: "verification",
  dependency: "recovery",
  task: "runtime",
  artifact: "runtime",
};

export function runtimeStepKindForToolAction(kind: ToolActionKind): TaskRuntimeStep["kind"] {
  return kinds[kind] ?? "command";
}

/**
 * A status that the shared table doesn't map counts as still going on, so its step stays active.
 */
export function runtimeStepStatusForToolAction(status: ToolActionStatus): TaskRuntimeStep["status"] {
  return actionStepStatus[status] ?? "active";
}
