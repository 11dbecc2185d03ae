import type { ApprovalRequest } from "../../../shared/approvals/approval-request.ts";
import type { TargetOf, TaskAttentionApprovalAction } from "../../../shared/attention/records.ts";
import { currentInlineCommandApprovalCard } from "../../conversation/tools/approval-in-view.ts";
import { isContentReviewApproval } from "../../shell/chrome/rail/content-review.ts";
import { el } from "../../shell/elements.ts";
import { showToast } from "../../shell/notices.ts";
import { isViewedSession } from "../../shell/selectors.ts";
import { state } from "../../shell/state.ts";
import { handleOpenSession } from "../../shell/threads/open-thread.ts";
import { isPermissionApproval } from "../approval-identity.ts";
import { openApprovalView } from "../glue.ts";
import { handleResolveApproval } from "../resolve-approval.ts";
import { t } from "./texts.ts";

type ApprovalTarget = TargetOf<"thread-approval">;

/** The last opening of an approval, for a decision that was sent along with it. */
let opening: Promise<unknown> = Promise.resolve();

/** The target's approval, if it is the one that the viewed thread waits for. */
function viewedApproval({ sessionId, approvalId }: ApprovalTarget): ApprovalRequest | null {
  const approval = state.pendingApproval;
  return isViewedSession(sessionId) && approval?.id === approvalId && approval.sessionId === sessionId
    ? approval
    : null;
}

export function isApprovalOnScreen(target: ApprovalTarget): boolean {
  const approval = viewedApproval(target);
  const surface = state.activeSecondarySurface;
  // The hub and its panels step aside for the modal.
  const isUncovered = surface === "none" || (surface === "skills" && state.approvalModalOpen);
  if (!approval || !isUncovered) return false;
  if (isContentReviewApproval(approval)) return !state.harnessCollapsed && state.rightRailMode === "agent-office";
  return state.activeView === "workbench" && (state.approvalModalOpen || currentInlineCommandApprovalCard() !== null);
}

export function navigateThreadApprovalAttention(target: ApprovalTarget): Promise<boolean> {
  const opened = openApproval(target);
  opening = opened;
  return opened;
}

async function openApproval(target: ApprovalTarget): Promise<boolean> {
  if (!(await handleOpenSession(target.sessionId))) return false;
  const approval = viewedApproval(target);
  if (!approval) {
    showToast(t("approvalUnavailable"));
    return false;
  }
  openApprovalView(approval);
  focusCurrentApproval(approval);
  return true;
}

/** Never an allowing button: a key that was meant for something else must not answer. */
function focusCurrentApproval(approval: ApprovalRequest): void {
  // The permission card has taken the focus when it was opened.
  if (isPermissionApproval(approval)) return;
  const inside = isContentReviewApproval(approval)
    ? el.contentReview.querySelector<HTMLElement>(".review-document")
    : el.approvalModal.querySelector<HTMLElement>(".approval-choice :is(a[href], button, input)");
  el.approvalModal.tabIndex = -1;
  (inside ?? el.approvalModal).focus();
}

/** A notification shows no command, so its "approve" only leads to the card; "reject" is safe to take at its word. */
export async function handleNotificationDecision({ target, decision }: TaskAttentionApprovalAction): Promise<void> {
  if (target.kind !== "thread-approval" || decision !== "reject") return;
  await opening;
  const approval = viewedApproval(target);
  if (approval) await handleResolveApproval(approval, "reject");
}
