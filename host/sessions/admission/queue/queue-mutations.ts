/*
 * Applies the user's changes to the prompts in a session's queue and brings the scheduler's jobs,
 * the pending steers, the log and the stored state in line with them. The inbox decides whether a
 * change is allowed. Apart from reordering, a change first checks that the session owns the
 * prompt, then goes through one finishing step that throws on refusal, so the work on jobs and
 * steers after it is done for accepted changes only. As a late repeat may be accepted too, cancel,
 * steer and unsteer look at the prompt's present status before they touch its job.
 */
import type { SessionQueueSnapshot } from "../../../../shared/session/queue/submission.ts";
import type {
  EditQueuedSubmissionRequest,
  QueuedSubmissionRequest,
  ReorderQueuedSubmissionsRequest,
} from "../../../../shared/session/session-requests.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import type { InboxMutationResult } from "../../queue/mutation-results.ts";
import type { DurableSessionInbox } from "../../queue/session-inbox.ts";
import { fixRoute } from "../../settlement/turn-route.ts";
import {
  addPendingSteer,
  interruptForChangedSteer,
  interruptProviderForSteering,
  logSteering,
  removePendingSteer,
} from "../../steering/pending-steers.ts";
import { steerableTurnBeside, steeringAnchor, steeringRefusal } from "../../steering/steerable-turn.ts";
import { newOperationId, submissionJobId } from "../agent-turn.ts";
import { submissionPriority, withdrawSubmissionJob } from "../register-submission-job.ts";
import { requireSession } from "../session-operation.ts";

export function reorderQueuedSubmissions(
  host: CorvantaBackendHost,
  { sessionId, orderedSubmissionIds }: ReorderQueuedSubmissionsRequest,
): SessionQueueSnapshot {
  if (!host.sessions.has(sessionId)) throw new Error("The requested session no longer exists.");
  // Throws on a stale order, such as one that misses a waiting prompt, before anything is recorded
  // or stored.
  const queue = host.getSessionInbox(sessionId).reorder(orderedSubmissionIds);
  recordChange(host, sessionId, queue);
  host.schedulePersist();
  return queue;
}

export function editQueuedSubmission(
  host: CorvantaBackendHost,
  { sessionId, submissionId, mutationId, prompt, displayPrompt, attachments }: EditQueuedSubmissionRequest,
): SessionQueueSnapshot {
  const inbox = requireQueueMutationInbox(host, sessionId, submissionId);
  const input = { mutationId, prompt, displayPrompt, attachments };
  const queue = finishQueueMutation(host, sessionId, inbox.edit(submissionId, input));
  // Comes after the edit is recorded, for a prompt that was perhaps steered into a turn already.
  interruptForChangedSteer(host, sessionId, submissionId);
  return queue;
}

/** For a few seconds the prompt can be restored. */
export function cancelQueuedSubmission(
  host: CorvantaBackendHost,
  request: QueuedSubmissionRequest,
): SessionQueueSnapshot {
  const { sessionId, submissionId, mutationId } = request;
  const inbox = requireQueueMutationInbox(host, sessionId, submissionId);
  const queue = finishQueueMutation(host, sessionId, inbox.cancel(submissionId, mutationId));
  // Read anew, since an accepted result doesn't prove that the prompt is still cancelled: cancel,
  // restore and the same cancel again leave it queued.
  const submission = inbox.get(submissionId);
  // A late repeat of the request finds the prompt restored, and leaves it so.
  if (submission?.status !== "cancelled") return queue;
  interruptForChangedSteer(host, sessionId, submissionId);
  removePendingSteer(host, sessionId, submissionId);
  // Without this the scheduler would still hold a job for the cancelled prompt.
  withdrawSubmissionJob(host, submissionId);
  host.allowWorkspaceMemoryConflictBySubmission.delete(submissionId);
  host.allowWorkspaceMemoryConflictBySession.delete(sessionId);
  host.refreshSubmissionAcceptance(sessionId, submissionId, "cancelled", submission, queue);
  return queue;
}

export function restoreQueuedSubmission(
  host: CorvantaBackendHost,
  request: QueuedSubmissionRequest,
): SessionQueueSnapshot {
  const { sessionId, submissionId, mutationId } = request;
  const inbox = requireQueueMutationInbox(host, sessionId, submissionId);
  const queue = finishQueueMutation(host, sessionId, inbox.restore(submissionId, mutationId));
  // Cancelling took the job away, so the prompt needs a new one, with a new operation id.
  registerAgain(host, sessionId, submissionId, mutationId);
  return queue;
}

