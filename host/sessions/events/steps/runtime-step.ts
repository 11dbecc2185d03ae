import type { TaskRuntimeStep } from "../../../../shared/session/progress/runtime-step.ts";
import type { AgentRole } from "../../../../shared/session/progress/step-rules.ts";
import { MAX_RUNTIME_STEPS } from "../../../../shared/session/progress/step-rules.ts";
import { stepTimeLabel } from "../../../../shared/text/time-labels.ts";
import { timedId } from "../../../core/clock.ts";
import { mergeRuntimeStepForEvent } from "../../../core/records/runtime-step-merge.ts";

export function createRuntimeStep(
  kind: TaskRuntimeStep["kind"],
  title: string,
  detail: string,
  status: TaskRuntimeStep["status"],
  turnMessageId: string | null = null,
  agentRole?: AgentRole,
): TaskRuntimeStep {
  return {
    id: timedId("step"),
    title,
    detail,
    timestampLabel: stepTimeLabel(),
    kind,
    status,
    turnMessageId,
    ...(agentRole && { agentRole }),
  };
}

/** What a piece of a provider's stream announces: to the page all pieces of a stream are one step. */
export function streamStep(
  { streamId, turnMessageId }: { streamId: string; turnMessageId: string | null },
  title: string,
  detail: string,
  status: TaskRuntimeStep["status"],
  agentRole?: AgentRole,
): TaskRuntimeStep {
  const step = createRuntimeStep("provider", title, detail, status, turnMessageId, agentRole);
  return { ...step, id: `provider-stream-${streamId}` };
}

/** The list with a new step at its head. One that is not active ends the steps of its turn that still were. */
export function withRuntimeStep(previous: readonly TaskRuntimeStep[], step: TaskRuntimeStep): TaskRuntimeStep[] {
  const turn = step.turnMessageId ?? null;
  const earlier = previous.map((other) =>
    step.status !== "active" && other.status === "active" && (other.turnMessageId ?? null) === turn
      ? { ...other, status: "done" as const }
      : other,
  );
  const kept = mergeRuntimeStepForEvent(earlier, step, step.status, step.commandExecutionIds?.[0]);
  return [step, ...kept].slice(0, MAX_RUNTIME_STEPS);
}
