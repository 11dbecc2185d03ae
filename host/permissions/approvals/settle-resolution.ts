// What follows a resolution: the prompt that was paused for the approval ends, unless its turn waits again.

import type { ApprovalRequest } from "../../../shared/approvals/approval-request.ts";
import type { RuntimeState } from "../../../shared/session/progress/runtime-summary.ts";
import { activeStatuses } from "../../../shared/session/queue/submission-rules.ts";
import type { SessionResponse } from "../../../shared/session/session-response.ts";
import { executionContext } from "../../core/call-contexts.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { submissionJobId } from "../../sessions/admission/agent-turn.ts";
import { pauseFor, pauseTurn } from "../../sessions/pause/pause-turn.ts";
import { pendingApprovalOf } from "../../sessions/settlement/pending-approval.ts";
import { recordTurnEnd } from "../../sessions/settlement/turn-ends.ts";
import { currentResponse } from "../../sessions/state/live-session.ts";
import { hasLiveTaskChain } from "../../sessions/threads/running-sessions.ts";
import { reportDetachedFailure, runsDetached } from "./continuations/detached-continuations.ts";
import { dropIntentOf, showDeclined } from "./reject-approval.ts";

/** None for a commit, whose card only stands under the newest turn. Asked for again, it has an operation too. */
export const askingTurnOf = ({ kind, operationId, turnMessageId }: ApprovalRequest) =>
  (operationId && kind !== "commit" && turnMessageId) || null;

export async function settleResolution(
  host: CorvantaBackendHost,
  approval: ApprovalRequest,
  isRejected: boolean,
  response: SessionResponse,
): Promise<SessionResponse> {
  const { sessionId, turnMessageId } = approval;
  if (!host.sessions.has(sessionId)) return response;
  const { state } = response.runtimeSummary;
  if (turnMessageId) host.settleSkillTask(sessionId, turnMessageId, state, isRejected ? "cancelled" : undefined);
  if (pendingApprovalOf(host, sessionId)) {
    // The operation has let go of the session since the page heard of the new approval.
    host.publishSessionLifecycleProjection(sessionId, response.pendingApproval?.detail ?? approval.detail);
    return currentResponse(host, sessionId);
  }
  dropIntentOf(host, approval);
  if (!isRejected && host.userPausedSessions.has(sessionId)) return leavePaused(host, approval);
  // Nothing runs or waits any more that could carry a clone on.
  host.endCloneTask(sessionId, "command-failed");

  const hasEnded = isRejected || state === "completed" || state === "failed";
  if (hasEnded) host.endDeck(sessionId, turnMessageId ?? null);
  if (turnMessageId && hasEnded && !hasLiveTaskChain(host, sessionId)) {
    host.permissionAccess.completeTask(sessionId, turnMessageId);
  }
  if (isRejected) endEmptyPause(host, approval);
  await endTurn(host, approval, isRejected ? "cancelled" : state);
  return currentResponse(host, sessionId);
}

/** The user had stopped the turn at its question. Without another prompt behind it, there is nothing left to resume. */
function endEmptyPause(host: CorvantaBackendHost, { sessionId, submissionId }: ApprovalRequest): void {
  const { items } = host.getSessionInbox(sessionId).snapshot();
  const isLeft = items.some((item) => item.submissionId !== submissionId && activeStatuses.includes(item.status));
  if (isLeft || !host.isUserPauseConfirmed(sessionId)) return;
  host.releaseUserPause(sessionId, true);
  host.sessionRuntimeRegistry.get(sessionId)?.setPauseReason(null);
}

