import { approvalRequestIdentity, isPermissionApproval } from "../../approvals/approval-identity.ts";
import { state } from "../../shell/state.ts";
import { findByAttribute } from "../element.ts";

const openedByUser = '[aria-expanded="true"], details[open]';

/** The permission card, while it visibly shows the pending approval as that is now. */
export function currentInlineCommandApprovalCard(): HTMLElement | null {
  const { pendingApproval: approval, session } = state;
  if (!approval || !isPermissionApproval(approval) || approval.sessionId !== session?.id) return null;
  const card = findByAttribute(document, "data-command-permission-card", approval.id);
  if (!card || card.closest(".hidden, [hidden]")) return null;
  return card.dataset.permissionApprovalIdentity === approvalRequestIdentity(approval) ? card : null;
}

/** True while the user is busy with the permission card, so that nothing should move. */
export function currentInlineApprovalIsBeingReviewed(): boolean {
  const card = currentInlineCommandApprovalCard();
  return card !== null && (card.contains(document.activeElement) || card.querySelector(openedByUser) !== null);
}
