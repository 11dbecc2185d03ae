import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { pendingApprovalOf } from "../settlement/pending-approval.ts";

/** True while nothing but the given operation could add to the session's history. */
export function isCompactionSafeBoundary(host: CorvantaBackendHost, sessionId: string, operationId: string): boolean {
  const runtime = host.sessionRuntimeRegistry.get(sessionId);
  if (!host.sessions.has(sessionId) || !runtime) return false;
  const owners = [host.operationIdBySession.get(sessionId), runtime.getOperationId()];
  const busy = [
    host.providerRequestAbortBySession,
    host.providerRequestSettledBySession,
    host.activeCommandChildBySession,
    host.managedPythonWaitCancelBySession,
  ];
  return (
    owners.every((owner) => !owner || owner === operationId) &&
    !pendingApprovalOf(host, sessionId) &&
    host.ambientPendingApproval?.sessionId !== sessionId &&
    !busy.some((bySession) => bySession?.has(sessionId))
  );
}

/** True while the session waits for the user, or works on what they approved: that can take any time. */
export function isHeldByApproval(host: CorvantaBackendHost, sessionId: string): boolean {
  return pendingApprovalOf(host, sessionId) !== null || host.approvalContinuationsBySession.has(sessionId);
}
