import type { ApprovalRequest } from "../../../shared/approvals/approval-request.ts";
import type { SessionExecutionRuntimeRegistry } from "../runtime/runtime-registry.ts";

interface ApprovalHost {
  readonly sessionRuntimeRegistry: Pick<SessionExecutionRuntimeRegistry, "get">;
  readonly pendingApprovalBySession: ReadonlyMap<string, ApprovalRequest>;
}

/** The one action of the session that waits for the user. */
export function pendingApprovalOf(host: ApprovalHost, sessionId: string): ApprovalRequest | null {
  const runtime = host.sessionRuntimeRegistry.get(sessionId);
  const ownedByRuntime = runtime?.getPendingApprovalKind() ? runtime.snapshot().pendingApproval : null;
  return ownedByRuntime ?? host.pendingApprovalBySession.get(sessionId) ?? null;
}
