/*
 * Sends the turn's prompt to the model, and sends tool results back in a way that survives a
 * failed provider. Results are checkpointed before the request; if it then fails, the turn is
 * paused with an error that a resume can pick up. Without a checkpoint, or in a cancelled session,
 * the failure goes back to the caller as it came. A failure can arrive as a thrown error or as a
 * reply that isn't the model's, and both paths end alike.
 */
import { errorMessage } from "../../../shared/text/error-message.ts";
import { executionAbortContext } from "../../core/call-contexts.ts";
import { PromptExecutionPausedError } from "../../core/prompt-paused-error.ts";
import { isStorageFailure } from "../../core/storage/storage-failure.ts";
import { letOthersRun } from "../../core/time-slices.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { forgetAction } from "../../permissions/approvals/interrupted-actions.ts";
import type { ProviderCompletion } from "../../providers/service/provider-completion.ts";
import { TASK_RETRY_DELAYS_MS } from "../../providers/transport/http/request-time.ts";
import type { UnfinishedAnswer } from "../../sessions/admission/prompts/partial-answer.ts";
import { isModelReply, type SessionRequestOptions } from "../model-call/model-call.ts";
import type { Turn } from "../turn/turn-record.ts";
import { checkpointRequest } from "./loop-checkpoints.ts";
import { allowRepeating, type LoopingTurn } from "./loop-state.ts";
import type { LoopRequest } from "./loop-step.ts";
import { summarizeWebFindings } from "./web-findings.ts";

/** A model call of the turn, streamed into its thread as the answer. */
export function askModel(
  host: CorvantaBackendHost,
  { sessionId, turnMessageId, workspacePath, frozenRoute, frame, providerPromptContext }: Turn,
  options: SessionRequestOptions,
): Promise<ProviderCompletion> {
  host.knownTexts.noteSent(sessionId);
  const stageGate = host.pptCorvantaStageGateFact(sessionId, turnMessageId);
  // Either part may be empty and is then left out, so the prompt has no stray blank lines.
  const prompt = [frame.providerPromptWithStagePreflight, stageGate].filter(Boolean).join("\n\n");
  return host.completePromptForSession(
    sessionId,
    prompt,
    workspacePath,
    host.developerSettings,
    providerPromptContext,
    {
      ...options,
      frozenRoute,
      agentRole: frame.providerGenerationAgentRole ?? undefined,
      streamToThread: { turnMessageId, phase: "answer" },
      // A stage of a longer task reads its answer as a whole.
      unfinishedAnswer: frame.internalTurn ? null : options.unfinishedAnswer,
    },
  );
}

const retained = "The completed tool batch was retained; resume to retry without replaying tools.";

/** Sends results back to the model. They are stored first, so a failure pauses the turn instead of costing its work. */
export async function requestToolLoopContinuation(
  host: CorvantaBackendHost,
  turn: LoopingTurn,
  request: LoopRequest,
  unfinishedAnswer?: UnfinishedAnswer | null,
): Promise<ProviderCompletion> {
  // Each step of a round with thousands of calls takes a moment.
  await letOthersRun();
  const isStored = checkpointRequest(host, turn, request);
  await letOthersRun();
  // The outcome of what the user approved is among the results that a resume sends.
  if (isStored) forgetAction(host, turn.sessionId);
  // Read before and after the request: a changed revision means that the context was compacted
  // meanwhile. A session without a surface gives undefined both times, which counts as no change.
  const compactions = () => host.contextSurfaces.get(turn.sessionId)?.revision;
  const compactedBefore = compactions();
  // A function and not a value, because the user may cancel while the request is under way.
  const canPause = () => isStored && !host.cancelledSessions.has(turn.sessionId);

  // The catch covers this request alone, so the pause thrown further down isn't caught and
  // reported a second time.
  const reply = await askModel(host, turn, {
    toolContinuation: request.continuation,
    unfinishedAnswer,
    retryDelaysMs: TASK_RETRY_DELAYS_MS,
  }).catch((error: unknown) => {
    // An abort comes first: a stopped turn must end as stopped and not be shown as a provider
    // failure or paused.
    executionAbortContext.getStore()?.throwIfAborted();
    // A pause that is already decided keeps its own reason. A storage failure can't be paused,
    // since a resume relies on what was stored.
    if (error instanceof PromptExecutionPausedError || isStorageFailure(error) || !canPause()) throw error;
    host.pushRuntimeStep("provider", "Provider request failed", String(error), "failed");
    throw new PromptExecutionPausedError(
      "provider_continuation_failed",
      `Provider continuation was interrupted. ${retained}`,
      false,
      { code: "interrupted", reason: errorMessage(error) },
      summarizeWebFindings(turn),
    );
  });
  // After compaction the model may no longer see earlier results, so asking for them again is
  // allowed.
  if (compactions() !== compactedBefore) allowRepeating(turn.loop);
  // The reply can still be a failure here, when pausing isn't possible, so callers have to check
  // it with isModelReply before using its content.
  if (isModelReply(reply) || !canPause()) return reply;

  reportProviderFailure(host, reply);
  throw new PromptExecutionPausedError(
    "provider_continuation_failed",
    `Provider continuation failed. ${retained}`,
    false,
    reply.failure,
    summarizeWebFindings(turn),
  );
}

/**
 * Shows the detail of the error, or the reply's content when there is none.
 */
export function reportProviderFailure(host: CorvantaBackendHost, { errorDetail, content }: ProviderCompletion): void {
  host.pushRuntimeStep("provider", "Provider request failed", errorDetail ?? content, "failed");
}
