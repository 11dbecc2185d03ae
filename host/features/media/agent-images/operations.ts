// The model asks for pictures, the user reads and edits the prompts, and only then is anything generated.
import type { ToolCallUse } from "../../../../shared/agent/tool-records.ts";
import type { ApprovalRequest } from "../../../../shared/approvals/approval-request.ts";
import { isNonBlank } from "../../../../shared/rules.ts";
import type { PromptAttachmentSnapshot } from "../../../../shared/session/queue/submission.ts";
import type { Session } from "../../../../shared/session/session.ts";
import type { SessionResponse } from "../../../../shared/session/session-response.ts";
import {
  buildImageGenBatchEditableText,
  parseImageGenBatchEditedText,
} from "../../../actions/native/image-batch-text.ts";
import type { TurnFrame } from "../../../agent/turn/turn-record.ts";
import { nowIso, timedId } from "../../../core/clock.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import { recordDecision } from "../../../permissions/approvals/approval-history.ts";
import { saveAndRespond } from "../../../permissions/approvals/thread-updates.ts";
import { linkContentReviewDocument } from "../../../permissions/reviews/review-document-block.ts";
import type { ProviderCompletion } from "../../../providers/service/provider-completion.ts";
import { changeSession } from "../../../sessions/state/live-session.ts";
import { runImageBatch, runSingleImage } from "./run-images.ts";

const GENERATED_SIZE = "1536x864";
const EDITED_SIZE = "1024x1024";

type Question = Pick<
  ApprovalRequest,
  "title" | "detail" | "permissionLabel" | "editableText" | "editLabel" | "imageGen"
>;

/** Null when the reply asks for no picture. */
export async function stageImageGenApprovalFromCompletion(
  host: CorvantaBackendHost,
  { id: sessionId }: Session,
  reply: ProviderCompletion,
  images: readonly PromptAttachmentSnapshot[],
  intent: TurnFrame["imageAttachmentIntent"],
  turnMessageId: string,
): Promise<SessionResponse | null> {
  const calls = (reply.toolCalls ?? []).filter(({ name }) => name === "image_gen");
  const first = calls.find((call) => inputOf(call, "prompt")) ?? calls[0];
  if (!first) return null;
  const source = intent === "edit" ? images[0]?.path : undefined;
  const batch = source ? null : batchQuestion(calls);
  const question = batch ?? singleQuestion(first, source);

  withdrawDiscussedPrompts(host, sessionId);
  const id = timedId("approval");
  const approval: ApprovalRequest = {
    id,
    kind: "image_gen",
    ...question,
    sessionId,
    turnMessageId,
    createdAt: nowIso(),
  };
  changeSession(host, sessionId, ({ messages }) => ({ messages: linkContentReviewDocument(messages, approval) }));
  const summary = batch ? "等待确认批量生图提示词。" : "等待确认生图提示词。";
  return host.requestApproval(approval, { title: approval.title, summary });
}

export async function continueImageGenApproval(
  host: CorvantaBackendHost,
  session: Session,
  { imageGen, editableText = "", turnMessageId = null }: ApprovalRequest,
): Promise<SessionResponse> {
  const { size, filename, sourceImagePath, batchId, batchItems = [] } = imageGen!;
  if (batchId && batchItems.length > 1) {
    await runImageBatch(host, session, parseImageGenBatchEditedText(editableText, batchItems), batchId, turnMessageId);
  } else {
    await runSingleImage(host, session, { prompt: editableText, size, filename, sourceImagePath }, turnMessageId);
  }
  return saveAndRespond(host, session.id);
}

/** New prompts replace those that the user has been discussing, which would otherwise come back to be paid for too. */
function withdrawDiscussedPrompts(host: CorvantaBackendHost, sessionId: string): void {
  const held = host.sessions.get(sessionId)?.contentReview;
  if (held?.kind !== "image_gen") return;
  changeSession(host, sessionId, () => ({ contentReview: null }));
  recordDecision(host, held, "rejected");
}

/** Null unless several calls have a prompt. */
function batchQuestion(calls: readonly ToolCallUse[]): Question | null {
  const batchId = timedId("image-batch");
  const batchItems = calls
    .map((call, index) => ({
      id: call.id || `${batchId}-${index + 1}`,
      prompt: inputOf(call, "prompt"),
      filename: inputOf(call, "filename"),
      size: inputOf(call, "size") || GENERATED_SIZE,
    }))
    .filter(({ prompt }) => prompt);
  const count = batchItems.length;
  if (count < 2) return null;
  return {
    title: `确认 ${count} 张生图提示词`,
    detail: `将按顺序生成 ${count} 张图片。可在此微调整批提示词后点击“生成”。`,
    permissionLabel: "批量生图（消耗 API）",
    editableText: buildImageGenBatchEditableText(batchItems),
    editLabel: "批量提示词（用 --- 分隔）",
    imageGen: { size: batchItems[0]!.size, filename: "", mode: "generate", batchId, batchItems },
  };
}

function singleQuestion(call: ToolCallUse, sourceImagePath: string | undefined): Question {
  const prompt = { editableText: inputOf(call, "prompt"), editLabel: "提示词" };
  const size = inputOf(call, "size");
  const filename = inputOf(call, "filename");
  if (sourceImagePath) {
    return {
      title: "确认改图提示词",
      detail: "将基于参考图和下面的提示词生成改图结果。可在此微调后点击“生成”。",
      permissionLabel: "改图（消耗 API）",
      ...prompt,
      imageGen: { size: size || EDITED_SIZE, filename, mode: "edit", sourceImagePath },
    };
  }
  return {
    title: "确认生图提示词",
    detail: "将用下面的提示词生成图片。可在此微调后点击“生成”。",
    permissionLabel: "生图（消耗 API）",
    ...prompt,
    imageGen: { size: size || GENERATED_SIZE, filename, mode: "generate" },
  };
}

/** Empty for an argument that is missing, blank or no text. */
function inputOf({ input }: ToolCallUse, name: "prompt" | "size" | "filename"): string {
  const value = input[name];
  return isNonBlank(value) ? value : "";
}
