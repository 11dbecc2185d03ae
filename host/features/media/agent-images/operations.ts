// The model asks for pictures, the user reads and edits the prompts, and only then is anything generated.

import { basename } from "node:path";
import type {
  ProviderContinuation,
  ToolCallResult,
  ToolCallUse,
  TurnFrame,
} from "../../../../shared/agent/tool-records.ts";
import type { ApprovalRequest } from "../../../../shared/approvals/approval-request.ts";
import { isNonBlank } from "../../../../shared/rules.ts";
import type { PromptAttachmentSnapshot } from "../../../../shared/session/queue/submission.ts";
import type { Session } from "../../../../shared/session/session.ts";
import type { SessionResponse } from "../../../../shared/session/session-response.ts";
import { type TextReader, textReader } from "../../../../shared/text/texts.ts";
import {
  buildImageGenBatchEditableText,
  parseImageGenBatchEditedText,
} from "../../../actions/native/image-batch-text.ts";
import { GO_ON_AFTER_IMAGES } from "../../../context/recording/host-nudge.ts";
import { nowIso, timedId } from "../../../core/clock.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import { recordDecision } from "../../../permissions/approvals/approval-history.ts";
import { saveAndRespond } from "../../../permissions/approvals/thread-updates.ts";
import { approvedToolCalls } from "../../../permissions/gate/commands/command-kinds.ts";
import { turnBelowDiscussion } from "../../../permissions/reviews/held-review.ts";
import { linkContentReviewDocument } from "../../../permissions/reviews/review-document-block.ts";
import type { ProviderCompletion } from "../../../providers/service/provider-completion.ts";
import { imageModel } from "../../../providers/web-routes/image-requests.ts";
import { changeSession, currentResponse } from "../../../sessions/state/live-session.ts";
import { newestPicture } from "../../../sessions/state/newest-picture.ts";
import { ownImageModel } from "../../../velmora/routing/own-image-model.ts";
import { cardTexts } from "./card-texts.ts";
import { runImageBatch, runSingleImage } from "./run-images.ts";

/**
 * Stands in where a call names no size and nothing is edited. Each item of a batch gets it
 * separately.
 */
const GENERATED_SIZE = "1536x864";
const EDITED_SIZE = "1024x1024";

type CardText = TextReader<keyof typeof cardTexts>;
/**
 * The part of the approval that differs between one picture and a batch. The staging function adds
 * the ids, the kind, the turn and the time.
 */
type Question = Pick<
  ApprovalRequest,
  "title" | "detail" | "permissionLabel" | "editableText" | "editLabel" | "imageGen"
>;

/** Null when the reply asks for no picture. */
export async function stageImageGenApprovalFromCompletion(
  host: CorvantaBackendHost,
  session: Session,
  reply: ProviderCompletion,
  images: readonly PromptAttachmentSnapshot[],
  intent: TurnFrame["imageAttachmentIntent"],
  turnMessageId: string,
  providerContinuation?: ProviderContinuation,
): Promise<SessionResponse | null> {
  const calls = (reply.toolCalls ?? []).filter(({ name }) => name === "image_gen");
  // Prefers a call that has a prompt. If all are blank the first one still gets a card, with an
  // empty text that the user can fill in.
  const first = calls.find((call) => inputOf(call, "prompt")) ?? calls[0];
  if (!first) return null;
  // What the prompt seems to want, or the card that it is about, counts only where the model doesn't say it.
  const seemsEdit = images.length > 0 ? intent === "edit" : session.contentReview?.imageGen?.mode === "edit";
  // The default applies only where the model left the argument out. An explicit false stays false
  // even when the prompt seems to want an edit.
  const { edit = seemsEdit } = first.input;
  // An attached picture goes before the newest one of the session. If there is neither, source
  // stays empty and the card asks for a new picture instead of an edit.
  const source = edit === true ? (images[0]?.path ?? newestPicture(session)) : undefined;
  const t = textReader(cardTexts, () => host.preferences.language);
  const model = ownImageModel(host) ?? imageModel;
  // Batch items have no field for a source picture, so an edit is always asked for singly.
  const batch = source ? null : batchQuestion(t, model, calls);
  const question = batch ?? singleQuestion(t, model, first, source);

  const { id: sessionId } = session;
  // Has to come before the new approval is requested, so that the old prompts and the new ones
  // don't stand open together.
  withdrawDiscussedPrompts(host, sessionId);
  const id = timedId("approval");
  const approval: ApprovalRequest = {
    id,
    kind: "image_gen",
    ...question,
    sessionId,
    turnMessageId,
    ...(providerContinuation && { providerContinuation }),
    createdAt: nowIso(),
  };
  changeSession(host, sessionId, ({ messages }) => ({ messages: linkContentReviewDocument(messages, approval) }));
  const summary = t(batch ? "batch.waiting" : "waiting");
  return host.requestApproval(approval, { title: approval.title, summary });
}

