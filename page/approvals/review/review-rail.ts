// The page's one review card, in the right rail.
import type { ApprovalRequest } from "../../../shared/approvals/approval-request.ts";
import type { ContentReviewAnswer } from "../../../shared/session/session-requests.ts";
import {
  currentContentReview,
  handleConfirmContentReview,
  handleExitContentReview,
} from "../../shell/chrome/rail/content-review.ts";
import { el } from "../../shell/elements.ts";
import { state } from "../../shell/state.ts";
import { type ContentReviewCard, createApprovalContentReview } from "./content-review-card.ts";

let card: ContentReviewCard | undefined;

function reviewCard(): ContentReviewCard {
  card ??= createApprovalContentReview(el.contentReview, {
    confirm: handleConfirmContentReview,
    exit: handleExitContentReview,
    revise: (request) => corvantaApi.reviseApprovalContent(request),
  });
  return card;
}

export function renderContentReview(review: ApprovalRequest | null, executing: boolean): void {
  el.contentReview.hidden = !review;
  if (review) reviewCard().render(review, executing);
  else card?.hide();
}

/** While a review is open, a prompt is about it and carries its text as the user has it now. */
export function contentReviewAnswer(): ContentReviewAnswer | undefined {
  const review = currentContentReview();
  // A confirmed review is still shown while its work runs, but the host takes no more answers to it.
  if (review && state.approvalResolution?.approvalId === review.id) return undefined;
  const text = review && reviewCard().text(review);
  if (!review || !text?.trim()) return undefined;
  return { approvalId: review.id, revision: review.ownershipRevision ?? 0, text };
}

/** The host has the user's edits now, so its next version may replace them. */
export function acknowledgeContentReviewAnswer({ approvalId, text }: ContentReviewAnswer): void {
  const review = currentContentReview();
  if (review?.id === approvalId) reviewCard().acknowledge(review, text);
}
