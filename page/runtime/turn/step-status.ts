// How the state of a command run or a tool action reads as the state of a step.
import type { ExecutionRecord } from "../../../shared/agent/execution-record.ts";
import type { TaskRuntimeStep } from "../../../shared/session/progress/runtime-step.ts";

export { actionStepStatus } from "../../../shared/agent/tool-action-result.ts";

type StepStatus = TaskRuntimeStep["status"];

export const recordStepStatus: Readonly<Record<ExecutionRecord["status"], StepStatus>> = {
  running: "active",
  completed: "done",
  failed: "failed",
  timeout: "failed",
};
