import { executionContext } from "../../core/call-contexts.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { recordDecision } from "../../permissions/approvals/approval-history.ts";
import { rejectApproval } from "../../permissions/approvals/reject-approval.ts";
import { settleResolution } from "../../permissions/approvals/settle-resolution.ts";
import { changeThread } from "../../permissions/approvals/thread-updates.ts";

/**
 * Rejects the focused thread's approval, which the user was warned of, and ends its turn as a refusal would.
 * Those of other threads survive the restart.
 */
export async function rejectPendingApprovalForUpdateRestart(host: CorvantaBackendHost): Promise<number> {
  const approval = host.pendingApproval;
  if (!approval) return 0;
  const { id, sessionId, turnMessageId = null } = approval;
  await executionContext.run(sessionId, async () => {
    host.setRuntimeTurnMessageId(turnMessageId);
    host.clearPendingApproval(sessionId, id);
    if (host.sessions.get(sessionId)?.contentReview?.id === id) changeThread(host, sessionId, { contentReview: null });
    recordDecision(host, approval, "rejected", { resolutionReason: "update-restart" });
    await settleResolution(host, approval, true, await rejectApproval(host, approval));
  });
  return 1;
}
