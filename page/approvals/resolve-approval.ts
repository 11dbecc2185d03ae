// The one way by which a decision on the viewed thread's approval reaches the host.
import type { ApprovalRequest } from "../../shared/approvals/approval-request.ts";
import { approvalEditDraft } from "../shell/chrome/rail/content-review.ts";
import { el } from "../shell/elements.ts";
import { clearRuntimeError, setRuntimeError } from "../shell/notices.ts";
import { render } from "../shell/render.ts";
import { isViewedSession } from "../shell/selectors.ts";
import { approvalDecided } from "../shell/signals.ts";
import { state } from "../shell/state.ts";
import { applyResponse } from "../shell/threads/responses.ts";
import { refreshHaltedWork } from "../shell/threads/settled-work.ts";
import { syncViewingSessionOperation } from "../shell/threads/turn-state.ts";
import { defineTexts } from "../texts/texts.ts";
import { approvalAddress, approvalRequestIdentity } from "./approval-identity.ts";
import type { PermissionChoice } from "./card/permission-actions.ts";
import { approvalKbDateDraft } from "./modal/knowledge-write.ts";

const t = defineTexts({ notResolved: { "zh-CN": "未能提交审批决定", "en-US": "Failed to resolve the approval" } });

export interface Decision {
  decision: "approve" | "reject";
  scope?: "once" | "session";
  permissionChoice?: PermissionChoice;
  editedText?: string;
  withoutPrograms?: boolean;
}

/**
 * Answers the approval that the user was shown, and nothing if the thread waits for another one by now. Resolves when the
 * work that the decision lets go on has come to rest; rejects when the host refuses.
 */
export async function sendDecision(approval: ApprovalRequest, answer: Decision): Promise<void> {
  if (state.pendingApproval?.id !== approval.id || !isViewedSession(approval.sessionId)) return;
  if (state.approvalResolution?.approvalId === approval.id) return;
  const attempt = {};
  state.approvalResolution = { approvalId: approval.id, decision: answer.decision };
  state.approvalResolutionAttempt = attempt;
  state.commandApprovalFailureOwner = null;
  clearRuntimeError();
  render();
  // The card is about to go, and the focus with it.
  el.composer.focus();
  try {
    const { value: editedText, placement } = approvalEditDraft?.approvalId === approval.id ? approvalEditDraft : {};
    const date = approvalKbDateDraft?.approvalId === approval.id && { meetingDate: approvalKbDateDraft.value };
    const response = await corvantaApi.resolveApproval({
      ...approvalAddress(approval),
      editedText,
      placement,
      ...date,
      ...answer,
    });
    if (applyResponse(response)) void refreshHaltedWork(approval.sessionId);
    approvalDecided.emit({ approval, decision: answer.decision });
  } catch (error) {
    state.commandApprovalFailureOwner = approvalRequestIdentity(approval);
    throw error;
  } finally {
    // The next approval of the turn may have been answered before this request returns.
    if (state.approvalResolutionAttempt === attempt) {
      state.approvalResolution = null;
      state.approvalResolutionAttempt = null;
    }
    syncViewingSessionOperation();
    render();
  }
}

/** For surfaces that have no line of their own for the reason of a failure. */
export async function handleResolveApproval(
  approval: ApprovalRequest,
  decision: Decision["decision"],
  scope?: Decision["scope"],
  permissionChoice?: PermissionChoice,
  withoutPrograms?: boolean,
): Promise<void> {
  try {
    await sendDecision(approval, { decision, scope, permissionChoice, withoutPrograms });
  } catch (error) {
    if (isViewedSession(approval.sessionId)) setRuntimeError(t("notResolved"), error);
    render();
  }
}
