// Tries the work that a wait holds. The wait stays as long as that work still lacks its authorization.
import type { ProviderContinuation, ToolPolicyContext } from "../../../../shared/agent/tool-records.ts";
import type { ApprovalRequest } from "../../../../shared/approvals/approval-request.ts";
import type { Session } from "../../../../shared/session/session.ts";
import type { SessionResponse } from "../../../../shared/session/session-response.ts";
import { isWecomAuthorizationRequired, wecomUserMessage } from "../../../../shared/wecom/user-messages.ts";
import { TurnEvidenceLedger } from "../../../context/evidence/ledger.ts";
import type { CorvantaBackendHost as Host } from "../../../corvanta-backend-host.ts";
import { currentResponse } from "../../../sessions/state/live-session.ts";
import { codeOf } from "../errors.ts";
import { failWith, failWithCode, heldCalls, promptContextOf, turnOf } from "../turn/held-calls.ts";
import { isStillWanted } from "./running-check.ts";
import { updateWaitPayload } from "./update-wait.ts";

export async function continueWecomAuthorizationApproval(
  host: Host,
  session: Session,
  wait: ApprovalRequest,
): Promise<SessionResponse> {
  try {
    // The await keeps a rejection inside this try; a bare return of the promise would bypass the
    // catch.
    return await tryHeldWork(host, session, wait);
  } catch (error) {
    // A stop leaves the wait as it is, and a failure after the wait's end is the turn's own.
    if (!isStillWanted(host, wait)) throw error;
    return failWithCode(host, session, wait, codeOf(error));
  }
}

/**
 * Tests come before any work: the held calls and payload must exist, the connector must report no
 * error, and its binding must match. Then one of three paths is taken: resend an approved
 * operation, continue held reads, or stage a single other call anew.
 */
async function tryHeldWork(host: Host, session: Session, wait: ApprovalRequest): Promise<SessionResponse> {
  const fail = (code: string) => failWithCode(host, session, wait, code);
  const held = heldCalls(host, wait);
  const payload = wait.wecomAuthorization;
  if (!held || !payload) return fail("WECOM_APPROVAL_MISMATCH");

  const connector = host.wecomWorkspaceConnector;
  const { fingerprint, errorCode } = await connector.connectionStatus();
  const account = await connector.accountFingerprint();
  // The wait may have ended during the two connector calls, so its payload is neither changed nor
  // failed from here on.
  if (!isStillWanted(host, wait)) return currentResponse(host, session.id);
  // Sends the wait back to the login step. With WECOM_AUTH_EXPIRED, reauthorize makes
  // connectForWait log in even if the connector still reports the same binding as connected.
  if (isWecomAuthorizationRequired(errorCode)) {
    const reauthorize = errorCode === "WECOM_AUTH_EXPIRED";
    updateWaitPayload(host, session.id, { connectionRequired: true, reauthorize }, "update");
  }
  // Returns for codes that need a login and for all others alike, leaving the wait pending so that
  // a later check can try again.
  if (errorCode) return currentResponse(host, session.id);
  if (fingerprint !== payload.bindingFingerprint) return fail("WECOM_ACCOUNT_CHANGED");

  // The current turn is state of the host, so it must point at the wait's turn before any
  // continuation below starts.
  host.setRuntimeTurnMessageId(turnOf(session, wait));
  const { approvedOperation, retryOperationId } = payload;
  if (approvedOperation) {
    // A new login of the same user and bot may send what was approved; nobody else's may.
    if (account !== approvedOperation.accountFingerprint) return fail("WECOM_ACCOUNT_CHANGED");
    if (!retryOperationId) return fail("WECOM_APPROVAL_MISMATCH");
    // Only the binding is replaced. An operation approved under binding A for account X goes out
    // under binding B after X logs in again, while account Y has already failed above.
    const wecomOperation = { ...approvedOperation, bindingFingerprint: fingerprint };
    // Takes the retried operation's id instead of the wait's; the history repair looks for its
    // receipt under that same id.
    const retry = { ...wait, id: retryOperationId, kind: "wecom_operation", wecomOperation } as const;
    return host.continueWecomOperationApproval(session, retry);
  }
  if (held.calls.every(({ name }) => name === "wecom_read")) return host.continueWecomReadGrantApproval(session, wait);
  // A read held together with one other call gets here with a length of 2 and fails as a mismatch.
  return held.calls.length === 1 ? prepareAgain(host, session, wait, held) : fail("WECOM_APPROVAL_MISMATCH");
}

/** Stages the stored reply as if the model had just given it. */
async function prepareAgain(
  host: Host,
  session: Session,
  wait: ApprovalRequest,
  { continuation, policy }: { continuation: ProviderContinuation; policy: ToolPolicyContext },
): Promise<SessionResponse> {
  const { previousAssistantContent, previousToolCalls, priorToolResults = [], evidenceSnapshot } = continuation;
  const turnMessageId = turnOf(session, wait);
  // A snapshot from another session or turn is not used; the ledger is then null.
  const hasEvidence = evidenceSnapshot?.sessionId === session.id && evidenceSnapshot.turnMessageId === turnMessageId;
  const staging = await host.stageProviderContinuationSideEffectApproval({
    session,
    continuation,
    completion: {
      mode: "tool_use",
      routeKind: "reasoning",
      providerLabel: "WeCom authorization",
      healthy: true,
      reason: "live",
      content: previousAssistantContent,
      toolCalls: previousToolCalls,
    },
    promptContext: await promptContextOf(host, session.id, policy),
    evidence: priorToolResults,
    precomputedResults: priorToolResults,
    turnMessageId,
    ledger:
      hasEvidence && policy.workspacePath ? TurnEvidenceLedger.hydrate(evidenceSnapshot, policy.workspacePath) : null,
  });
  if (staging.type === "approval") return staging.response;
  if (!isStillWanted(host, wait)) return currentResponse(host, session.id);
  // A terminal staging supplies its own text as the reason; any other result gets the general
  // message.
  const reason = staging.type === "terminal" ? staging.content : wecomUserMessage("WECOM_APPROVAL_PREPARATION_FAILED");
  return failWith(host, session, wait, reason);
}
