import type {
  EditQueuedSubmissionRequest,
  QueuedSubmissionRequest,
  ReorderQueuedSubmissionsRequest,
} from "../../../../shared/session/session-requests.ts";
import type { SessionQueueSnapshot } from "../../../../shared/session/submission.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import type { InboxMutationResult } from "../../queue/mutation-results.ts";
import type { DurableSessionInbox } from "../../queue/session-inbox.ts";
import { fixRoute } from "../../settlement/dispatch.ts";
import { newOperationId } from "../agent-turn.ts";
import { submissionPriority } from "../register-submission-job.ts";
import { requireSession } from "../session-operation.ts";
import { submissionJobId } from "../submission-job.ts";

export function reorderQueuedSubmissions(
  host: CorvantaBackendHost,
  { sessionId, orderedSubmissionIds }: ReorderQueuedSubmissionsRequest,
): SessionQueueSnapshot {
  if (!host.sessions.has(sessionId)) throw new Error("The requested session no longer exists.");
  const queue = host.getSessionInbox(sessionId).reorder(orderedSubmissionIds);
  recordChange(host, sessionId, queue);
  host.persist();
  return queue;
}

export function editQueuedSubmission(
  host: CorvantaBackendHost,
  { sessionId, submissionId, mutationId, prompt, displayPrompt, attachments }: EditQueuedSubmissionRequest,
): SessionQueueSnapshot {
  const inbox = requireQueueMutationInbox(host, sessionId, submissionId);
  const input = { mutationId, prompt, displayPrompt, attachments };
  return finishQueueMutation(host, sessionId, inbox.edit(submissionId, input));
}

/** For a few seconds the prompt can be restored. */
export function cancelQueuedSubmission(
  host: CorvantaBackendHost,
  request: QueuedSubmissionRequest,
): SessionQueueSnapshot {
  const { sessionId, submissionId, mutationId } = request;
  const inbox = requireQueueMutationInbox(host, sessionId, submissionId);
  const queue = finishQueueMutation(host, sessionId, inbox.cancel(submissionId, mutationId));
  const submission = inbox.get(submissionId);
  // A late repeat of the request finds the prompt restored, and leaves it so.
  if (submission?.status !== "cancelled") return queue;
  const jobId = submissionJobId(submissionId);
  host.inferenceScheduler.cancel(jobId);
  host.registeredSubmissionJobs.delete(jobId);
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
  registerAgain(host, sessionId, submissionId, mutationId);
  return queue;
}

/** Moves the prompt before all that follow up; it runs next, as a turn of its own. */
export function steerQueuedSubmission(
  host: CorvantaBackendHost,
  request: QueuedSubmissionRequest,
): SessionQueueSnapshot {
  const { sessionId, submissionId, mutationId } = request;
  const inbox = requireQueueMutationInbox(host, sessionId, submissionId);
  return finishQueueMutation(host, sessionId, inbox.steer(submissionId, mutationId));
}

export function unsteerQueuedSubmission(
  host: CorvantaBackendHost,
  request: QueuedSubmissionRequest,
): SessionQueueSnapshot {
  const { sessionId, submissionId, mutationId } = request;
  const inbox = requireQueueMutationInbox(host, sessionId, submissionId);
  const queue = finishQueueMutation(host, sessionId, inbox.unsteer(submissionId, mutationId));
  registerAgain(host, sessionId, submissionId, `unsteer:${submissionId}`);
  return queue;
}

function requireQueueMutationInbox(
  host: CorvantaBackendHost,
  sessionId: string,
  submissionId: string,
): DurableSessionInbox {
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
  if (result.ok) recordChange(host, sessionId, queue, result.submission.submissionId);
  else host.sessionInboxSnapshots.set(sessionId, queue);
  host.persist();
  if (!result.ok) throw new Error(`Queue mutation failed: ${result.reason}`);
  return queue;
}

function recordChange(
  host: CorvantaBackendHost,
  sessionId: string,
  queue: SessionQueueSnapshot,
  submissionId?: string,
) {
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
  if (item?.status !== "queued" && item?.status !== "steering") return;
  const frozenRoute = fixRoute(host, item);
  host.registerSubmissionJob({ sessionId, submissionId, operationId: newOperationId(), mutationIdPrefix, frozenRoute });
}
