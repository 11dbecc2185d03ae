import type { TaskRuntimeStep } from "../../../shared/session/progress/runtime-step.ts";

/**
 * The earlier steps that stay beside a new one: its older self goes, and an active step of a command takes the place of
 * the command's other active steps.
 */
export function mergeRuntimeStepForEvent(
  previous: readonly TaskRuntimeStep[],
  step: TaskRuntimeStep,
  status: TaskRuntimeStep["status"],
  commandExecutionId: string | null = null,
): TaskRuntimeStep[] {
  const isReplaced = (earlier: TaskRuntimeStep) =>
    earlier.id === step.id ||
    (status === "active" &&
      commandExecutionId !== null &&
      earlier.status === "active" &&
      earlier.commandExecutionIds?.includes(commandExecutionId));
  return previous.filter((earlier) => !isReplaced(earlier));
}
