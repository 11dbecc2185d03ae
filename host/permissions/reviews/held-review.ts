// A pending approval holds the queue back. So that a message about a staged review can be answered, the review moves
// into the session's record for that turn and becomes the pending approval again afterwards.
import { randomUUID } from "node:crypto";
import type { ApprovalRequest } from "../../../shared/approvals/approval-request.ts";
import type { ReviewContinuation } from "../../../shared/session/queue/submission.ts";
import type { SubmissionStatus } from "../../../shared/session/queue/submission-rules.ts";
import { getLatestUserTurnMessageId } from "../../core/records/session-message.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { newTurnId } from "../../sessions/admission/agent-turn.ts";
import { requireSession } from "../../sessions/admission/session-operation.ts";
import { pendingApprovalOf } from "../../sessions/settlement/pending-approval.ts";
import { vacatePendingSlot } from "../approvals/pending-approval.ts";
import { settleApprovalSubmission } from "../approvals/settle-resolution.ts";
import { changeThread } from "../approvals/thread-updates.ts";
import { isKnowledgeBaseContentReview } from "./content-review.ts";

/** The review that the session shows. */
export function openReviewOf(host: CorvantaBackendHost, sessionId: string): ApprovalRequest | null {
  return host.sessions.get(sessionId)?.contentReview ?? pendingApprovalOf(host, sessionId);
}

/** Opens the queue for a prompt about the review, which takes the text as the user has edited it. */
export async function holdReviewForTurn(
  host: CorvantaBackendHost,
  { id, sessionId, editableText }: ReviewContinuation,
): Promise<void> {
  const review = openReviewOf(host, sessionId);
  if (review?.id !== id || host.claimedApprovalIds.has(id)) return;
  const contentReview = { ...review, editableText, operationId: null, submissionId: null };
  changeThread(host, sessionId, { contentReview });
  if (pendingApprovalOf(host, sessionId)?.id !== id) return;
  const mutationId = `approval-held:${id}:${randomUUID()}`;
  host.appendSessionEvent(sessionId, "approval.cancelled", mutationId, { approval: { id, sessionId } });
  vacatePendingSlot(host, review);
  // Under an id of its own: the decision settles a later prompt, and would be ignored as a repeat.
  await settleApprovalSubmission(host, review, "completed", `${mutationId}:settled`);
  host.resumePausedSessionQueue(sessionId);
}

const isWaiting = (status: SubmissionStatus) => status === "queued" || status === "steering";

export function restoreContentReviewApproval(host: CorvantaBackendHost, staged: ApprovalRequest): void {
  const { id, sessionId, kind, turnMessageId } = staged;
  const held = host.sessions.get(sessionId)?.contentReview;
  const wasStaged = kind === "ppt_stage" || kind === "image_gen" || isKnowledgeBaseContentReview(staged);
  if (!wasStaged || held?.id !== id || pendingApprovalOf(host, sessionId)) return;

  const { editableText, ownershipRevision } = held;
  const review = { ...staged, editableText, ownershipRevision };
  // The next message about it would wait behind the approval, and keep the user from deciding that.
  const isDiscussed = host
    .getSessionInbox(sessionId)
    .snapshot()
    .items.some(({ status, reviewContinuation }) => isWaiting(status) && reviewContinuation?.id === id);
  changeThread(host, sessionId, { contentReview: isDiscussed ? review : null });
  if (isDiscussed) return;
  const approval = host.createPendingApproval(review);
  if (host.taskChains.getChain(sessionId)?.rootTurnMessageId === turnMessageId) {
    host.taskChains.setAwaitingApproval(sessionId, true);
    host.emitChainEvent(sessionId);
  }
  host.appendSessionEvent(sessionId, "approval.requested", `approval-revised:${id}:${ownershipRevision}`, { approval });
}

/** What follows a review that was discussed comes below the discussion, as the answer to the user's choice. */
export function turnBelowDiscussion(
  host: CorvantaBackendHost,
  { sessionId, turnMessageId }: ApprovalRequest,
  choice: string,
): string | null {
  const newest = getLatestUserTurnMessageId(requireSession(host, sessionId));
  if (!turnMessageId || newest === turnMessageId) return newest;
  const turn = { sessionId, turnMessageId: newTurnId() };
  host.showPrompt(turn, { prompt: choice });
  return turn.turnMessageId;
}
