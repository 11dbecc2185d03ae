// The page's side of a WeCom authorization: opening its page, asking whether it took effect, or answering with a new
// instruction instead. The host goes on checking by itself.
import type { ApprovalRequest } from "../../../shared/approvals/approval-request.ts";
import { approvalAddress } from "../../approvals/approval-identity.ts";
import { addToComposerText, getComposerText } from "../../composer/editing/composer-text.ts";
import { defineTexts } from "../../texts/texts.ts";
import { setRuntimeError } from "../notices.ts";
import { render } from "../render.ts";
import { isViewedSession } from "../selectors.ts";
import { state } from "../state.ts";
import { refreshAfterChange } from "../threads/bootstrap-refresh.ts";
import { applyResponse } from "../threads/responses.ts";

const t = defineTexts({
  notOpened: { "zh-CN": "未能打开授权页面，请重试。", "en-US": "Could not open the authorization page. Retry." },
  notActive: {
    "zh-CN": "尚未检测到授权生效，将继续自动检测。",
    "en-US": "Authorization is not active yet. Automatic checks will continue.",
  },
  notChecked: {
    "zh-CN": "本次检测暂未完成，将继续自动检测。",
    "en-US": "Could not finish this check. Automatic checks will continue.",
  },
  refused: { "zh-CN": "任务指示未能提交，请重试。", "en-US": "The instruction was not accepted. Retry." },
  notSent: { "zh-CN": "未能提交新的任务指示", "en-US": "Failed to submit the new instruction" },
});

export interface WecomAuthorizationCheck {
  /** A check is on its way to the host. */
  checking: boolean;
  /** The user has opened the authorization page, and the page waits for the result. */
  detecting: boolean;
  message?: string;
}

/** By approval. */
export const wecomAuthorizationChecks = new Map<string, WecomAuthorizationCheck>();

const isPending = ({ id, sessionId }: ApprovalRequest): boolean =>
  state.pendingApproval?.id === id && isViewedSession(sessionId);

/** Returns true if the page was opened, now or earlier. */
export async function handleOpenWecomAuthorization(approval: ApprovalRequest, url: string): Promise<boolean> {
  if (!isPending(approval)) return false;
  if (wecomAuthorizationChecks.get(approval.id)?.detecting) return true;
  wecomAuthorizationChecks.set(approval.id, { checking: false, detecting: true });
  state.approvalModalOpen = false;
  render();

  if (await corvantaApi.openExternalUrl(url).catch(() => false)) {
    if (isPending(approval)) void handleCheckWecomAuthorization();
    return true;
  }
  wecomAuthorizationChecks.set(approval.id, { checking: false, detecting: false, message: t("notOpened") });
  if (isPending(approval)) {
    state.approvalModalOpen = true;
    render();
  }
  return false;
}

/** Approving is the check: the host leaves the approval pending until the authorization is there. */
export async function handleCheckWecomAuthorization(): Promise<void> {
  const approval = state.pendingApproval;
  if (approval?.kind !== "wecom_authorization" || wecomAuthorizationChecks.get(approval.id)?.checking) return;
  const check: WecomAuthorizationCheck = { checking: true, detecting: true };
  wecomAuthorizationChecks.set(approval.id, check);
  render();
  try {
    const response = await corvantaApi.resolveApproval({ ...approvalAddress(approval), decision: "approve" });
    if (isPending(approval) && applyResponse(response)) check.message = t("notActive");
  } catch {
    if (isPending(approval)) check.message = t("notChecked");
  }
  check.checking = false;
  if (!isViewedSession(approval.sessionId)) return;
  if (!isPending(approval)) wecomAuthorizationChecks.delete(approval.id);
  render();
}

/** Returns true if the instruction was queued in the approval's place. */
export async function handleWecomAuthorizationReply(approval: ApprovalRequest, text: string): Promise<boolean> {
  const { sessionId } = approval;
  const prompt = text.trim();
  // The host renews it again and again.
  const { pendingApproval: renewed } = state;
  if (prompt === "" || !renewed || !isPending(approval)) return false;
  try {
    const response = await corvantaApi.resolveApproval({ ...approvalAddress(renewed), decision: "reject" });
    if (response.pendingApproval?.id === approval.id) return false;
    applyResponse(response);
    const request = { sessionId, prompt, displayPrompt: prompt, attachments: [], mutationId: crypto.randomUUID() };
    if ((await corvantaApi.enqueuePrompt(request)).status === "rejected") throw new Error(t("refused"));
    await refreshAfterChange();
    return true;
  } catch (error) {
    const isHere = isViewedSession(sessionId);
    // The form with the text goes with its approval.
    if (isHere && (!isPending(approval) || getComposerText().trim() === "")) addToComposerText(text);
    setRuntimeError(t("notSent"), error, isHere ? "" : text);
    return false;
  } finally {
    render();
  }
}
