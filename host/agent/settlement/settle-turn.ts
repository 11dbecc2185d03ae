/*
 * Brings a finished loop to its end: the reply is checked, written into the session, and then
 * reported as failed, staged for approval or completed. The checks come before the recording,
 * because they can replace the reply or add a shortfall that the message must show. Failed answers
 * never reach the staging steps. endTurn closes the failed and the completed path, while a staged
 * response is returned directly.
 */
import { isNonBlank } from "../../../shared/rules.ts";
import type { SessionResponse } from "../../../shared/session/session-response.ts";
import { failureSentence } from "../../../shared/session/turn-failure.ts";
import { deriveExecutionOutline } from "../../actions/outline/outline.ts";
import { textStart } from "../../core/cut-text.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { withRest } from "../../permissions/reviews/cut-outline.ts";
import { deckOutlineSoFar } from "../../permissions/reviews/ppt-workflow.ts";
import type { ProviderCompletion } from "../../providers/service/provider-completion.ts";
import { availableSession } from "../../sessions/state/live-session.ts";
import type { LoopingTurn } from "../loop/loop-state.ts";
import { missingResult } from "../loop/missing-result.ts";
import { summarizeWebFindings } from "../loop/web-findings.ts";
import { failedCompletion, isModelReply } from "../model-call/model-call.ts";
import { mustGenerateImage } from "../turn/first-reply.ts";
import type { Turn } from "../turn/turn-record.ts";
import { stageDetectedWrite } from "./detected-write.ts";
import { settleMissingImage } from "./failures.ts";
import { type Answer, endTurn, recordAnswer } from "./record-answer.ts";

/** Ends the turn with its answer, or with the approval that the answer itself calls for. */
export async function settleTurn(
  host: CorvantaBackendHost,
  turn: LoopingTurn,
  given: Answer,
): Promise<SessionResponse> {
  const { sessionId } = turn;
  // Logged before the check below, so a turn that ends for want of a picture leaves its counts
  // too.
  logImageCalls(host, turn, given.reply);
  // Returns before recordAnswer, so the text that the model gave in place of a picture isn't added
  // as an answer.
  if (lacksImageCall(host, turn, given.reply)) return settleMissingImage(host, turn, given.reply);

  const honest = honestAnswer(host, turn, given);
  // Findings take precedence over the reply's text when the message is made. Null findings leave
  // the reply's own words in place.
  const answer = isModelReply(honest.reply) ? honest : { ...honest, findings: summarizeWebFindings(turn) };
  const { message } = recordAnswer(host, turn, answer, turn.loop.progress.wikiSearchEvidence);
  // After an action the outline already says what comes next.
  if (!turn.frame.hasActed)
    host.executionOutline = deriveExecutionOutline(host.activeProject, host.workspaceContext, turn.prompt);
  // The answer's own failure goes before that of the reply, the same order in which the recorded
  // message picks it.
  const { reply, failure = reply.failure, shortfall } = answer;
  if (!isModelReply(reply) || failure || shortfall) {
    const words = failure && [failureSentence(failure, host.preferences.language), failure.reason];
    // A failure gives its sentence and, if there is one, its reason on a second line. Without a
    // failure the shortfall is used, or the reply's text if that is missing.
    const blockingReason = (words ?? [shortfall || reply.content]).filter(Boolean).join("\n");
    host.setRuntimeSummary("failed", { blockingReason, verificationStatus: "failed" });
    host.pushRuntimeStep("provider", "Provider response failed", blockingReason, "failed");
    return endTurn(host, sessionId);
  }

  // The deck outline goes first. A detected write is tried only if no outline was staged and a
  // message was recorded, since the write needs that message's id.
  const staged =
    (await stageDeckOutline(host, turn, reply)) ??
    (message && (await stageDetectedWrite(host, turn, { id: message.id, content: reply.content })));
  if (staged) return staged;

  host.setRuntimeSummary("completed", { currentPhase: "Completed", nextStep: "Review the answer." });
  host.pushRuntimeStep("provider", "Provider responded", reply.providerLabel, "done");
  return endTurn(host, sessionId);
}

/**
 * Puts the outline of a deck up for approval; null for other turns and when there is no text to
 * show.
 */
async function stageDeckOutline(
  host: CorvantaBackendHost,
  turn: Turn,
  reply: ProviderCompletion,
): Promise<SessionResponse | null> {
  const { sessionId, turnMessageId } = turn;
  if (!host.isPptCorvantaOutlineGeneration(sessionId, turnMessageId)) return null;
  const session = availableSession(host, sessionId);
  const review = session.contentReview;
  const answered = reply.content.trim() && withRest(deckOutlineSoFar(host, sessionId, turnMessageId), reply.content);
  // Text already in the review wins over the outline put together from this reply. A blank reply
  // leaves nothing in answered, so blank candidates are skipped.
  const editableText = [review?.editableText, answered].find(isNonBlank);
  return editableText
    ? host.stagePptCorvantaApproval({ session, stage: "outline", editableText, turnMessageId, review })
    : null;
}

/** Silence, or a confirmed result that was never made, must not pass for success. */
function honestAnswer(host: CorvantaBackendHost, turn: LoopingTurn, answer: Answer): Answer {
  const { sessionId, turnMessageId } = turn;
  const { reply, shortfall } = answer;
  // A review published by this turn counts as its result, so an empty reply is then accepted.
  const hasReview = availableSession(host, sessionId).contentReview?.turnMessageId === turnMessageId;
  if (isModelReply(reply) && !reply.content.trim() && !hasReview) {
    return { reply: failedCompletion(host, reply, { code: "silent" }) };
  }
  // A shortfall that was handed in is kept, and missingResult is asked only without one. Replies
  // that aren't the model's pass unchanged.
  return isModelReply(reply) ? { ...answer, shortfall: shortfall ?? missingResult(host, turn)?.shortfall } : answer;
}

/**
 * True only for a model reply to a prompt that must yield a picture, where the turn has neither
 * acted nor called "image_gen" among its last executed calls.
 */
function lacksImageCall(
  host: CorvantaBackendHost,
  { prompt, frame, loop }: LoopingTurn,
  reply: ProviderCompletion,
): boolean {
  const hasAsked = frame.hasActed || loop.progress.lastExecutedToolCalls.some(({ name }) => name === "image_gen");
  return isModelReply(reply) && !hasAsked && mustGenerateImage(host, prompt);
}

/**
 * Missing tool calls count as none. With one "image_gen" call and one other, the entry shows 2
 * calls and 1 image call, and lists only the image prompt, cut by textStart.
 */
export function logImageCalls(host: CorvantaBackendHost, { sessionId }: Turn, reply: ProviderCompletion): void {
  const { mode, providerLabel, toolCalls = [] } = reply;
  const imageCalls = toolCalls.filter(({ name }) => name === "image_gen");
  host.logDebugEvent("runtime_step", sessionId, {
    probe: "image_gen_toolcall_count",
    mode,
    providerLabel,
    toolCallCount: toolCalls.length,
    imageGenCallCount: imageCalls.length,
    toolNames: toolCalls.map(({ name }) => name),
    imageGenPrompts: imageCalls.map(({ input }) => textStart(String(input.prompt ?? ""), 120)),
  });
}
