import type { ApprovalRequest } from "../../../shared/approvals/approval-request.ts";
import type { RuntimeEvent } from "../../../shared/session/progress/runtime-event.ts";
import { approvalRequestIdentity, isPermissionApproval } from "../../approvals/approval-identity.ts";
import { followPendingApproval } from "../../approvals/modal/modal-opening.ts";
import type { SessionRuntimeProjection } from "../../runtime/projection/session-runtime-projection.ts";
import { shownLifecycle } from "../selectors.ts";
import { state } from "../state.ts";
import { syncSessionQueue } from "./queue/queue-sync.ts";

/** Shows what the store knows of the viewed session. Returns true if another approval is pending now, or none. */
export function applyCurrentSessionProjection(projection: SessionRuntimeProjection): boolean {
  const { sessionId, queue, lifecycleProjection: lifecycle } = projection;
  const previousApproval = state.pendingApproval;
  state.runtimeSummary = projection.runtimeSummary ?? state.runtimeSummary;
  state.runtimeSteps = projection.runtimeSteps;
  state.pendingApproval = projection.pendingApproval;
  if (lifecycle?.terminal) state.approvalResolution = null;
  const approvalChanged = followPendingApproval(previousApproval);

  if (queue) syncSessionQueue(queue);
  else if (!holdsSteering(sessionId)) state.submissionQueue = null;

  if (lifecycle && state.session) {
    const { runtimeSummary, terminal } = lifecycle;
    state.session = { ...state.session, lifecycleState: shownLifecycle(lifecycle), runtimeSummary };
    // The end of the turn before says nothing about a prompt that is still on its way.
    if (terminal && !state.pendingUserMessage) state.submitting = false;
  }
  return approvalChanged;
}

function holdsSteering(sessionId: string): boolean {
  return (
    state.submissionQueue?.items.some(({ steeringMessage }) => steeringMessage) ||
    state.optimisticSteeringMessages.some((message) => message.sessionId === sessionId)
  );
}

/** True when the event announces an approval that the page doesn't hold as it is. */
export function shouldRefreshPendingApprovalFromRuntimeEvent(
  { eventName, actionResult, approval }: RuntimeEvent,
  pending: ApprovalRequest | null,
): boolean {
  if (eventName !== "approval_requested" && actionResult?.approval?.decision !== "pending") return false;
  const approvalId = approval?.id ?? actionResult?.approval?.approvalId;
  if (!approvalId || pending?.id !== approvalId) return true;
  return isPermissionApproval(pending) && approvalRequestIdentity(approval) !== approvalRequestIdentity(pending);
}
