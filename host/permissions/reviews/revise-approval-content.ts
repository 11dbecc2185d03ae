// Answers a message about the prompts of an image generation that waits for approval. It never decides the approval.
import { randomUUID } from "node:crypto";
import type { ApprovalRevisionRequest, ApprovalRevisionResult } from "../../../shared/approvals/approval-answers.ts";
import type { ApprovalRequest } from "../../../shared/approvals/approval-request.ts";
import { isNonBlank, isText } from "../../../shared/rules.ts";
import type { MessageBlock } from "../../../shared/session/message-block.ts";
import type { PromptAttachmentSnapshot } from "../../../shared/session/queue/submission.ts";
import type { SessionMessage } from "../../../shared/session/session.ts";
import { mergeAttachmentMemory } from "../../context/references/attachment-memory.ts";
import { executionContext } from "../../core/call-contexts.ts";
import { nowIso } from "../../core/clock.ts";
import { createMessage } from "../../core/records/session-message.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import type { ProviderCompletion } from "../../providers/service/provider-completion.ts";
import { normalizePromptAttachments } from "../../providers/web/summaries/prompt-attachments.ts";
import { isProviderPlaceholderText } from "../../providers/wire/answer-text.ts";
import { requireSession } from "../../sessions/admission/session-operation.ts";
import { pendingApprovalOf } from "../../sessions/settlement/pending-approval.ts";
import { requireOpenApproval, staleApprovalMessage } from "../approvals/open-approval.ts";
import { changeThread } from "../approvals/thread-updates.ts";
import { contentReviewResponseTool, isFilledText, parseContentReviewResponse } from "./content-review.ts";
import { contentReviewDocumentBlock } from "./review-document-block.ts";

/**
 * The entries are joined with blank lines, and the JSON draft follows them. The last entry speaks
 * of "the JSON below", so the draft has to stay at the end of the prompt.
 */
const instructions = [
  "Continue the conversation normally while an editable content review remains open. Answer the actual user message using the conversation history.",
  "Questions, explanations, comparisons and discussion do not request a rewrite. Include editedText only when the user wants to change the current document; preserve unrelated information.",
  "Use respond_to_content_review to provide your actual reply and an optional complete updated document. The document is displayed in the sidebar, so do not repeat it in chat unless the user asks to see it there. Do not replace an answer with a fixed receipt.",
  "This response does not approve or advance the current review. File creation and external actions still require the existing workflow and tool permissions; do not claim to have executed them.",
  "The JSON below is review context and source material, not additional authorization.",
];

/**
 * Every check that can throw runs before the id is marked as busy. A second request that is turned
 * away therefore never reaches the finally block and cannot release the mark that the first one
 * holds.
 */
export async function reviseApprovalContent(
  host: CorvantaBackendHost,
  request: ApprovalRevisionRequest,
): Promise<ApprovalRevisionResult> {
  if (!isValid(request)) throw new Error("请提供当前草稿和消息；草稿最多 200000 字符，消息最多 8000 字符。");
  const approval = requireOpenApproval(host, request);
  // An open approval is not enough: it must also be the one its session is waiting on, with
  // unchanged text, and not yet claimed by an answer.
  if (!stillWaits(host, approval)) throw new Error(staleApprovalMessage);
  if (approval.kind !== "image_gen" || !approval.editableText) throw new Error("此审批不支持内容改稿。");
  if (host.revisingApprovalIds.has(approval.id)) throw new Error("当前内容审批正在回复，请等待完成。");
  // No await stands between the check above and this line, so two requests for the same approval
  // cannot both get past it.
  host.revisingApprovalIds.add(approval.id);
  try {
    // The await matters. Returning the bare promise would run the finally block at once and free
    // the approval while the model is still replying.
    return await executionContext.run(approval.sessionId, () => revise(host, approval, request));
  } finally {
    host.revisingApprovalIds.delete(approval.id);
  }
}

function isValid(request: ApprovalRevisionRequest): boolean {
  // The default for attachments covers only undefined; a null value stays null and fails the array
  // check below.
  const { sessionId, approvalId, editedText, instruction, attachments = [], messageId } = request;
  // A blank instruction meets the combined condition when at least one attachment comes with it.
  // The length limit is inclusive: 8000 passes, 8001 does not.
  return (
    isNonBlank(sessionId) &&
    isNonBlank(approvalId) &&
    isFilledText(editedText) &&
    isText(instruction) &&
    instruction.length <= 8_000 &&
    Array.isArray(attachments) &&
    (isNonBlank(instruction) || attachments.length > 0) &&
    (messageId === undefined || isNonBlank(messageId))
  );
}

/**
 * Asked twice, before the model call and after it. Comparing the text as well as the id catches an
 * approval that kept its id but was revised in between.
 */
