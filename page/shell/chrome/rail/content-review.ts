// The document of the viewed thread that the user is asked to read, edit and confirm.

import type { ArticlePlacement } from "../../../../shared/approvals/approval-payloads.ts";
import type { ApprovalRequest } from "../../../../shared/approvals/approval-request.ts";
import { state } from "../../state.ts";
import { sessionRuntimeProjectionStore } from "../../stores.ts";
import { neighbours } from "../neighbours.ts";
import { t } from "../texts.ts";

/** The text as the user edited it and where it goes, for the resolution of the approval that they belong to. */
export let approvalEditDraft: { approvalId: string; value: string; placement?: ArticlePlacement } | null = null;

/** Whether an approval is answered by editing its text in the right rail. */
export function isContentReviewApproval(approval: ApprovalRequest | null | undefined): boolean {
  if (approval?.editableText === undefined) return false;
  const { kind, knowledgeBase, pptCorvanta } = approval;
  if (kind === "ppt_stage") return pptCorvanta?.stage !== "delivery";
  if (kind === "kb_write")
    return Boolean(knowledgeBase && !knowledgeBase.sourcePromotion && !knowledgeBase.batch?.length);
  return kind === "content_review" || kind === "image_gen";
}

/** Also answers the question how a presentation is delivered, which is asked in the conversation. */
export function currentContentReview(): ApprovalRequest | null {
  const { session, pendingApproval } = state;
  const isOpen = (approval: ApprovalRequest | null | undefined) =>
    approval?.sessionId === session?.id &&
    (isContentReviewApproval(approval) || (approval?.kind === "ppt_stage" && approval.editableText !== undefined));
  return [pendingApproval, session?.contentReview].find(isOpen) ?? null;
}

/** Whether the thread is still at work on the review, so that an answer would come too early. */
export function contentReviewExecutionActive(review: ApprovalRequest | null): boolean {
  if (!review || review.sessionId !== state.session?.id) return false;
  if (state.submitting && state.pendingUserMessage) return true;
  if (state.approvalResolution?.approvalId === review.id) return true;
  const execution = sessionRuntimeProjectionStore.get(review.sessionId)?.execution;
  const isWorking = ["planning", "executing", "verifying", "compacting"].includes(execution?.state ?? "");
  if (execution?.activeSlot && isWorking) return true;
  return (state.submissionQueue?.items ?? []).some(
    ({ status, reviewContinuation }) =>
      ["queued", "steering", "claimed", "running"].includes(status) && reviewContinuation?.id === review.id,
  );
}

/** Rejects with a line for the user when the review has changed or is being worked on. */
export async function handleConfirmContentReview(
  approval: ApprovalRequest,
  text: string,
  placement?: ArticlePlacement,
): Promise<void> {
  await neighbours.handleResolveApproval(takeReview(approval, text, "confirm", placement), "approve");
}

export async function handleExitContentReview(approval: ApprovalRequest, text: string): Promise<void> {
  if (!["ppt_stage", "kb_write", "image_gen"].includes(approval.kind)) throw new Error(t("review.outdated.exit"));
  await neighbours.handleResolveApproval(takeReview(approval, text, "exit"), "reject");
}

function takeReview(
  approval: ApprovalRequest,
  value: string,
  intent: "confirm" | "exit",
  placement?: ArticlePlacement,
): ApprovalRequest {
  const review = currentContentReview();
  if (!review || contentReviewIdentity(review) !== contentReviewIdentity(approval)) {
    throw new Error(t(`review.outdated.${intent}`));
  }
  if (contentReviewExecutionActive(review)) throw new Error(t(`review.busy.${intent}`));
  state.pendingApproval = review;
  if (state.session) state.session = { ...state.session, contentReview: review };
  approvalEditDraft = { approvalId: review.id, value, placement };
  return review;
}

/** Changes whenever the host hands the review out anew. */
export const contentReviewIdentity = ({ sessionId, id, ownershipRevision }: ApprovalRequest): string =>
  JSON.stringify([sessionId, id, ownershipRevision ?? null]);
