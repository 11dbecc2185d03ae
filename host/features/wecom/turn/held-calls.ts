// The calls that an approval holds, and the turn that they belong to.
import type { ToolCallUse, ToolPolicyContext } from "../../../../shared/agent/tool-records.ts";
import type { ApprovalRequest } from "../../../../shared/approvals/approval-request.ts";
import type { Session } from "../../../../shared/session/session.ts";
import type { SessionResponse } from "../../../../shared/session/session-response.ts";
import { wecomUserMessage } from "../../../../shared/wecom/user-messages.ts";
import { validateProviderToolCall } from "../../../agent/policy/validate-tool-call.ts";
import { getLatestUserTurnMessageId } from "../../../core/records/session-message.ts";
import type { CorvantaBackendHost as Host } from "../../../corvanta-backend-host.ts";
import { approvedToolCalls } from "../../../permissions/gate/commands/command-kinds.ts";
import { pendingApprovalOf } from "../../../sessions/settlement/pending-approval.ts";

/** Returns null unless all are WeCom calls that still pass the policy. */
export function heldCalls(host: Host, approval: ApprovalRequest) {
  // The policy is the one stored with the held calls, so they are judged by the turn that made
  // them and not by a later one.
  const continuation = approval.providerContinuation;
  const policy = continuation?.policyContext;
  const calls = approvedToolCalls(approval);
  if (!continuation || !policy || calls.length === 0) return null;
  // The name is tested as well as the policy, because a call to some other tool could pass the
  // policy on its own.
  const passes = (call: ToolCallUse) =>
    /^wecom_(?:read|write)$/.test(call.name) &&
    validateProviderToolCall(call, policy, null, { wecomCatalog: host.wecomCatalog }).ok;
  // One call that fails voids them all, so a caller never carries out part of what was approved.
  return calls.every(passes) ? { continuation, policy, calls } : null;
}

/**
 * The approval's own turn comes first, since the user may have written again in the meantime. The
 * latest user turn is a fallback, and an empty id the last resort.
 */
export const turnOf = (session: Session, approval: ApprovalRequest): string =>
  approval.turnMessageId ?? getLatestUserTurnMessageId(session) ?? "";

/**
 * Rebuilds the context from the held policy, so the prompt and the search setting are those of the
 * original turn.
 */
export const promptContextOf = (host: Host, sessionId: string, policyContext: ToolPolicyContext) =>
  host.buildProviderPromptContext(sessionId, {
    prompt: policyContext.currentPrompt,
    suppressNetworkSearch: policyContext.suppressNetworkSearch,
    policyContext,
  });

/**
 * Returns null for a pending approval of any other kind, so the functions below can't clear a card
 * that is waiting for the user's decision on something else.
 */
export function pendingWait(host: Host, sessionId: string): ApprovalRequest | null {
  const approval = pendingApprovalOf(host, sessionId);
  return approval?.kind === "wecom_authorization" ? approval : null;
}

/** The held work can go on, so the wait for its authorization is over, if there was one. */
export function endWaitAsAuthorized(host: Host, sessionId: string): void {
  // Read afresh at the moment of ending, because the wait may have been replaced or cancelled
  // since the caller began.
  const wait = pendingWait(host, sessionId);
  if (wait) host.clearPendingApproval(sessionId, wait.id, "approved");
}

/** Ends the turn with the sentence; a wait ends with it. */
export function failWith(host: Host, session: Session, approval: ApprovalRequest, reason: string) {
  const wait = pendingWait(host, session.id);
  // No "approved" here, unlike in endWaitAsAuthorized: the authorization didn't lead to the work
  // being done.
  if (wait) host.clearPendingApproval(session.id, wait.id);
  return host.finalizeCommandFailure(session, approval.id, approval.title, "", reason);
}

/**
 * For failures known by a code alone. The message is looked up without an operation, so it can't
 * name one.
 */
export const failWithCode = (
  host: Host,
  session: Session,
  approval: ApprovalRequest,
  code: string,
): Promise<SessionResponse> => failWith(host, session, approval, wecomUserMessage(code));
