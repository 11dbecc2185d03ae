/*
 * Resumes a session without being told which prompt to take. The turn comes from the user's pause
 * or, failing that, from `interruptedTurn`; then the pauses are lifted and
 * `resumeUserPausedSubmission` tries a waiting approval, a paused queue item and a direct turn, in
 * that order. The user's pause must be released before that call, which otherwise returns false at
 * once. The queue goes on last, followed by the save.
 */
import type { SessionResponse } from "../../../shared/session/session-response.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { newOperationId } from "../admission/agent-turn.ts";
import { runtimeOfSession } from "../admission/session-operation.ts";
import { pendingApprovalOf } from "../settlement/pending-approval.ts";
import { availableSession, currentResponse } from "../state/live-session.ts";
import {
  canContinueFrom,
  checkpointLeftBy,
  dropInterruptedIntent,
  isPausedTurn,
  type PausedTurn,
} from "./continuation-check.ts";
import { endPromptPause, restartDirectTurn, restartSubmission } from "./restart-submission.ts";

/** Goes on with the turn that the user stopped, or that a failure or a restart of the application interrupted. */
export async function resumeSession(host: CorvantaBackendHost, sessionId: string): Promise<SessionResponse> {
  availableSession(host, sessionId);
  await host.userPausedSessions.get(sessionId)?.stopped;

  // Read again, because the entry may have changed or gone during the wait for the stop.
  const pause = host.userPausedSessions.get(sessionId);
  const interrupted = pause ?? interruptedTurn(host, sessionId);
  // With nothing to resume, the call changes no pause and publishes no event.
  if (!interrupted) return currentResponse(host, sessionId);

  // The thread has told the user of the conflict: resuming is their answer.
  const { pauseReason } = runtimeOfSession(host, sessionId).snapshot();
  if (pauseReason === "workspace_memory_conflict") host.allowWorkspaceMemoryConflictBySession.add(sessionId);

  host.endCompactionPause(sessionId);
  host.releaseUserPause(sessionId, true);
  try {
    // The result is ignored: the session and its queue go on even when no prompt was started
    // again.
    resumeUserPausedSubmission(host, sessionId, interrupted.submissionId);
  } catch (error) {
    // Puts the user's pause back, so the session can be resumed again later. An interrupted turn
    // had no such entry to restore.
    if (pause) host.userPausedSessions.set(sessionId, pause);
    throw error;
  }
  // Needed for the ways that don't pass through `restartSubmission`, such as a direct turn or a
  // waiting approval.
  endPromptPause(host, sessionId);
  host.resumePausedSessionQueue(sessionId);
  host.publishSessionLifecycleProjection(sessionId, "The user resumed the session.", "Task resumed");
  host.logDebugEvent("runtime_step", sessionId, { kind: "session_resumed", reason: "user_resume" });
  await host.saved();
  return currentResponse(host, sessionId);
}

/** A prompt is also "paused" while its approval waits or runs; then there is nothing to resume. */
function interruptedTurn(host: CorvantaBackendHost, sessionId: string): { submissionId: string | null } | null {
  const isBusy = host.operationIdBySession.has(sessionId) || host.approvalContinuationsBySession.has(sessionId);
  if (!host.sessions.has(sessionId) || isBusy || pendingApprovalOf(host, sessionId)) return null;
  // Of several paused items, the last in the snapshot's order is taken.
  const item = host.getSessionInbox(sessionId).snapshot().items.findLast(isPausedTurn);
  // A null id stands for a paused turn without a queue item; it leads on to the direct turn.
  return item ?? (host.pausedPromptSessions.has(sessionId) ? { submissionId: null } : null);
}

/** Returns true if the prompt was started again, or put back to wait for its approval. */
export function resumeUserPausedSubmission(
  host: CorvantaBackendHost,
  sessionId: string,
  submissionId: string | null,
): boolean {
  if (host.userPausedSessions.has(sessionId) || !host.sessions.has(sessionId)) return false;

  const approval = pendingApprovalOf(host, sessionId);
  // An approval without a submission id matches only a null `submissionId`, so a queued prompt
  // can't take over the approval of a direct turn.
  if (approval && (approval.submissionId ?? null) === submissionId) {
    const runtime = runtimeOfSession(host, sessionId);
    // Nothing is started here; the turn only shows again that it waits for the user's decision.
    runtime.setPhase("awaiting_approval");
    host.syncSessionRuntimeDraft(sessionId, runtime);
    return true;
  }

  const item = submissionId ? host.getSessionInbox(sessionId).get(submissionId) : null;
  if (item && isPausedTurn(item)) return restartPausedItem(host, item);

  const directTurn = host.directPromptTurns.get(sessionId);
  if (directTurn) restartDirectTurn(host, sessionId, directTurn);
  return directTurn !== undefined;
}

function restartPausedItem(host: CorvantaBackendHost, item: PausedTurn): boolean {
  const { sessionId, submissionId, operationId: expectedOperationId } = item;
  dropInterruptedIntent(host, sessionId);
  const checkpoint = checkpointLeftBy(host, sessionId, submissionId);
  // No checkpoint means the turn begins again, but one that doesn't fit stops the resume, since
  // tools may already have run.
  if (checkpoint && !canContinueFrom(host, checkpoint, item, expectedOperationId)) {
    throw new Error("The paused turn has an invalid tool continuation; restarting it could replay completed actions.");
  }
  const operationId = newOperationId();
  // The fresh operation id makes each resume a change of its own, so the inbox can't take it for a
  // repeat.
  const mutationId = `user-resume:${submissionId}:${operationId}`;
  // A refusal by the queue becomes false here, where `resumePausedSubmission` throws.
  return !("refusal" in restartSubmission(host, { item, mutationId, expectedOperationId, operationId, checkpoint }));
}
