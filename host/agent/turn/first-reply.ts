import type { FailureCode } from "../../../shared/session/turn-failure.ts";
import { isExplicitVideoCorvantaPrompt } from "../../../shared/video/skill-prompt.ts";
import { recordAssistantAnswer } from "../../context/recording/continuation.ts";
import { executionAbortContext } from "../../core/call-contexts.ts";
import { PromptExecutionPausedError } from "../../core/prompt-paused-error.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { inspectContextForSession } from "../../diagnostics/context-records.ts";
import { hasLostConnection, type ProviderCompletion } from "../../providers/service/provider-completion.ts";
import { resolveRoute } from "../../providers/service/route-resolution.ts";
import { answerToGoOnWith } from "../../sessions/admission/prompts/partial-answer.ts";
import { hasLiveTaskChain } from "../../sessions/threads/running-sessions.ts";
import { expertInstructionsWithSkills } from "../../skills/experts/dependency-facts.ts";
import { askModel, reportProviderFailure } from "../loop/ask-model.ts";
import { isModelReply } from "../model-call/model-call.ts";
import { isExplicitPromptCorvantaSkillPrompt } from "../prompt-revision/instruction.ts";
import { isImageGenerationTriggeredPrompt } from "../tools/prompt-tests.ts";
import { ownExpertPreparation } from "./expert-turn.ts";
import { isImage } from "./preparation/prepare-turn.ts";
import type { Turn } from "./turn-record.ts";

/** The turn's first model call. Nothing has run before it, so a pause in it may restart the whole prompt. */
export async function askFirst(host: CorvantaBackendHost, turn: Turn): Promise<ProviderCompletion> {
  const forceToolName = mustGenerateImage(host, turn.prompt) ? "image_gen" : undefined;
  // The prompt goes to disk while the model thinks: no checkpoint may be there before it. A failed save is tried again.
  const promptSaved = host.saved().catch(() => {});
  const unfinishedAnswer = answerToGoOnWith(host, turn);
  const reply = await askModel(host, turn, { forceToolName, unfinishedAnswer }).catch((error: unknown) => {
    throw error instanceof PromptExecutionPausedError
      ? new PromptExecutionPausedError(error.pauseReason, error.message, true, error.failure)
      : error;
  });
  await promptSaved;
  return reply;
}

/** The same request would only meet them again. */
const lastingFailures: readonly (FailureCode | undefined)[] = ["declined", "no_images", "too_long"];

/**
 * Pauses a turn without its first answer. Failing would cost the user the prompt, with all that is attached to it. A stage
 * of a longer task has no prompt of its own, so only an answer that broke off can be had again.
 */
export function pauseUnanswered(
  host: CorvantaBackendHost,
  { sessionId, frame }: Turn,
  reply: ProviderCompletion,
): void {
  const { failure } = reply;
  const brokeOff = hasLostConnection(reply) || host.lastAssistantStreamBySession.get(sessionId)?.sawText;
  const isStage = frame.internalTurn !== null || hasLiveTaskChain(host, sessionId);
  // The choice of the deck's route asks again instead.
  if (frame.internalTurn?.deckPhase) return;
  const isLasting = isStage ? !brokeOff : lastingFailures.includes(failure?.code);
  if (isModelReply(reply) || isLasting) return;
  reportProviderFailure(host, reply);
  const message = "The model gave no answer. Resume to ask again.";
  throw new PromptExecutionPausedError("provider_continuation_failed", message, true, failure);
}

/**
 * True for a prompt that only asks to look, when the user has chosen a model of its own for images. Otherwise the
 * thread's model sees them, on its own protocol and with the history.
 */
export function goesToVisionModel(host: CorvantaBackendHost, { frame }: Turn): boolean {
  // "Explain this visual style" reads as a question about a picture, also when none is attached.
  if (frame.imageAttachmentIntent !== "vision" || !frame.promptAttachments.some(isImage)) return false;
  const settings = host.providerService.getSettings();
  const [vision, reasoning] = [resolveRoute(settings, "vision"), resolveRoute(settings, "reasoning")];
  return vision.provider?.id !== reasoning.provider?.id || vision.model !== reasoning.model;
}

export async function askVisionModel(host: CorvantaBackendHost, turn: Turn): Promise<ProviderCompletion> {
  const { sessionId, turnMessageId, prompt, workspacePath, providerPromptContext: context } = turn;
  const attachments = turn.frame.promptAttachments.filter(isImage);
  const abortSignal = executionAbortContext.getStore();
  const preparation = ownExpertPreparation(host, turn);
  const options = { abortSignal, ...(preparation && { frozenRoute: preparation.frozenVisionRoute ?? null }) };
  const instructions = { instructionFacts: expertInstructionsWithSkills(context) };
  const reply = await inspectContextForSession(host, sessionId, "vision", { prompt, attachments }, () =>
    host.providerService.completeVisionPrompt(
      prompt,
      workspacePath,
      attachments,
      host.developerSettings,
      instructions,
      options,
    ),
  );
  abortSignal?.throwIfAborted();
  if (isModelReply(reply)) recordAssistantAnswer(host, sessionId, turnMessageId, reply.content);
  return reply;
}

export function mustGenerateImage(host: CorvantaBackendHost, prompt: string): boolean {
  return (
    isImageGenerationTriggeredPrompt(prompt) &&
    !host.isExpandedLlmWikiSkillPrompt(prompt) &&
    !isExplicitVideoCorvantaPrompt(prompt) &&
    !isExplicitPromptCorvantaSkillPrompt(prompt)
  );
}
