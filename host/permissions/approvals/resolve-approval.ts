import { randomUUID } from "node:crypto";
import type { ApprovalResolutionRequest } from "../../../shared/approvals/approval-answers.ts";
import type { ApprovalRequest } from "../../../shared/approvals/approval-request.ts";
import type { SessionResponse } from "../../../shared/session/session-response.ts";
import { executionContext } from "../../core/call-contexts.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { newOperationId } from "../../sessions/admission/agent-turn.ts";
import {
  runSessionOperation,
  runtimeOfSession,
  type SessionOperation,
} from "../../sessions/admission/session-operation.ts";
import { runInterruptibleSessionTask } from "../../sessions/admission/session-tasks.ts";
import { pendingApprovalOf } from "../../sessions/settlement/pending-approval.ts";
import { takeUpTurn } from "../../sessions/settlement/turn-ends.ts";
import { fixRoute, fixRouteOfTurn } from "../../sessions/settlement/turn-route.ts";
import { currentResponse } from "../../sessions/state/live-session.ts";
import { resumePendingSteers } from "../../sessions/steering/pending-steers.ts";
import { resolveContentReview } from "../reviews/resolve-review.ts";
import { resolveApprovalInOwnerContext } from "./carry-out-decision.ts";
import { runsDetached } from "./continuations/detached-continuations.ts";
import { forgetAction } from "./interrupted-actions.ts";
import { requireOpenApproval, staleApprovalMessage } from "./open-approval.ts";
import { refusalEndsTurn } from "./reject-approval.ts";
import { askingTurnOf, settleFailedResolution, settleResolution } from "./settle-resolution.ts";

/**
 * Takes the user's answer to an approval and carries it out, once. A continuation that may take long is not waited for:
 * the response comes when the decision is on disk, and the page hears of the rest through events.
 */
export async function resolveApproval(
  host: CorvantaBackendHost,
  request: ApprovalResolutionRequest,
): Promise<SessionResponse> {
  // The host answers a wait for an authorization itself, again and again, and the user must get past that.
  const isWait = requireOpenApproval(host, request).kind === "wecom_authorization";
  return isWait ? host.answerWecomWait(request) : carryOutAnswer(host, request);
}

export async function carryOutAnswer(
  host: CorvantaBackendHost,
  request: ApprovalResolutionRequest,
): Promise<SessionResponse> {
  const approval = claimApproval(host, request);
  const { id, sessionId } = approval;
  try {
    if (approval.kind === "content_review") return await resolveContentReview(host, approval, request);
    // A message about the review whose answer was interrupted has no more to say once the review is decided.
    if (!pendingApprovalOf(host, sessionId) && host.pausedPromptSessions.has(sessionId)) {
      await host.endPausedTurnForNewPrompt(sessionId);
    }
    const decided = Promise.withResolvers<SessionResponse>();
    const onDecided = () => runsDetached(approval) && decided.resolve(currentResponse(host, sessionId));
    // The turn that asked may still be on its way out, and has to pause its prompt first.
    const resolution = runInterruptibleSessionTask(host, sessionId, (signal) =>
      runtimeOfSession(host, sessionId).runExclusive(() =>
        executionContext.run(sessionId, () => runResolution(host, request, signal, onDecided)),
      ),
    );
    return await Promise.race([decided.promise, resolution]);
  } finally {
    host.claimedApprovalIds.delete(id);
  }
}

function claimApproval(host: CorvantaBackendHost, request: ApprovalResolutionRequest): ApprovalRequest {
  const approval = requireOpenApproval(host, request);
  if (host.claimedApprovalIds.has(approval.id)) throw new Error(staleApprovalMessage);
  // Resuming would otherwise start the turn a second time, beside the continuation that waits for it. A commit has none.
  if (request.decision === "approve" && approval.kind !== "commit" && host.userPausedSessions.has(approval.sessionId)) {
    throw new Error("Command approval is paused until the task resumes.");
  }
  host.claimedApprovalIds.add(approval.id);
  return approval;
}

async function runResolution(
  host: CorvantaBackendHost,
  request: ApprovalResolutionRequest,
  signal: AbortSignal,
  onDecided: () => void,
): Promise<SessionResponse> {
  signal.throwIfAborted();
  const approval = requireOpenApproval(host, request);
  const { sessionId } = approval;
  const turnMessageId = askingTurnOf(approval);
  if (turnMessageId) takeUpTurn(host, sessionId, turnMessageId);
  host.approvalContinuationsBySession.set(sessionId, approval);
  const isRejected = request.decision === "reject" && refusalEndsTurn(host, approval);
  let answered = approval;
  try {
    const operation = operationOf(host, approval, isRejected);
    resumePendingSteers(host, sessionId, operation.operationId, turnMessageId);
    const response = await runSessionOperation(host, operation, () =>
      resolveApprovalInOwnerContext(host, approval, request, onDecided),
    ).finally(() => {
      // As the user has edited it.
      answered = host.approvalContinuationsBySession.get(sessionId) ?? approval;
      host.approvalContinuationsBySession.delete(sessionId);
      // An end of the application leaves it for the next start to tell.
      if (signal.reason !== "host_disposed") forgetAction(host, sessionId);
    });
    return await settleResolution(host, answered, isRejected, response);
  } catch (error) {
    // The next start finds the turn as it was interrupted, and can resume it.
    if (signal.reason === "host_disposed") throw error;
    return await settleFailedResolution(host, answered, error);
  } finally {
    if (signal.reason !== "host_disposed") handBackSession(host, sessionId);
  }
}

/** The continuation goes on as the operation that asked. An approval that no turn asked for gets one of its own. */
function operationOf(host: CorvantaBackendHost, approval: ApprovalRequest, isRejected: boolean): SessionOperation {
  const { sessionId, submissionId, operationId, providerContinuation } = approval;
  const submission = submissionId ? host.getSessionInbox(sessionId).get(submissionId) : undefined;
  const takeRoute = providerContinuation && !isRejected ? fixRouteOfTurn : fixRoute;
  return {
    sessionId,
    submissionId: submissionId ?? `submission-${randomUUID()}`,
    operationId: operationId ?? newOperationId(),
    frozenRoute: takeRoute(host, {
      sessionId,
      frozenRoute: providerContinuation?.frozenRoute ?? submission?.frozenRoute,
    }),
  };
}

function handBackSession(host: CorvantaBackendHost, sessionId: string): void {
  if (host.pendingApprovalBySession.has(sessionId)) return;
  if (!host.userPausedSessions.has(sessionId)) host.directPromptTurns.delete(sessionId);
  host.resumePausedSessionQueue(sessionId);
}
