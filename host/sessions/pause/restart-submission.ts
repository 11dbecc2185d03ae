/*
 * Starts a paused turn again as a job. A turn with an item in the session's inbox moves to a new
 * operation there first, then its checkpoint is saved under that same operation, and only then
 * does the pause end and the job get registered. A turn without an item goes straight to the
 * scheduler, with a callback that submits its prompt again. Both ways fix the route first and put
 * it into what they hand on, so prompt, checkpoint and job name the same provider.
 */
import { randomUUID } from "node:crypto";
import type { ToolLoopCheckpoint } from "../../../shared/agent/tool-records.ts";
import type { SessionSubmissionSnapshot } from "../../../shared/session/queue/submission.ts";
import type { InferenceAcceptance } from "../../../shared/session/session-requests.ts";
import { executionAbortContext } from "../../core/call-contexts.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import type { DirectPromptTurn } from "../admission/admission-state.ts";
import { submissionJobId } from "../admission/agent-turn.ts";
import { requireSession, runtimeOfSession } from "../admission/session-operation.ts";
import { resourceLeaseForProviderCall } from "../scheduler/resource-leases.ts";
import { fixRouteOfTurn } from "../settlement/turn-route.ts";
import { resumePendingSteers } from "../steering/pending-steers.ts";
import { checkpointLeftBy } from "./continuation-check.ts";

export interface Restart {
  item: SessionSubmissionSnapshot;
  mutationId: string;
  /**
   * The operation the prompt was paused under; `operationId` below is the one that takes over, so
   * the two must differ.
   */
  expectedOperationId: string;
  operationId: string;
  /** Without one the turn begins again. */
  checkpoint: ToolLoopCheckpoint | null;
}

/** Hands a paused prompt and its checkpoint to a new operation; returns the queue's reason when it refuses. */
export function restartSubmission(
  host: CorvantaBackendHost,
  restart: Restart,
): InferenceAcceptance | { refusal: string } {
  const { item, mutationId, expectedOperationId, operationId, checkpoint } = restart;
  const { sessionId, submissionId } = item;
  const inbox = host.getSessionInbox(sessionId);
  // A checkpoint takes precedence over the queue item as the source of the route.
  const frozenRoute = fixRouteOfTurn(host, checkpoint ?? item);
  const resumed = inbox.resumePaused(submissionId, { mutationId, expectedOperationId, operationId, frozenRoute });
  // A refusal leaves before the checkpoint is written, the pause ended or a job registered, so the
  // caller has none of these to take back.
  if (!resumed.ok) return { refusal: resumed.reason };

  const { submission, snapshot: queue } = resumed;
  try {
    // Only route, operation and revision are replaced: a checkpoint of operation "a" at revision 7
    // is saved as operation "b" at revision 1, with its other fields kept.
    if (checkpoint) host.persistToolLoopCheckpoint({ ...checkpoint, frozenRoute, operationId, revision: 1 }, queue);
  } catch (error) {
    // Under different operations, prompt and checkpoint could never be resumed again.
    inbox.undoResume(item, mutationId);
    // The pause has not been ended at this point, so the session still counts as paused when the
    // caller gets the error.
    throw error;
  }
  endPromptPause(host, sessionId);
  resumePendingSteers(host, sessionId, operationId, submission.turnMessageId);
  // A turn that stopped after an approval may still hold the slot in which it waited.
  host.inferenceScheduler.releaseRetainedSlot(submissionJobId(submissionId));

  const job = { sessionId, submissionId, operationId, mutationIdPrefix: mutationId, frozenRoute };
  const { status, reason } = host.registerSubmissionJob(job);
  host.recordSessionQueueSnapshot(sessionId, queue, submissionId);
  const providerId = frozenRoute?.providerId ?? "default";
  return host.queueAcceptance({ status, reason, submission, queue, operationId, providerId });
}

/**
 * Takes back both marks that `pauseTurn` sets, the set entry and the runtime's reason. Calling it
 * twice does no harm, which `resumeSession` relies on after a restart has already called it. The
 * phase stays as it is.
 */
export function endPromptPause(host: CorvantaBackendHost, sessionId: string): void {
  host.pausedPromptSessions.delete(sessionId);
  runtimeOfSession(host, sessionId).setPauseReason(null);
}

/** A turn that ran beside the queue has no item in it: it gets a job of its own, and a new operation. */
export function restartDirectTurn(host: CorvantaBackendHost, sessionId: string, turn: DirectPromptTurn): void {
  const { submissionId, operationId, turnMessageId } = turn;
  const frozenRoute = fixRouteOfTurn(host, turn.submission);
  const submission = { ...turn.submission, frozenRoute };
  const left = checkpointLeftBy(host, sessionId, submissionId);
  // A checkpoint of another operation or turn message is ignored: if the turn holds operation "b"
  // and the checkpoint "a", the prompt is submitted without one.
  const isOwn = left?.resumeState && left.operationId === operationId && left.turnMessageId === turnMessageId;
  const options = { submissionId, turnMessageId, ...(isOwn && { resumeCheckpoint: { ...left, frozenRoute } }) };
  // The random part keeps a second resume of the same turn from reusing the first one's job id.
  turn.resumeJobId = `direct-resume-${submissionId}-${randomUUID()}`;
  host.inferenceScheduler.enqueue({
    id: turn.resumeJobId,
    sessionId,
    submissionId,
    operationId,
    providerId: frozenRoute?.providerId ?? "default",
    priority: "steer",
    resource: resourceLeaseForProviderCall(requireSession(host, sessionId).workspacePath),
    // The prompt is submitted only when the scheduler runs the job, inside the context that
    // carries the job's abort signal.
    run: (signal) => executionAbortContext.run(signal, () => host.submitPrompt(submission, options)),
  });
}
