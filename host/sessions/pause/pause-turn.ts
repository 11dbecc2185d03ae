import { failureBlock, type MessageBlock } from "../../../shared/session/message-block.ts";
import type { PromptPauseReason } from "../../../shared/session/queue/execution.ts";
import type { SessionResponse } from "../../../shared/session/session-response.ts";
import type { TurnFailure } from "../../../shared/session/turn-failure.ts";
import { nowIso } from "../../core/clock.ts";
import { PromptExecutionPausedError } from "../../core/prompt-paused-error.ts";
import { createMessage } from "../../core/records/session-message.ts";
import { isStorageFailure } from "../../core/storage/storage-failure.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { accountProviderId } from "../../velmora/account/account-records.ts";
import { submissionJobId } from "../admission/agent-turn.ts";
import { runtimeOfSession, type SessionOperation } from "../admission/session-operation.ts";
import { pendingApprovalOf } from "../settlement/pending-approval.ts";
import { recordTurnEnd } from "../settlement/turn-ends.ts";
import { changeSession, currentResponse } from "../state/live-session.ts";

interface PauseTexts {
  currentPhase: string;
  nextStep: string;
  notice: string;
  summary: string;
}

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
  storage_failed: {
    currentPhase: "The task could not be saved",
    nextStep: "Free some disk space, then resume the task.",
    notice: "The task could not be saved",
    summary: "Task paused because it could not be saved.",
  },
};

/** The pause that the error calls for; null when it fails the turn, or the turn is stopped or gone anyway. */
export function pauseFor(
  host: CorvantaBackendHost,
  sessionId: string,
  error: unknown,
): PromptExecutionPausedError | null {
  if (!host.sessions.has(sessionId) || host.userPausedSessions.has(sessionId)) return null;
  if (error instanceof PromptExecutionPausedError) return error;
  // Failing would also cost every prompt that waits behind the turn, one after the other.
  return isStorageFailure(error)
    ? new PromptExecutionPausedError("storage_failed", error.message, false, { code: "not_saved" })
    : null;
}

/** Leaves the turn waiting for a resume, with its checkpoint, and says in the thread why. */
export async function pauseTurn(
  host: CorvantaBackendHost,
  { sessionId, submissionId, operationId }: Omit<SessionOperation, "frozenRoute">,
  { pauseReason, message, safeRestartPrompt, failure, findings }: PromptExecutionPausedError,
): Promise<SessionResponse> {
  // A turn that has put its question already waits for the answer instead.
  if (pauseReason === "storage_failed" && pendingApprovalOf(host, sessionId)) return currentResponse(host, sessionId);
  const { currentPhase, nextStep, notice, summary } = pauseTexts[pauseReason] ?? memoryConflict;
  const runtime = runtimeOfSession(host, sessionId);
  runtime.setPhase("paused");
  runtime.setPauseReason(pauseReason, { submissionId, operationId, canRestartPrompt: safeRestartPrompt });
  host.setRuntimeSummary("draft", { currentPhase, nextStep, blockingReason: message, verificationStatus: "pending" });
  host.syncSessionRuntimeDraft(sessionId, runtime);
  recordTurnEnd(host, sessionId, "paused");
  host.pausedPromptSessions.add(sessionId);
  // After an approval the turn runs in the slot in which it waited; a paused one needs none.
  host.inferenceScheduler.releaseRetainedSlot(submissionJobId(submissionId));

  const submission = host.getSessionInbox(sessionId).get(submissionId);
  const { providerId } = submission?.frozenRoute ?? {};
  const isSignedOut = providerId === accountProviderId && host.accountAuth.mode !== "connected";
  const cause: TurnFailure | undefined = isSignedOut && failure?.code === "no_model" ? { code: "signed_out" } : failure;
  const shown: MessageBlock[] = findings ? [{ kind: "markdown", text: findings }] : [];
  // A turn that pauses before it has begun would leave its note under the answer of the one before.
  if (submission?.turnMessageId)
    host.showPrompt({ sessionId, turnMessageId: submission.turnMessageId }, submission, submission.attachments);
  const session = changeSession(host, sessionId, ({ messages }) => ({
    summary,
    messages: [...messages, createMessage("system", notice, message, cause && [failureBlock(cause), ...shown])],
  }));
  host.upsertRecentSession(session, nowIso());
  // The pause holds also on a full disk; a failed save is tried again by itself.
  await host.saved().catch(() => {});
  host.publishSessionLifecycleProjection(sessionId, message, notice);
  return currentResponse(host, sessionId);
}
