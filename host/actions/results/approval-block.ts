/*
 * Builds the single approval block for a request and its decision, and marks it as a content
 * review while an editable document of a reviewable kind still awaits its decision.
 */
import type { ApprovalDecision, ApprovalRequest } from "../../../shared/approvals/approval-request.ts";
import type { MessageBlock } from "../../../shared/session/message-block.ts";

export function buildApprovalBlocks(approval: ApprovalRequest, decision: ApprovalDecision): MessageBlock[] {
  const { id: approvalId, title, detail, permissionLabel, editableText, editLabel } = approval;
  // Empty editable text rules out a review, yet the block still carries the field, because the
  // spread below tests for undefined and not for emptiness.
  const awaitsReview = decision === "pending" && Boolean(editableText) && isReviewableKind(approval);
  return [
    {
      kind: "approval",
      approvalId,
      title,
      detail,
      permissionLabel,
      decision,
      ...(awaitsReview && { contentReview: true }),
      ...(editableText !== undefined && { editableText }),
      ...(editLabel !== undefined && { editLabel }),
    },
  ];
}

function isReviewableKind({ kind, knowledgeBase }: ApprovalRequest): boolean {
  // A knowledge base write is reviewable only with its details present and neither a source
  // promotion nor a batch among them.
  if (kind !== "kb_write") return kind === "content_review" || kind === "ppt_stage" || kind === "image_gen";
  return knowledgeBase !== undefined && !knowledgeBase.sourcePromotion && !knowledgeBase.batch;
}
