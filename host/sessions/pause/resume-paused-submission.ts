/*
 * Decides whether one named prompt may go on, then passes it to `restartSubmission`. It needs
 * either a checkpoint that fits or a memory conflict that lets the prompt begin again, and in both
 * cases no compaction may be due. These checks come before the restart, so a rejected request
 * leaves the prompt paused. The acceptance is remembered after the restart and then saved.
 */
import type { RuntimeSnapshot } from "../../../shared/session/queue/execution.ts";
import type { InferenceAcceptance, ResumePausedSubmissionRequest } from "../../../shared/session/session-requests.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { newOperationId } from "../admission/agent-turn.ts";
import { knownAcceptance } from "../admission/queue/acceptances.ts";
import { requireQueueMutationInbox } from "../admission/queue/queue-mutations.ts";
import { requireSession, runtimeOfSession } from "../admission/session-operation.ts";
import { canContinueFrom, checkpointLeftBy } from "./continuation-check.ts";
import { restartSubmission } from "./restart-submission.ts";

/** Resumes one paused prompt as the page names it. A repeat of the request gets the first answer. */
export async function resumePausedSubmission(
  host: CorvantaBackendHost,
  request: ResumePausedSubmissionRequest,
): Promise<InferenceAcceptance> {
  const { sessionId, submissionId, mutationId, expectedOperationId, allowWorkspaceMemoryConflict } = request;
  if (request.expertPreparationRetry) return host.retryExpertPreparation(request);
  requireSession(host, sessionId);
  const known = knownAcceptance(host, sessionId, mutationId);
  // The mutation id alone doesn't make a repeat. A resume from operation "a" to "b" leaves "a" as
  // the parent, so that is what the expected operation is compared with.
  if (known?.submission?.submissionId === submissionId && known.submission.parentOperationId === expectedOperationId) {
    return known;
  }

  const item = requireQueueMutationInbox(host, sessionId, submissionId).get(submissionId)!;
  const left = checkpointLeftBy(host, sessionId, submissionId);
  // A checkpoint that doesn't fit counts as none here; the request can then pass only as a
  // restartable conflict, and the turn begins again.
  const checkpoint = left && canContinueFrom(host, left, item, expectedOperationId) ? left : null;
  const pause = runtimeOfSession(host, sessionId).snapshot();
  if (!checkpoint && !isRestartableConflict(pause, request)) {
    throw new Error("Paused submission has no durable continuation checkpoint.");
  }
  // A usable checkpoint doesn't replace the user's consent to the conflict.
  if (pause.pauseReason === "workspace_memory_conflict" && !allowWorkspaceMemoryConflict) {
    throw new Error("Workspace memory conflict confirmation is required before resuming.");
  }
  // Last of the checks, because it may enqueue a compaction, which a request rejected for another
  // reason should not do.
  assertNoCompactionIsDue(host, sessionId);

  const operationId = newOperationId();
  const acceptance = restartSubmission(host, { item, mutationId, expectedOperationId, operationId, checkpoint });
  if ("refusal" in acceptance) throw new Error(`Paused submission resume failed: ${acceptance.refusal}`);
  // Granted only after the restart was accepted, and to this prompt alone; the allowance for the
  // whole session ends with it.
  if (allowWorkspaceMemoryConflict) host.allowWorkspaceMemoryConflictBySubmission.add(submissionId);
  host.allowWorkspaceMemoryConflictBySession.delete(sessionId);
  host.rememberInferenceAcceptance(sessionId, mutationId, acceptance);
  await host.saved();
  return acceptance;
}

/**
 * The runtime's pause must concern exactly this prompt and operation, or the permission to begin
 * again would be borrowed from another turn. A missing `pauseCanRestartPrompt` counts as no.
 */
function isRestartableConflict(pause: RuntimeSnapshot, request: ResumePausedSubmissionRequest): boolean {
  return (
    pause.pauseReason === "workspace_memory_conflict" &&
    pause.pauseOperationId === request.expectedOperationId &&
    pause.pauseSubmissionId === request.submissionId &&
    pause.pauseCanRestartPrompt === true
  );
}

function assertNoCompactionIsDue(host: CorvantaBackendHost, sessionId: string): void {
  const isUnderWay = host.compactionPausedSessions.has(sessionId) || host.pendingCompactionsBySession.has(sessionId);
  // A host without `shouldAutomaticallyCompact` yields undefined here, which counts as nothing
  // due.
  if (!isUnderWay && !host.shouldAutomaticallyCompact?.(sessionId)) return;
  // A paused queue registers no job, so nothing else would ever start the compaction.
  if (!isUnderWay) host.enqueueAutomaticCompaction?.(sessionId);
  throw new Error("Context compaction is pending; retry the paused submission after compaction completes.");
}
