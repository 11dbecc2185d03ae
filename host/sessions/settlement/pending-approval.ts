import type { ApprovalRequest } from "../../../shared/approvals/approval-request.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";

/** The one action of the session that waits for the user. */
export function pendingApprovalOf(host: CorvantaBackendHost, sessionId: string): ApprovalRequest | null {
  const runtime = host.sessionRuntimeRegistry.get(sessionId);
  const ownedByRuntime = runtime?.getPendingApprovalKind() ? runtime.snapshot().pendingApproval : null;
  return ownedByRuntime ?? host.pendingApprovalBySession.get(sessionId) ?? null;
}
