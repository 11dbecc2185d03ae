// The one action of a session that waits for the user: how it comes to wait, and how it stops waiting.

import { randomUUID } from "node:crypto";
import type { PendingIntent } from "../../../shared/agent/pending-intent.ts";
import type { ProviderContinuation } from "../../../shared/agent/tool-records.ts";
import type { ApprovalRequest } from "../../../shared/approvals/approval-request.ts";
import type { SessionResponse } from "../../../shared/session/session-response.ts";
import { buildApprovalBlocks } from "../../actions/results/approval-block.ts";
import { executionContext } from "../../core/call-contexts.ts";
import { nowIso } from "../../core/clock.ts";
import { createMessage, getLatestUserTurnMessageId } from "../../core/records/session-message.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { submissionJobId } from "../../sessions/admission/agent-turn.ts";
import { requireSession } from "../../sessions/admission/session-operation.ts";
import { pendingApprovalOf } from "../../sessions/settlement/pending-approval.ts";
import { tryAppendSessionEvent } from "../../sessions/state/session-events.ts";
import { recordReplacement, recordRequest } from "./approval-history.ts";
import { withFilePermission } from "./file-permission.ts";
import { changeThread, saveAndRespond } from "./thread-updates.ts";

/** How a thread shows that it asks. */
export interface ApprovalNotice {
  /** Of the message; "Approval requested" by default. */
  title?: string;
  /** The approval's detail by default. */
  text?: string;
  summary?: string;
  /** What runs once the user agrees; without it the thread keeps the intent it has. */
  pendingIntent?: PendingIntent | null;
}

/** Asks the user in the thread. The response comes once the question is on disk. */
export function requestApproval(
  host: CorvantaBackendHost,
  request: ApprovalRequest,
  { title = "Approval requested", text = request.detail, summary, pendingIntent }: ApprovalNotice = {},
): Promise<SessionResponse> {
  const { sessionId } = request;
  return executionContext.run(sessionId, () => {
    // The permissions of a write are taken from the intent, so it comes first.
    if (pendingIntent !== undefined) changeThread(host, sessionId, { pendingIntent });
    const approval = createPendingApproval(host, request);
    const message = createMessage("system", title, text, buildApprovalBlocks(approval, "pending"));
    changeThread(host, sessionId, { summary: summary ?? `Approval requested for ${approval.title}.` }, message);
    host.setRuntimeTurnMessageId(null);
    return saveAndRespond(host, sessionId);
  });
}

/** Makes the request the session's pending approval, bound to the running operation and the present permissions. */
export function createPendingApproval(host: CorvantaBackendHost, request: ApprovalRequest): ApprovalRequest {
  const { sessionId } = request;
  const session = requireSession(host, sessionId);
  const runtime = host.openSessionRuntime(session);
  return executionContext.run(sessionId, () => {
    const replaced = pendingApprovalOf(host, sessionId);
    const stamped = {
      ...request,
      operationId: host.operationIdBySession.get(sessionId) ?? request.operationId ?? null,
      submissionId: host.submissionIdBySession.get(sessionId) ?? request.submissionId ?? null,
      turnMessageId: request.turnMessageId ?? (isOfPanel(request) ? null : getLatestUserTurnMessageId(session)),
      createdAt: request.createdAt ?? nowIso(),
    };
    const approval = host.withCurrentPermissions(withFilePermission(host, stamped, session), session);
    host.pendingApproval = approval;
    host.syncSessionRuntimeDraft(sessionId, runtime);
    // The same approval can be staged again with more in it, so its id alone doesn't name the event.
    const mutationId = `approval-requested:${approval.id}:${randomUUID()}`;
    tryAppendSessionEvent(host, sessionId, "approval.requested", mutationId, { approval });
    pauseQueuedInferenceJobsForApproval(host, sessionId);
    if (replaced && replaced.id !== approval.id) recordReplacement(host, replaced, approval);
    recordRequest(host, approval);
    host.refreshPermissionPolicy();
    host.publishSessionLifecycleProjection(sessionId, approval.detail);
    // After the projection: a page that doesn't know of the approval yet would have its record resolved.
    host.reopenApprovalAttention(approval.id);
    return approval;
  });
}

