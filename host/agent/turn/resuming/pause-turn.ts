/*
 * Puts a live session into a paused state and tells the user of it. A caller first asks
 * `isPauseOfLiveSession`, which also narrows the error's type, and then hands that error to
 * `pauseTurn`, which doesn't check again. The error's reason picks the fixed texts, while its
 * message says what blocks the turn. The runtime, the summary and the thread are all changed
 * before the state is saved and published.
 */
import type { PromptPauseReason } from "../../../../shared/session/execution.ts";
import type { SessionResponse } from "../../../../shared/session/session-response.ts";
import { nowIso } from "../../../core/clock.ts";
import { PromptExecutionPausedError } from "../../../core/prompt-paused-error.ts";
import { createMessage } from "../../../core/records/session-message.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import { runtimeOfSession } from "../../../sessions/admission/session-operation.ts";
import { submissionJobId } from "../../../sessions/admission/submission-job.ts";
import { changeSession, currentResponse } from "../../../sessions/state/live-session.ts";
import type { TurnOwner } from "../turn-record.ts";

/**
 * `notice` heads both the system message and the published projection; `summary` becomes that of
 * the session.
 */
interface PauseTexts {
  currentPhase: string;
  nextStep: string;
  notice: string;
  summary: string;
}

/**
 * Also the fallback in `pauseTurn` for a reason that has no entry in `pauseTexts`.
 */
const memoryConflict: PauseTexts = {
  currentPhase: "Waiting for workspace memory confirmation",
  nextStep: "Resolve the conflicting workspace memory before continuing this task.",
  notice: "Workspace memory confirmation required",
  summary: "Task paused pending workspace memory confirmation.",
};

const pauseTexts: Partial<Record<PromptPauseReason, PauseTexts>> = {
  context_compaction_failed: {
    currentPhase: "Context compaction failed",
    nextStep: "Retry context compaction before continuing this task.",
    notice: "Context compaction failed",
    summary: "Task paused after context compaction failed.",
  },
  provider_continuation_failed: {
    currentPhase: "Provider continuation paused",
    nextStep: "Resume the saved tool-loop continuation when the provider is available.",
    notice: "Provider continuation paused",
    summary: "Task paused with a saved tool-loop continuation.",
  },
};

/**
 * False for a pause error too, if the session is gone or the user has paused it; the caller then
 * has to treat the error in another way.
 */
export function isPauseOfLiveSession(
  host: CorvantaBackendHost,
  sessionId: string,
  error: unknown,
): error is PromptExecutionPausedError {
  const isLive = host.sessions.has(sessionId) && !host.userPausedSessions.has(sessionId);
  return isLive && error instanceof PromptExecutionPausedError;
}

/** Leaves the turn waiting for a resume, with its checkpoint, and says in the thread why. */
export async function pauseTurn(
  host: CorvantaBackendHost,
  { sessionId, submissionId, operationId }: TurnOwner,
  { pauseReason, message, safeRestartPrompt }: PromptExecutionPausedError,
): Promise<SessionResponse> {
  const { currentPhase, nextStep, notice, summary } = pauseTexts[pauseReason] ?? memoryConflict;
  // Phase and reason are set on this object first, because the sync below is handed it as it then
  // stands.
  const runtime = runtimeOfSession(host, sessionId);
  runtime.setPhase("paused");
  runtime.setPauseReason(pauseReason, { submissionId, operationId, canRestartPrompt: safeRestartPrompt });
  host.setRuntimeSummary("draft", { currentPhase, nextStep, blockingReason: message, verificationStatus: "pending" });
  host.syncSessionRuntimeDraft(sessionId, runtime);
  host.pausedPromptSessions.add(sessionId);
  // After an approval the turn runs in the slot in which it waited; a paused one needs none.
  host.inferenceScheduler.releaseRetainedSlot(submissionJobId(submissionId));

  // The message joins the thread as a system message in a new array; the old one is left as it
  // was.
  const session = changeSession(host, sessionId, ({ messages }) => ({
    summary,
    messages: [...messages, createMessage("system", notice, message)],
  }));
  host.upsertRecentSession(session, nowIso());
  // Awaited before the projection goes out and the response is read.
  await host.saved();
  host.publishSessionLifecycleProjection(sessionId, message, notice);
  return currentResponse(host, sessionId);
}
