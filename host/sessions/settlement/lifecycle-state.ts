/*
 * Reduces the facts about a session to the one state that is shown for it. `isOver` judges whether
 * work has ended, and `lifecycleStateOf` checks the facts in order of precedence, so an earlier
 * match hides all later ones.
 */
import type { ApprovalRequest } from "../../../shared/approvals/approval-request.ts";
import type { RuntimeSummary, SessionLifecycleState } from "../../../shared/session/progress/runtime-summary.ts";
import type { SessionExecutionSnapshot } from "../../../shared/session/queue/execution.ts";
import type { SessionQueueSnapshot } from "../../../shared/session/queue/submission.ts";
import { lifecycleFromRuntime } from "../../core/records/runtime-summary.ts";
import type { UserPauseRecord } from "./user-pause.ts";

/** Where work stands when nothing more comes of it. */
export const endStates: readonly string[] = ["completed", "failed", "cancelled"];

/** True when nothing of the session's work goes on. */
export function isOver(execution: SessionExecutionSnapshot, queue: SessionQueueSnapshot): boolean {
  // An end state alone is not enough: a "completed" execution whose queue still has an active
  // submission isn't over.
  return !execution.activeSlot && queue.activeSubmissionId === null && endStates.includes(execution.state);
}

export interface LifecycleFacts {
  pause: UserPauseRecord | undefined;
  pendingApproval: ApprovalRequest | null;
  execution: SessionExecutionSnapshot;
  queue: SessionQueueSnapshot;
  terminal: boolean;
  summary: RuntimeSummary;
}

/** Where the session stands, as lists and controls show it. */
export function lifecycleStateOf(facts: LifecycleFacts): SessionLifecycleState {
  const { pause, pendingApproval, execution, queue, terminal, summary } = facts;
  // A pause outranks even a pending approval; until it is confirmed the session still shows as
  // "active".
  if (pause) return pause.confirmed ? "paused" : "active";
  if (pendingApproval) {
    return pendingApproval.kind === "wecom_authorization" ? "awaiting_authorization" : "awaiting_approval";
  }
  if (execution.activeSlot || queue.activeSubmissionId) return summary.state === "verifying" ? "verifying" : "active";
  if (terminal) {
    // Cancelled work shows as "failed", even when the summary says "completed".
    const hasFailed = summary.state === "failed" || execution.state === "failed" || execution.state === "cancelled";
    return hasFailed ? "failed" : "completed";
  }
  // Reached only when nothing is active, awaited or ended.
  return execution.state === "paused" ? "paused" : lifecycleFromRuntime(summary.state);
}
