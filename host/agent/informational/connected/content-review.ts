/*
 * Stores a document proposed by the model as the session's one pending content review and enters
 * it in the approval history. The input is validated and the session looked up; then the review
 * the model saw in its prompt is compared with the one held now. Only a match leads to a new
 * revision, which is stored, entered as pending and saved before the result reports
 * pending_confirmation.
 */
import { randomUUID } from "node:crypto";
import { toolErrorResult } from "../../../../shared/agent/tool-input.ts";
import type { ToolCallResult } from "../../../../shared/agent/tool-records.ts";
import type { ApprovalRequest } from "../../../../shared/approvals/approval-request.ts";
import { nowIso } from "../../../core/clock.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import { enterInHistory } from "../../../permissions/approvals/approval-history.ts";
import { validateContentReviewInput } from "../../../permissions/reviews/content-review.ts";
import { buildPptCorvantaStageApprovalRequest } from "../../../permissions/reviews/ppt-stage-approvals.ts";
import { runtimeTurnMessageIdForSession } from "../../../sessions/state/execution-scope.ts";
import type { InformationalCall, ToolPromptContext } from "../informational-call.ts";

const staleReview =
  "Review changed while this response was being generated. No content was published. Read the refreshed current document in the next request before publishing changes with only title and content.";

/** Makes the call's document the session's review; the user confirms it elsewhere. */
export async function publishContentReview(
  host: CorvantaBackendHost,
  { toolCall, ownerId, promptContext }: InformationalCall,
): Promise<ToolCallResult> {
  const refusal = validateContentReviewInput(toolCall.input);
  if (refusal) return toolErrorResult(toolCall, refusal);
  const session = host.sessions.get(ownerId ?? "");
  if (!session) return toolErrorResult(toolCall, "Review session is no longer available.");
  const current = session.contentReview;
  // From this check to the storing of the new review nothing is awaited, so no other call can
  // change the review in between. An await placed there would let a stale answer overwrite a newer
  // revision.
  if (!hasSeenReview(host, promptContext, current)) return toolErrorResult(toolCall, staleReview);

  const sessionId = session.id;
  const turnMessageId = runtimeTurnMessageIdForSession(host, sessionId);
  const title = String(toolCall.input.title);
  const editableText = String(toolCall.input.content);
  // Only a session without a review can start the outline stage. When a condition fails, the value
  // is false or empty and spreading it below adds nothing.
  const outlineStage =
    !current &&
    host.isPptCorvantaOutlineGeneration(sessionId, turnMessageId) &&
    buildPptCorvantaStageApprovalRequest({ sessionId, turnMessageId, stage: "outline", editableText });
  // The order of the spread matters: defaults come first, then the held review or outline stage,
  // then the fields that must win. An update keeps id and createdAt and moves the revision from,
  // say, 3 to 4; a first review gets a new id and revision 1.
  const review: ApprovalRequest = {
    kind: "content_review",
    detail: "",
    permissionLabel: "内容确认",
    ...(current ?? outlineStage),
    id: current?.id ?? `review-${randomUUID()}`,
    sessionId,
    title,
    editableText,
    ownershipRevision: (current?.ownershipRevision ?? 0) + 1,
    createdAt: current?.createdAt ?? nowIso(),
    turnMessageId,
  };
  host.sessions.set(sessionId, { ...session, contentReview: review });
  enterInHistory(host, { ...review, detail: "" }, "pending");
  await host.saved();
  return {
    tool_use_id: toolCall.id,
    content: JSON.stringify({ status: "pending_confirmation", title }),
    is_error: false,
  };
}

/** False when the user, or another call, has changed the review since the model's prompt was built. */
function hasSeenReview(
  { contentReviewByPromptContext: seenReviews }: CorvantaBackendHost,
  promptContext: ToolPromptContext,
  current: ApprovalRequest | null | undefined,
): boolean {
  // A prompt built while there was no review passes if there is still none, since each compared
  // key is undefined on both sides. A prompt context without an entry fails, which is why has() is
  // asked besides get().
  const seen = seenReviews.get(promptContext);
  return (
    seenReviews.has(promptContext) &&
    (["id", "ownershipRevision", "editableText"] as const).every((key) => seen?.[key] === current?.[key])
  );
}
