// How the state of a session's work reads in its summary.
import type { ApprovalRequest } from "../../../shared/approvals/approval-request.ts";
import type { RuntimeState, RuntimeSummary } from "../../../shared/session/progress/runtime-summary.ts";
import { type InferenceState, inferenceStates } from "../../../shared/session/queue/inference-states.ts";

export interface ShownState {
  state: InferenceState;
  summary: RuntimeSummary;
}

/** The state that a summary gives for each state of the work. */
export const runtimeStateFor: Record<InferenceState, RuntimeState> = {
  queued: "planning",
  planning: "planning",
  executing: "executing",
  verifying: "verifying",
  awaiting_approval: "awaiting_approval",
  compacting: "verifying",
  paused: "draft",
  completed: "completed",
  failed: "failed",
  cancelled: "failed",
};

export function isInferenceState(value: string): value is InferenceState {
  return inferenceStates.some((state) => state === value);
}

/** The summary of a session in which nothing runs. */
export function restingSummary(currentPhase: string, updatedAt: string): RuntimeSummary {
  return {
    state: "draft",
    currentPhase,
    nextStep: "",
    blockingReason: null,
    verificationStatus: "idle",
    updatedAt,
  };
}

export function approvalSummary({ kind, detail }: ApprovalRequest): Partial<RuntimeSummary> {
  const shown = { state: "awaiting_approval", blockingReason: detail, verificationStatus: "idle" } as const;
  return kind === "wecom_authorization"
    ? { ...shown, currentPhase: "等待用户授权", nextStep: "请完成企业微信授权，生效后自动继续当前任务。" }
    : { ...shown, currentPhase: "Awaiting approval" };
}

/** What a session shows when an approval ends that it doesn't know of. */
export function shownWithoutApproval(isActive: boolean, summary: RuntimeSummary): ShownState {
  const shown = isActive
    ? ({ state: "executing", currentPhase: "Executing", verificationStatus: "pending" } as const)
    : ({ state: "draft", currentPhase: "Ready", verificationStatus: "idle" } as const);
  return { state: isActive ? "executing" : "paused", summary: { ...summary, ...shown, blockingReason: null } };
}
