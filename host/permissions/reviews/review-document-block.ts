/*
 * Shows an open review as a block within the thread's messages. The review becomes an approval
 * block, which is put on the newest assistant message and taken off the others. Messages are
 * copied when they change, so the input stays as it was.
 */
import type { ApprovalRequest } from "../../../shared/approvals/approval-request.ts";
import type { MessageBlock } from "../../../shared/session/message-block.ts";
import type { SessionMessage } from "../../../shared/session/session.ts";

export function contentReviewDocumentBlock(review: ApprovalRequest): MessageBlock {
  const { id, title, detail, permissionLabel, editableText, editLabel } = review;
  return {
    kind: "approval",
    approvalId: id,
    title,
    detail,
    permissionLabel,
    decision: "pending",
    contentReview: true,
    editableText,
    ...(editLabel && { editLabel }),
  };
}

/** The messages with the review's document on the newest reply, and on no other. */
export function linkContentReviewDocument(messages: SessionMessage[], review: ApprovalRequest): SessionMessage[] {
  const newest = messages.findLast(({ role }) => role === "assistant");
  const isOwn = (block: MessageBlock) => block.kind === "approval" && block.approvalId === review.id;
  // An empty document, a thread without a reply or a block already in place returns the same
  // array, so callers can tell by identity that nothing changed.
  if (!review.editableText?.trim() || !newest || newest.blocks?.some(isOwn)) return messages;

  const isDocument = (block: MessageBlock) => isOwn(block) && "contentReview" in block && block.contentReview === true;
  return messages.map((message) => {
    const { blocks = [], content } = message;
    // A reply without blocks first gets its `content` as a markdown block, or its text would be
    // missing beside the document.
    if (message === newest)
      return { ...message, blocks: [...orText(blocks, content), contentReviewDocumentBlock(review)] };
    if (!blocks.some(isDocument)) return message;
    const others = blocks.filter((block) => !isDocument(block));
    // A message that held nothing but the document keeps one empty markdown block instead of an
    // empty list.
    return { ...message, blocks: orText(others, "") };
  });
}

const orText = (blocks: MessageBlock[], text: string): MessageBlock[] =>
  blocks.length > 0 ? blocks : [{ kind: "markdown", text }];
