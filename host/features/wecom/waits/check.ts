// Checks whether the authorization of a wait has taken effect: by itself with a back-off, or when the user asks.
import type { ApprovalResolutionRequest } from "../../../../shared/approvals/approval-answers.ts";
import type { ApprovalRequest } from "../../../../shared/approvals/approval-request.ts";
import type { SessionResponse } from "../../../../shared/session/session-response.ts";
import type { CorvantaBackendHost as Host } from "../../../corvanta-backend-host.ts";
import { requireOpenApproval } from "../../../permissions/approvals/open-approval.ts";
import { carryOutAnswer } from "../../../permissions/approvals/resolve-approval.ts";
import { runInterruptibleSessionTask } from "../../../sessions/admission/session-tasks.ts";
import { currentResponse } from "../../../sessions/state/live-session.ts";
import { pendingWait } from "../turn/held-calls.ts";
import { connectForWait } from "./connect-for-wait.ts";
import { asPartOfCheck, isStillWanted } from "./running-check.ts";

/** After about 3 and 6 seconds, then every 10, for as long as the session has a wait. */
export function scheduleWecomAuthorizationCheck(host: Host, sessionId: string, attempt = 0): void {
  if (host.wecomLifetime.signal.aborted || host.wecomAuthorizationTimers.has(sessionId)) return;
  if (!pendingWait(host, sessionId)) return;
  const delay = Math.min(10_000, 3000 * 2 ** Math.min(attempt, 2)) * (0.8 + Math.random() * 0.4);
  const check = async () => {
    host.wecomAuthorizationTimers.delete(sessionId);
    await checkWecomAuthorization(host, sessionId);
    scheduleWecomAuthorizationCheck(host, sessionId, attempt + 1);
  };
  // The timer must not inherit the turn that staged the wait, whose signal may fire long before.
  const timer = host.outsideAnyTurn(() => setTimeout(check, delay));
  host.wecomAuthorizationTimers.set(sessionId, timer.unref());
}

/** Never fails. Does nothing while the session is paused or anything else works on its wait. */
export async function checkWecomAuthorization(host: Host, sessionId: string): Promise<void> {
  const wait = pendingWait(host, sessionId);
  if (!wait || host.wecomLifetime.signal.aborted || host.claimedApprovalIds.has(wait.id)) return;
  const occupied = [host.wecomAuthorizationChecks, host.approvalContinuationsBySession, host.userPausedSessions];
  if (occupied.some((sessions) => sessions.has(sessionId))) return;
  const { promise: ended, resolve: end } = Promise.withResolvers<void>();
  host.wecomAuthorizationChecks.set(sessionId, { cancel: new AbortController(), ended });
  try {
    await runCheck(host, wait);
  } catch (error) {
    host.logDebugEvent("runtime_step", sessionId, {
      probe: "wecom_authorization",
      errorCode: "WECOM_AUTHORIZATION_CHECK_FAILED",
      errorType: error instanceof Error ? error.name : "unknown",
    });
  } finally {
    host.wecomAuthorizationChecks.delete(sessionId);
    end();
  }
}

/** A login takes minutes, so it runs before the wait is claimed and holds nothing of the session. */
async function runCheck(host: Host, wait: ApprovalRequest): Promise<void> {
  const { id: approvalId, sessionId } = wait;
  const isConnected = await runInterruptibleSessionTask(host, sessionId, () =>
    asPartOfCheck(host, sessionId, (signal) => connectForWait(host, wait, signal)),
  );
  if (isConnected && isStillWanted(host, wait))
    await carryOutAnswer(host, { sessionId, approvalId, decision: "approve" });
}

/** Approving a wait asks for a check now. Rejecting it ends the check under way first. */
export async function answerWecomWait(host: Host, request: ApprovalResolutionRequest): Promise<SessionResponse> {
  const { sessionId, wecomAuthorization } = requireOpenApproval(host, request);
  if (request.decision === "approve") {
    const check = checkWecomAuthorization(host, sessionId);
    if (!wecomAuthorization?.connectionRequired) await check;
    return currentResponse(host, sessionId);
  }
  const running = host.wecomAuthorizationChecks.get(sessionId);
  running?.cancel.abort();
  await running?.ended;
  return carryOutAnswer(host, request);
}
