// The one way by which a decision on the viewed thread's approval reaches the host.
import { approvalEditDraft } from "../shell/chrome/rail/content-review.ts";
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

/** Resolves when the work that the decision lets go on has come to rest; rejects when the host refuses. */
export async function sendDecision(answer: Decision): Promise<void> {
  const approval = state.pendingApproval;
  if (!approval || !isViewedSession(approval.sessionId) || state.approvalResolution?.approvalId === approval.id) return;
  const attempt = {};
  state.approvalResolution = { approvalId: approval.id, decision: answer.decision };
  state.approvalResolutionAttempt = attempt;
  state.commandApprovalFailureOwner = null;
  clearRuntimeError();
  render();
  try {
    const editedText = approvalEditDraft?.approvalId === approval.id ? approvalEditDraft.value : undefined;
    const date = approvalKbDateDraft?.approvalId === approval.id && { meetingDate: approvalKbDateDraft.value };
    const response = await corvantaApi.resolveApproval({
      ...approvalAddress(approval),
      editedText,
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
  decision: Decision["decision"],
  scope?: Decision["scope"],
  permissionChoice?: PermissionChoice,
  withoutPrograms?: boolean,
): Promise<void> {
  const sessionId = state.session?.id;
  try {
    await sendDecision({ decision, scope, permissionChoice, withoutPrograms });
  } catch (error) {
    if (isViewedSession(sessionId)) setRuntimeError(t("notResolved"), error);
    render();
  }
}
