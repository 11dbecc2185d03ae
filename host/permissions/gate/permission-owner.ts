import type { ApprovalRequest } from "../../../shared/approvals/approval-request.ts";
import type { PermissionOwner } from "../../../shared/approvals/permission-access.ts";
import { isLiveChain } from "../../../shared/session/progress/task-chain.ts";
import { executionContext } from "../../core/call-contexts.ts";
import { getLatestUserTurnMessageId } from "../../core/records/session-message.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { canonicalSecurityPath } from "../security/canonical-path.ts";

/** To whom grants are bound. A task of several turns keeps the id of its first. */
export function permissionOwner(
  host: CorvantaBackendHost,
  sessionId: string,
  turnMessageId?: string | null,
): PermissionOwner {
  const session = host.sessions.get(sessionId);
  if (!session?.workspacePath) throw new Error("A real selected session with a workspace is required.");
  const chain = host.taskChains.getChain(sessionId);
  const taskId =
    (chain && isLiveChain(chain) ? chain.rootTurnMessageId : turnMessageId) ||
    host.approvalContinuationsBySession.get(sessionId)?.turnMessageId ||
    host.pendingApprovalBySession.get(sessionId)?.turnMessageId ||
    getLatestUserTurnMessageId(session);
  return { sessionId, workspacePath: canonicalSecurityPath(session.workspacePath), taskId: taskId ?? "" };
}

/** The owner of a session, by default the one whose work is running; null where there is no workspace. */
export function permissionOwnerIfAny(
  host: CorvantaBackendHost,
  sessionId = executionContext.getStore() ?? "",
): PermissionOwner | null {
  return host.sessions.get(sessionId)?.workspacePath ? permissionOwner(host, sessionId) : null;
}

/** The approval that waits for the user, else the one whose answer is being carried out. */
export function openApproval(host: CorvantaBackendHost, sessionId: string): ApprovalRequest | undefined {
  return host.pendingApprovalBySession.get(sessionId) ?? host.approvalContinuationsBySession.get(sessionId);
}
