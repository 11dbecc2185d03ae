// A bare "yes" or "no" in the composer answers the approval that waits.
import type { Session } from "../../../shared/session/session.ts";
import type { SessionResponse } from "../../../shared/session/session-response.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import type { PromptSubmission } from "../../sessions/admission/agent-turn.ts";
import { pendingApprovalOf } from "../../sessions/settlement/pending-approval.ts";
import { isContentReview } from "../reviews/content-review.ts";
import { approvalGone } from "./thread-updates.ts";

/**
 * Anchored at both ends, so the word has to stand alone: " Yes " agrees once trimmed, while "yes,
 * but shorter" matches neither list and isn't taken as an answer.
 */
const agreement = /^(?:y|yes|ok|okay|sure|continue|go ahead|approve|好|好的|可以|是|是的|确认|继续|同意|批准)$/i;
const refusal = /^(?:n|no|cancel|stop|不用|取消|不要|暂不)$/i;

const isAffirmativeContinuation = (reply: string): boolean => agreement.test(reply.trim());

const isPlainContinuationSubmission = ({ attachments = [], skillId, expertContext }: PromptSubmission): boolean =>
  attachments.length === 0 && !skillId && !expertContext;

export function isPendingApprovalReply(
  host: CorvantaBackendHost,
  { id, pendingIntent }: Session,
  submission: PromptSubmission,
): boolean {
  const approval = pendingApprovalOf(host, id);
  // Only its own button confirms a reviewed document.
  if (!approval || isContentReview(approval) || !pendingIntent) return false;
  // The intent has to come from the same turn as the approval, or the word would answer something
  // else. An attachment, a skill or an expert context makes even a bare "ok" a prompt of its own.
  return (
    pendingIntent.turnMessageId === approval.turnMessageId &&
    isPlainContinuationSubmission(submission) &&
    (isAffirmativeContinuation(submission.prompt) || refusal.test(submission.prompt.trim()))
  );
}

export async function handlePendingIntentContinuation(
  host: CorvantaBackendHost,
  sessionId: string,
  reply: string,
): Promise<SessionResponse> {
  const approval = pendingApprovalOf(host, sessionId);
  if (!approval) return approvalGone(host, sessionId);
  // Anything that isn't an agreement rejects, even "maybe". So a reply should come here only after
  // isPendingApprovalReply has accepted it.
  const decision = isAffirmativeContinuation(reply) ? "approve" : "reject";
  return host.resolveApproval({ sessionId, approvalId: approval.id, decision });
}