/** Passes the error on, except for a stop that the user asked for and for work that nobody waits for. */
export async function settleFailedResolution(
  host: CorvantaBackendHost,
  approval: ApprovalRequest,
  error: unknown,
): Promise<SessionResponse> {
  const { sessionId, submissionId, operationId, turnMessageId } = approval;
  const waiting = pendingApprovalOf(host, sessionId);
  // The answer itself was refused, so nothing has happened.
  if (waiting?.id === approval.id) throw error;
  if (!waiting) dropIntentOf(host, approval);
  if (host.userPausedSessions.has(sessionId)) return leavePaused(host, approval);
  const pause = approval.providerContinuation && pauseFor(host, sessionId, error);
  if (pause && submissionId && operationId) return pauseTurn(host, { sessionId, submissionId, operationId }, pause);

  if (runsDetached(approval)) reportDetachedFailure(host, approval, error);
  if (turnMessageId) {
    host.settleSkillTask(sessionId, turnMessageId, "failed", "failed");
    if (host.sessions.get(sessionId)?.workspacePath) {
      const { taskId } = host.permissionOwner(sessionId, turnMessageId);
      host.permissionAccess.completeTask(sessionId, taskId ?? turnMessageId);
    }
  }
  await endTurn(host, approval, isCancelledInstallation(host, approval) ? "cancelled" : "failed");
  throw error;
}

/** Returns true if the approval's paused prompt was settled; its slot is free then. */
export async function settleApprovalSubmission(
  host: CorvantaBackendHost,
  { id, sessionId, submissionId, operationId }: ApprovalRequest,
  state: RuntimeState | "cancelled",
  mutationId = `approval:${id}:${state}`,
): Promise<boolean> {
  if (state !== "completed" && state !== "failed" && state !== "cancelled") return false;
  if (!submissionId || !operationId || !host.sessions.has(sessionId) || pendingApprovalOf(host, sessionId))
    return false;
  const item = host.getSessionInbox(sessionId).get(submissionId);
  // Not by its turn: a review that was discussed waits under the newest prompt, and keeps the turn that staged it.
  const isPaused = item?.status === "paused" && item.operationId === operationId;
  const owner = host.sessionRuntimeRegistry.get(sessionId)?.getOperationId() ?? operationId;
  if (!isPaused || owner !== operationId) return false;

  const checkpoint = host.toolLoopCheckpoints.get(sessionId);
  if (checkpoint?.submissionId === submissionId) host.consumeToolLoopCheckpoint(sessionId, checkpoint);
  const saved = host.settleSubmission(sessionId, {
    submissionId,
    status: state,
    mutationId,
    expectedOperationId: operationId,
  });
  // The queue's words for a cancellation don't say that it was a refusal.
  if (state === "cancelled") executionContext.run(sessionId, () => showDeclined(host));
  host.inferenceScheduler.releaseRetainedSlot(submissionJobId(submissionId));
  await saved;
  return true;
}

async function endTurn(host: CorvantaBackendHost, approval: ApprovalRequest, state: RuntimeState | "cancelled") {
  const { id, sessionId } = approval;
  host.setRuntimeTurnMessageId(null);
  if (askingTurnOf(approval) && !host.pausedPromptSessions.has(sessionId)) {
    recordTurnEnd(host, sessionId, state === "failed" || state === "cancelled" ? state : "completed");
  }
  if (await settleApprovalSubmission(host, approval, state)) return;
  // A failed save is tried again by itself.
  await host.saved().catch(() => {});
  // No prompt's end tells the page that the work is over.
  host.publishSessionLifecycleProjection(sessionId, `Approval ${id} resolved.`);
}

/** Resuming takes the prompt up again, in a slot of its own. */
async function leavePaused(host: CorvantaBackendHost, approval: ApprovalRequest): Promise<SessionResponse> {
  const { sessionId, submissionId } = approval;
  if (submissionId) host.inferenceScheduler.releaseRetainedSlot(submissionJobId(submissionId));
  if (pendingApprovalOf(host, sessionId)) return currentResponse(host, sessionId);
  host.endCloneTask(sessionId, "user-cancelled");
  // Without a checkpoint the resume would begin with the prompt of the deck, whose outline is answered.
  const isCutOff = approval.kind === "ppt_stage" && !host.toolLoopCheckpoints.has(sessionId);
  return isCutOff ? host.askStageAgain(approval) : currentResponse(host, sessionId);
}

function isCancelledInstallation(host: CorvantaBackendHost, { sessionId, skillInstall }: ApprovalRequest): boolean {
  const preparation = host.expertPreparations.get(sessionId);
  return preparation?.state === "cancelled" && preparation.id === skillInstall?.preparationId;
}
