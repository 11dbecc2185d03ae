/*
 * Turns a prompt's answer to an open review into the continuation that its submission carries, or
 * throws if the review has moved on.
 */
import type { ApprovalRequest } from "../../../../shared/approvals/approval-request.ts";
import { ReviewContinuation } from "../../../../shared/session/queue/submission.ts";
import type { EnqueuePromptRequest } from "../../../../shared/session/session-requests.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import { pendingApprovalOf } from "../../settlement/pending-approval.ts";

/** The review that the prompt answers, with the text as the user left it. An answer to an older version is refused. */
export function reviewAnswerOf(
  host: CorvantaBackendHost,
  { sessionId, contentReview: answer }: Pick<EnqueuePromptRequest, "sessionId" | "contentReview">,
): ReviewContinuation | undefined {
  if (!answer) return undefined;
  // The session's own content review is tried first, then its pending approval; either may be
  // absent.
  const reviews = [host.sessions.get(sessionId)?.contentReview, pendingApprovalOf(host, sessionId)];
  const review = reviews.find((open) => open?.id === answer.approvalId && revisionOf(open) === answer.revision);
  // Without a match the spread adds nothing, so the object has only sessionId and editableText and
  // fails the schema.
  const continuation = ReviewContinuation.safeParse({ ...review, sessionId, editableText: answer.text });
  if (!continuation.success) throw new Error("The reviewed content has changed. Check the latest version and retry.");
  return continuation.data;
}

/**
 * A review without a revision counts as 0, so an answer to it must give revision 0.
 */
const revisionOf = ({ ownershipRevision }: ApprovalRequest) => ownershipRevision ?? 0;
