/*
 * Matches what a page says it is showing against what the host holds, so that an answer can't land
 * on another question. The id is looked up among the session's pending approval and its open
 * content review, then the rest of the identity has to agree.
 */
import type { ApprovalIdentity } from "../../../shared/approvals/approval-answers.ts";
import type { ApprovalRequest } from "../../../shared/approvals/approval-request.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { pendingApprovalOf } from "../../sessions/settlement/pending-approval.ts";

export const staleApprovalMessage = "当前审批已失效，请重新打开待确认内容。";

/** The pending approval or open review that the page refers to. Throws when the page shows anything else. */
export function requireOpenApproval(host: CorvantaBackendHost, shown: ApprovalIdentity): ApprovalRequest {
  const owner = host.getLiveContinuationOwner(shown.sessionId);
  const approval =
    owner &&
    [pendingApprovalOf(host, shown.sessionId), owner.session.contentReview].find(
      (open) => open?.id === shown.approvalId,
    );
  if (!approval || !isAsShown(approval, shown)) throw new Error(staleApprovalMessage);
  return approval;
}

function isAsShown(approval: ApprovalRequest, { operationId, submissionId, ownershipRevision }: ApprovalIdentity) {
  // A field the page leaves out agrees with anything. An approval without a revision counts as 0,
  // so a page that sends 1 is refused.
  const agrees = <Value>(sent: Value, own: Value) => sent === undefined || sent === null || sent === own;
  return (
    agrees(operationId, approval.operationId) &&
    agrees(submissionId, approval.submissionId) &&
    agrees(ownershipRevision, approval.ownershipRevision ?? 0)
  );
}
