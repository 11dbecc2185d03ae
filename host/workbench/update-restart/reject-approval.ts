import { executionContext } from "../../core/call-contexts.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { recordDecision } from "../../permissions/approvals/approval-history.ts";
import { dropIntentOf } from "../../permissions/approvals/reject-approval.ts";

/** Rejects the focused thread's approval, which the person was warned of. Those of other threads survive the restart. */
export function rejectPendingApprovalForUpdateRestart(host: CorvantaBackendHost): number {
  const approval = host.pendingApproval;
  if (!approval) return 0;
  executionContext.run(approval.sessionId, () => {
    host.clearPendingApproval(approval.sessionId, approval.id);
    recordDecision(host, approval, "rejected", { resolutionReason: "update-restart" });
    dropIntentOf(host, approval);
  });
  host.buildVerificationContinuations?.delete(approval.id);
  host.persist();
  return 1;
}