/** Lets the prompt join the turn that runs or waits for an approval. Without one it goes first, as a turn of its own. */
export function steerQueuedSubmission(
  host: CorvantaBackendHost,
  request: QueuedSubmissionRequest,
): SessionQueueSnapshot {
  const { sessionId, submissionId, mutationId } = request;
  const inbox = requireQueueMutationInbox(host, sessionId, submissionId);
  const turn = steerableTurnBeside(host, sessionId, submissionId);
  // No turn means no refusal: the prompt is then steered to the front of the queue instead.
  const notice = turn && steeringRefusal(inbox.get(submissionId)!, turn);
  if (notice) return keepAsFollowUp(host, request, notice);

  const anchor = turn?.turnMessageId ? steeringAnchor(host, sessionId, turn.turnMessageId) : undefined;
  const queue = finishQueueMutation(host, sessionId, inbox.steer(submissionId, mutationId, anchor));
  const { operationId = null, turnMessageId = null } = turn ?? {};
  logSteering(host, sessionId, "steer", { submissionId, operationId, turnMessageId, queueRevision: queue.revision });

  // A late repeat of the request finds the prompt taken in or taken back, and leaves it so.
  const steered = inbox.get(submissionId);
  // Without an operation to join, the priority raised by the finishing step is enough, and the
  // prompt keeps its job.
  if (!operationId || steered?.status !== "steering") return queue;
  // The prompt now belongs to the turn at work; with its job left in place it could also begin a
  // turn of its own.
  withdrawSubmissionJob(host, submissionId);
  const isNew = addPendingSteer(host, sessionId, { submissionId, operationId, prompt: steered.prompt });
  // Only a steer that is new here interrupts the provider, so a repeat doesn't break off the
  // turn's request again.
  if (isNew && turnMessageId) interruptProviderForSteering(host, sessionId, operationId, turnMessageId);
  return queue;
}

function keepAsFollowUp(
  host: CorvantaBackendHost,
  request: QueuedSubmissionRequest,
  notice: string,
): SessionQueueSnapshot {
  const inbox = host.getSessionInbox(request.sessionId);
  if (inbox.get(request.submissionId)?.deliveryMode === "steer") {
    // The suffix gives this step a mutation id of its own, apart from that of the steer request.
    unsteerQueuedSubmission(host, { ...request, mutationId: `${request.mutationId}:expert-follow-up` });
  }
  // The notice goes on the host's snapshot alone and not into the inbox, so the next recorded
  // change replaces it.
  const queue = { ...inbox.snapshot(), notice };
  host.sessionInboxSnapshots.set(request.sessionId, queue);
  host.schedulePersist();
  return queue;
}

export function unsteerQueuedSubmission(
  host: CorvantaBackendHost,
  request: QueuedSubmissionRequest,
): SessionQueueSnapshot {
  const { sessionId, submissionId, mutationId } = request;
  const inbox = requireQueueMutationInbox(host, sessionId, submissionId);
  const queue = finishQueueMutation(host, sessionId, inbox.unsteer(submissionId, mutationId));
  logSteering(host, sessionId, "unsteer", { submissionId, queueRevision: queue.revision });
  // Still steering after an accepted unsteer means a late repeat: the prompt was steered again
  // since, and that stands.
  if (inbox.get(submissionId)?.status === "steering") return queue;
  interruptForChangedSteer(host, sessionId, submissionId);
  removePendingSteer(host, sessionId, submissionId);
  // Steering into a turn withdrew the job. If the prompt still has one, the registration adds no
  // second.
  registerAgain(host, sessionId, submissionId, `unsteer:${submissionId}`);
  return queue;
}

export function requireQueueMutationInbox(
  host: CorvantaBackendHost,
  sessionId: string,
  submissionId: string,
): DurableSessionInbox {
  // The session is checked first, because asking for the inbox of an unknown id would create one.
  requireSession(host, sessionId);
  const inbox = host.getSessionInbox(sessionId);
  if (inbox.get(submissionId)) return inbox;
  throw new Error(`Submission ${submissionId} is not owned by session ${sessionId}.`);
}

/** Brings jobs, log and stored state in line with the queue; a refused change fails only then. */
function finishQueueMutation(
  host: CorvantaBackendHost,
  sessionId: string,
  result: InboxMutationResult,
): SessionQueueSnapshot {
  const { snapshot: queue } = result;
  // A refusal carries the queue too, which is kept and persisted before the throw, though without
  // an event or new job priorities.
  if (result.ok) recordChange(host, sessionId, queue, result.submission.submissionId);
  else host.sessionInboxSnapshots.set(sessionId, queue);
  host.schedulePersist();
  if (!result.ok) throw new Error(`Queue mutation failed: ${result.reason}`);
  return queue;
}

function recordChange(
  host: CorvantaBackendHost,
  sessionId: string,
  queue: SessionQueueSnapshot,
  submissionId?: string,
) {
  // One change can move other prompts, so each waiting one gets its priority anew, not just the
  // prompt concerned.
  for (const item of queue.items) {
    if (item.status !== "queued" && item.status !== "steering") continue;
    const { priority, prioritySequence } = submissionPriority(item);
    host.inferenceScheduler.reprioritize(submissionJobId(item.submissionId), priority, prioritySequence);
  }
  host.recordSessionQueueSnapshot(sessionId, queue, submissionId);
}

/** Gives a prompt that waits again its job back. */
function registerAgain(
  host: CorvantaBackendHost,
  sessionId: string,
  submissionId: string,
  mutationIdPrefix: string,
): void {
  const item = host.getSessionInbox(sessionId).get(submissionId);
  // Covers a missing prompt as well, whose status is undefined.
  if (item?.status !== "queued" && item?.status !== "steering") return;
  const frozenRoute = fixRoute(host, item);
  host.registerSubmissionJob({ sessionId, submissionId, operationId: newOperationId(), mutationIdPrefix, frozenRoute });
}