/** Documents are added from their panel. A turn that ended hours ago would count the time until then as its own. */
const isOfPanel = ({ knowledgeBase }: ApprovalRequest): boolean => knowledgeBase?.sourcePromotion !== undefined;

/** An action that stopped at an approval of its own: the turn waits for its output behind that approval too. */
export async function keepTurnWaiting(
  host: CorvantaBackendHost,
  response: SessionResponse,
  providerContinuation: ProviderContinuation | undefined,
): Promise<SessionResponse> {
  const { pendingApproval } = response;
  if (!providerContinuation || !pendingApproval || pendingApproval.providerContinuation) return response;
  createPendingApproval(host, { ...pendingApproval, providerContinuation });
  return saveAndRespond(host, pendingApproval.sessionId);
}

/** Without a session it is the one in focus; with an id only that approval is cleared. */
export function clearPendingApproval(
  host: CorvantaBackendHost,
  sessionId: string | undefined = host.pendingApproval?.sessionId,
  approvalId?: string,
  authorization: "approved" | "rejected" = "rejected",
): void {
  const approval = sessionId === undefined ? null : pendingApprovalOf(host, sessionId);
  if (!approval || (approvalId !== undefined && approval.id !== approvalId)) return;
  const isAuthorization = approval.kind === "wecom_authorization";
  if (isAuthorization) host.settleWecomAuthorization(approval, authorization);
  host.appendSessionEvent(approval.sessionId, "approval.resolved", `approval-cleared:${approval.id}`, {
    approval: { id: approval.id, sessionId, ...(isAuthorization && { decision: authorization }) },
  });
  vacatePendingSlot(host, approval);
  host.publishSessionLifecycleProjection(approval.sessionId, `Approval ${approval.id} resolved.`);
}

export function vacatePendingSlot(host: CorvantaBackendHost, { id, sessionId }: ApprovalRequest): void {
  const runtime = host.sessionRuntimeRegistry.get(sessionId);
  if (runtime?.getPendingApprovalKind()) {
    runtime.setPendingApproval(null);
    host.syncSessionRuntimeDraft(sessionId, runtime);
  }
  if (host.ambientPendingApproval?.id === id) host.ambientPendingApproval = null;
  host.pendingApprovalBySession.delete(sessionId);
  host.claimedApprovalIds.delete(id);
  host.frozenRouteBySession.delete(sessionId);
  host.refreshPermissionPolicy();
}

/** The session's waiting prompts leave the scheduler; `resumePausedSessionQueue` brings them back. */
export function pauseQueuedInferenceJobsForApproval(host: CorvantaBackendHost, sessionId: string): void {
  for (const { submissionId, status } of host.sessionInboxes.get(sessionId)?.snapshot().items ?? []) {
    if (status !== "queued" && status !== "steering") continue;
    host.inferenceScheduler.cancel(submissionJobId(submissionId));
    host.registeredSubmissionJobs.delete(submissionJobId(submissionId));
  }
}

/** The id of the command that the approval runs, if it runs one. */
export const approvedCommandId = ({ directSuggestion, commandId }: ApprovalRequest): string | undefined =>
  directSuggestion?.id ?? commandId;

/** Clears the approval that waits for this very command. Any other one goes on waiting: a turn depends on it. */
export function clearApprovalOfCommand(host: CorvantaBackendHost, sessionId: string, commandId: string): void {
  const approval = pendingApprovalOf(host, sessionId);
  if (approval && [approvedCommandId(approval), approval.id].includes(commandId)) {
    clearPendingApproval(host, sessionId, approval.id);
  }
}
