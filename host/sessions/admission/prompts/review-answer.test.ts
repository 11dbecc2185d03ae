/*
 * Checks that a prompt may answer a content review only under the id and revision at which the
 * session holds it.
 */
import { expect, test } from "vitest";
import type { ApprovalRequest } from "../../../../shared/approvals/approval-request.ts";
import { openHost } from "../working-host.fixture.ts";

const review = { id: "review", kind: "content_review", editableText: "old", turnMessageId: "turn", title: "Plan" };

test.each([
  ["review", 2, true],
  ["review", 1, false],
  ["another", 2, false],
])("an answer to %s at revision %i is taken: %s", async (approvalId, revision, isTaken) => {
  const { host } = openHost();
  const session = host.createSessionDraft();
  // The open review stands at revision 2, so an answer to revision 1 is as stale as one to another
  // id.
  session.contentReview = { ...review, sessionId: session.id, ownershipRevision: 2 } as ApprovalRequest;
  const answer = host.enqueuePrompt({
    sessionId: session.id,
    mutationId: "answer",
    prompt: "Shorter, please",
    attachments: [],
    contentReview: { approvalId, revision, text: "edited" },
  });
  if (!isTaken) {
    await expect(answer).rejects.toThrow("has changed");
    // The refusal comes before the prompt enters the queue, so nothing is left there to run.
    expect(host.getSessionInbox(session.id).snapshot().items).toEqual([]);
    return;
  }
  expect((await answer).submission?.reviewContinuation).toEqual({
    id: "review",
    kind: "content_review",
    sessionId: session.id,
    turnMessageId: "turn",
    editableText: "edited",
  });
});