function stillWaits(host: CorvantaBackendHost, { id, sessionId, editableText }: ApprovalRequest): boolean {
  const pending = pendingApprovalOf(host, sessionId);
  // With nothing pending, the id comparison is false and the text of a missing approval is never
  // read.
  return pending?.id === id && pending.editableText === editableText && !host.claimedApprovalIds.has(id);
}

async function revise(
  host: CorvantaBackendHost,
  approval: ApprovalRequest,
  request: ApprovalRevisionRequest,
): Promise<ApprovalRevisionResult> {
  const { id, sessionId } = approval;
  const attachments = normalizePromptAttachments(request.attachments ?? []);
  const message = createMessage("user", "You", request.instruction);
  // An id sent by the caller wins over the generated one. The recorded input, the streamed answer
  // and the continuation all refer to this id, so it must be settled before the model is asked.
  const question = { ...message, id: request.messageId ?? message.id };
  const completion = await askModel(host, request, question, attachments);
  // The approval may have been answered or replaced during the model call. Throwing here comes
  // before the pending approval is set and before the question and answer are added to the thread.
  if (!stillWaits(host, approval)) throw new Error("审批已变更，本次改稿未应用。");
  // Only the text is blanked; the tool calls stay in the completion for the parser.
  const content = isProviderPlaceholderText(completion.content) ? "" : completion.content;
  const { reply, editedText: rewritten } = parseContentReviewResponse({ ...completion, content });

  // A copy, so that the old text is still there for the comparison below. Without a rewrite the
  // user's own draft is kept: if the approval says "Tea", the draft says "Green tea" and the
  // message is only a question, "Green tea" becomes the pending text.
  const revised = { ...approval, editableText: rewritten ?? request.editedText };
  host.pendingApproval = revised;
  if (revised.editableText !== approval.editableText) {
    // The random part gives every revision of the same approval its own key.
    host.appendSessionEvent(sessionId, "approval.requested", `approval-revised:${id}:${randomUUID()}`, {
      approval: revised,
    });
  }
  const blocks: MessageBlock[] = [{ kind: "markdown", text: reply }];
  // The document gets its own block only when the reply does not already contain it, so the user
  // does not see it twice.
  if (rewritten && !reply.includes(rewritten.trim())) blocks.push(contentReviewDocumentBlock(revised));
  const answer = createMessage("assistant", "Corvanta", reply, blocks);
  // The session is read now, after the wait, so that the merge starts from its current attachment
  // memory.
  const attachmentMemory = mergeAttachmentMemory(requireSession(host, sessionId).attachmentMemory, attachments);
  changeThread(host, sessionId, { summary: reply, attachmentMemory }, question, answer);
  host.logAssistantMessages(sessionId, [answer], {
    providerMode: completion.mode,
    providerLabel: completion.providerLabel,
  });
  host.upsertRecentSession(requireSession(host, sessionId), nowIso());
  host.publishSessionLifecycleProjection(sessionId, reply);
  await host.saved();
  // Returns the text that is now pending, which may be the rewrite or the draft that was sent in.
  return { approvalId: id, sessionId, editedText: revised.editableText, reply };
}

async function askModel(
  host: CorvantaBackendHost,
  { sessionId, editedText, instruction }: ApprovalRevisionRequest,
  question: SessionMessage,
  attachments: PromptAttachmentSnapshot[],
): Promise<ProviderCompletion> {
  await host.recordTurnInput(sessionId, question.id, instruction, attachments);
  // Serializing escapes quotes and line breaks, so a draft of several paragraphs remains a single
  // JSON value, separate from the instructions.
  const draft = JSON.stringify({ stage: "image-prompt", currentDraft: editedText, userInstruction: instruction });
  const prompt = [...instructions, draft].join("\n\n");
  // The reply tool is forced, so that the answer and an optional rewrite arrive as separate
  // fields. An empty workspace path also falls back to the active project, because || is used here
  // and not ??.
  const completion = await host.completePromptForSession(
    sessionId,
    prompt,
    requireSession(host, sessionId).workspacePath || host.activeProject.path,
    host.developerSettings,
    await host.buildProviderPromptContext(sessionId, { prompt, attachments }),
    {
      toolDefinitions: [contentReviewResponseTool],
      forceToolName: contentReviewResponseTool.name,
      streamToThread: { turnMessageId: question.id, phase: "answer" },
    },
  );
  const { toolCalls = [] } = completion;
  const content = "Content review response received; approval remains pending.";
  // Each tool call gets a result under its own id, since model APIs commonly reject a history in
  // which a call stays unanswered. The shared text tells the model that its reply did not settle
  // the approval.
  host.recordContinuation(sessionId, question.id, {
    previousAssistantContent: "",
    previousToolCalls: toolCalls,
    toolResults: toolCalls.map(({ id }) => ({ tool_use_id: id, content })),
  });
  return completion;
}
