// When the approval modal opens by itself.
import type { ApprovalRequest } from "../../../shared/approvals/approval-request.ts";
import { isContentReviewApproval } from "../../shell/chrome/rail/content-review.ts";
import { render } from "../../shell/render.ts";
import { isViewedSession } from "../../shell/selectors.ts";
import { debugRendererState } from "../../shell/start/diagnostics.ts";
import { state } from "../../shell/state.ts";
import { approvalRequestIdentity, isPermissionApproval } from "../approval-identity.ts";

/** Long enough for an approval that is replaced at once never to show. */
const OPENING_DELAY_MS = 350;

/**
 * The single handle for the whole page, so at most one opening is waiting at a time.
 */
let openingTimer: ReturnType<typeof setTimeout> | undefined;

/** The host renews such an approval's link again and again; it interrupts the user only once. */
const shownWecomAuthorizationModalIds = new Set<string>();

/**
 * False for null and for permission approvals, which therefore never open the modal by timer. As a
 * type guard it also spares its callers a null check.
 */
export function shouldAutoOpenApproval(approval: ApprovalRequest | null): approval is ApprovalRequest {
  return approval !== null && !isPermissionApproval(approval);
}

/** Call it after `pendingApproval` was set. Returns true if that is another approval than before, or none any more. */
export function followPendingApproval(previous: ApprovalRequest | null): boolean {
  const approval = state.pendingApproval;
  // The same identity leaves an open modal and a running timer as they are.
  if (approvalRequestIdentity(approval) === approvalRequestIdentity(previous)) return false;
  state.approvalModalOpen = false;
  state.approvalModalIdentity = null;
  if (isPermissionApproval(approval)) state.approvalResolution = null;
  // An approval whose answer is already under way isn't opened again. With no approval left, an
  // older timer may still fire, but openApprovalModal then finds nothing to open.
  if (approval && state.approvalResolution?.approvalId !== approval.id) scheduleApprovalModalOpen(approval.id);
  return true;
}

export const cancelApprovalModalOpen = (): void => clearTimeout(openingTimer);

export function scheduleApprovalModalOpen(approvalId: string): void {
  // Comes before the checks, so a call that ends up scheduling nothing still withdraws the earlier
  // opening.
  cancelApprovalModalOpen();
  const approval = state.pendingApproval;
  if (!shouldAutoOpenApproval(approval) || shownWecomAuthorizationModalIds.has(approvalId)) return;
  const { id: pendingApprovalId, turnMessageId } = approval;
  debugRendererState("approval-schedule", { approvalId, pendingApprovalId, turnMessageId });
  openingTimer = setTimeout(() => openApprovalModal(approvalId), OPENING_DELAY_MS);
}

/**
 * Reads the state anew, because during the delay the approval may have been replaced or answered,
 * or the user may have moved to another thread.
 */
function openApprovalModal(approvalId: string): void {
  const { pendingApproval: approval, approvalResolution } = state;
  if (!shouldAutoOpenApproval(approval) || !isCurrentApprovalModalTarget(approval, approvalId)) {
    const pendingApprovalId = state.pendingApproval?.id;
    const approvalResolutionId = approvalResolution?.approvalId;
    debugRendererState("approval-open-skipped", { approvalId, pendingApprovalId, approvalResolutionId });
    return;
  }
  // Recorded on opening and not on scheduling, so an approval that was skipped may still be shown
  // later.
  if (approval.kind === "wecom_authorization") shownWecomAuthorizationModalIds.add(approvalId);
  // A content review doesn't open the modal, yet it still needs the render below.
  if (!isContentReviewApproval(approval)) {
    state.approvalModalOpen = true;
    debugRendererState("approval-open", { approvalId, title: approval.title, turnMessageId: approval.turnMessageId });
  }
  render();
}

/**
 * The id must match, its thread must be the one viewed, and no answer to it may be under way.
 */
function isCurrentApprovalModalTarget({ id, sessionId }: ApprovalRequest, approvalId: string): boolean {
  return id === approvalId && isViewedSession(sessionId) && state.approvalResolution?.approvalId !== approvalId;
}