/** Makes the pictures. The model then goes on with what the user has asked for besides. */
export async function continueImageGenApproval(
  host: CorvantaBackendHost,
  session: Session,
  answered: ApprovalRequest,
): Promise<SessionResponse> {
  // The turn id is replaced before anything else reads it, so the gallery and the resumed turn
  // both use the same one.
  const approval = { ...answered, turnMessageId: turnBelowDiscussion(host, answered, answered.title) };
  const { imageGen, editableText = "", turnMessageId = null, providerContinuation } = approval;
  // Needs an approval that was staged above, since only imageGen holds the size, the file name and
  // the source. For a single picture batchItems falls back to an empty list.
  const { size, filename, sourceImagePath, batchId, batchItems = [] } = imageGen!;
  const results = approvedToolCalls(approval).map(
    (call): ToolCallResult => ({ tool_use_id: call.id, content: GO_ON_AFTER_IMAGES }),
  );
  // If the host dies meanwhile, the resumed turn must not order them again. The next start tells the outcome.
  host.checkpointToolResults(approval, results);
  // Both branches take the prompts from the text as the user left it on the card, not from the
  // model's call.
  const made =
    batchId && batchItems.length > 1
      ? await runImageBatch(
          host,
          session,
          parseImageGenBatchEditedText(editableText, batchItems),
          batchId,
          turnMessageId,
        )
      : await runSingleImage(host, session, { prompt: editableText, size, filename, sourceImagePath }, turnMessageId);

  // The gallery tells of a full disk, and a failed save is tried again by itself.
  const response = await saveAndRespond(host, session.id).catch(() => currentResponse(host, session.id));
  const { previousToolCalls = [], approvedToolCallIds = [] } = providerContinuation ?? {};
  // The turn goes on if a picture was made or if the model made other calls besides the approved
  // ones. With nothing made, two calls of which one is approved go on (2 > 1), but one call that
  // is approved ends here (1 > 1 is false).
  const hasMore = made > 0 || previousToolCalls.length > approvedToolCallIds.length;
  if (!providerContinuation || !hasMore) return response;
  const ended = await host.continueRunCommandApproval(response.session, approval, undefined, results);
  // Read from the response that was taken before the turn went on, so it tells how the pictures
  // ended and not the rest.
  const { state, nextStep, blockingReason } = response.runtimeSummary;
  // A picture that is missing isn't made up for by the rest.
  if (state !== "failed" || ended.runtimeSummary.state !== "completed") return ended;
  // Reached only when the pictures failed and the rest completed; any other end of the rest is
  // returned as it is. The response has to be composed anew, because the one in "ended" still says
  // completed.
  host.setRuntimeSummary("failed", { nextStep, blockingReason });
  return currentResponse(host, session.id);
}

/** New prompts replace those that the user has been discussing, which would otherwise come back to be paid for too. */
function withdrawDiscussedPrompts(host: CorvantaBackendHost, sessionId: string): void {
  const held = host.sessions.get(sessionId)?.contentReview;
  // A review of another kind stays where it is.
  if (held?.kind !== "image_gen") return;
  changeSession(host, sessionId, () => ({ contentReview: null }));
  recordDecision(host, held, "rejected");
}

/** Null unless several calls have a prompt. */
function batchQuestion(t: CardText, model: string, calls: readonly ToolCallUse[]): Question | null {
  // Made before the prompts are counted, because calls without an id derive theirs from it.
  const batchId = timedId("image-batch");
  // Numbering comes before the blank prompts are dropped, so a number is the place among all
  // calls. If three calls lack an id and the second is blank, the items end in -1 and -3.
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
  // The outer size is just that of the first item; each item keeps its own in batchItems, and the
  // card lists the different ones.
  return {
    title: t("batch.title", { count }),
    detail: t("batch.detail", { count, model, size: sizesOf(batchItems) }),
    permissionLabel: t("batch.cost"),
    editableText: buildImageGenBatchEditableText(batchItems),
    editLabel: t("prompts"),
    imageGen: { size: batchItems[0]!.size, filename: "", mode: "generate", batchId, batchItems },
  };
}

/**
 * The source alone decides the mode, and with it the texts and the default size. An edit for which
 * no picture was found is therefore worded as a generation.
 */
function singleQuestion(t: CardText, model: string, call: ToolCallUse, sourceImagePath: string | undefined): Question {
  const mode = sourceImagePath ? "edit" : "generate";
  const size = inputOf(call, "size") || (sourceImagePath ? EDITED_SIZE : GENERATED_SIZE);
  // The picture's name appears only in the edit text. The empty fallback is there because basename
  // throws on undefined.
  return {
    title: t(`${mode}.title`),
    detail: t(`${mode}.detail`, { model, size, picture: basename(sourceImagePath ?? "") }),
    permissionLabel: t(`${mode}.cost`),
    editableText: inputOf(call, "prompt"),
    editLabel: t("prompt"),
    imageGen: { size, filename: inputOf(call, "filename"), mode, ...(sourceImagePath && { sourceImagePath }) },
  };
}

/**
 * Names each size once, in order of first use: 1536x864, 1024x1024 and 1536x864 give "1536x864 /
 * 1024x1024".
 */
const sizesOf = (images: readonly { size: string }[]) => [...new Set(images.map(({ size }) => size))].join(" / ");

/** Empty for an argument that is missing, blank or no text. */
function inputOf({ input }: ToolCallUse, name: "prompt" | "size" | "filename"): string {
  // The model fills in the arguments, so the value can be of any type. A text is passed on as it
  // came, with any spaces around it.
  const value = input[name];
  return isNonBlank(value) ? value : "";
}
