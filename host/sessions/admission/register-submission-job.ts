/*
 * Turns a session's waiting prompt into a scheduler job and takes such jobs back. Registration
 * passes a row of checks first; a session that is paused or waits for its compaction gets the
 * answer queued without a job, so the prompt has to be registered again later. The host's set of
 * registered job ids keeps a prompt from having two jobs at once, and enqueueing and withdrawing
 * must keep it in step with the scheduler. Jobs run outside the caller's async context, under
 * their own abort signal.
 */
import { AsyncLocalStorage } from "node:async_hooks";
import { getActiveProvider } from "../../../shared/providers/provider-settings.ts";
import type { SessionSubmissionSnapshot } from "../../../shared/session/queue/submission.ts";
import { executionAbortContext, executionOwnerContext } from "../../core/call-contexts.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import type { JobAdmission, JobPriority } from "../scheduler/inference-job.ts";
import { resourceLeaseForProviderCall } from "../scheduler/resource-leases.ts";
import { submissionJobId } from "./agent-turn.ts";
import { keepsSlot, runSubmissionJob, type SubmissionJob } from "./submission-job.ts";

/**
 * Jobs are registered in the middle of other work, whose signals and permissions must not reach them: they run as if
 * nothing had called them.
 */
const outsideOtherWork = AsyncLocalStorage.snapshot();

/**
 * Leaves the caller's context first, then sets an empty owner and the job's own signal, which the
 * work sees through async storage.
 */
export function runAsJob(signal: AbortSignal, work: () => Promise<void>): Promise<void> {
  return outsideOtherWork(() => executionOwnerContext.run({}, () => executionAbortContext.run(signal, work)));
}

/** Lets the prompt wait for its turn, unless something holds the session's queue back. */
export function registerSubmissionJob(host: CorvantaBackendHost, job: SubmissionJob): JobAdmission {
  const { sessionId, submissionId, operationId, frozenRoute } = job;
  const session = host.sessions.get(sessionId);
  if (!session) return answer("rejected", "queue_full");
  if (host.isSubmissionDispatchPaused(sessionId)) return answer("queued", "resource_conflict");
  if (host.shouldAutomaticallyCompact(sessionId)) {
    // An admitted compaction goes first. If there is none or it is rejected, the prompt goes on to
    // the scheduler.
    const compaction = host.enqueueAutomaticCompaction(sessionId);
    if (compaction && compaction.status !== "rejected") return answer("queued", "resource_conflict");
  }
  const id = submissionJobId(submissionId);
  // A repeat adds no second job, and the first keeps its operation id.
  if (host.registeredSubmissionJobs.has(id)) return answer("queued", "global_limit");
  const item = host.getSessionInbox(sessionId).get(submissionId);
  if (!item || !["queued", "steering", "claimed"].includes(item.status)) return answer("rejected", "queue_full");

  host.registeredSubmissionJobs.add(id);
  const admission = host.inferenceScheduler.enqueue({
    id,
    sessionId,
    submissionId,
    operationId,
    providerId: frozenRoute?.providerId ?? usualProviderId(host),
    ...submissionPriority(item),
    resource: resourceLeaseForProviderCall(session.workspacePath),
    retainSlotAfterRun: () => keepsSlot(host, job),
    run: (signal) => runAsJob(signal, () => runSubmissionJob(host, job, signal)),
  });
  // The id of a rejected job, left in the set, would block later registrations of the prompt.
  if (admission.status === "rejected") host.registeredSubmissionJobs.delete(id);
  return admission;
}

/** Takes a waiting prompt's job out of the scheduler; the prompt stays in its queue. */
export function withdrawSubmissionJob(host: CorvantaBackendHost, submissionId: string): void {
  const jobId = submissionJobId(submissionId);
  host.inferenceScheduler.cancel(jobId);
  host.registeredSubmissionJobs.delete(jobId);
}

/** The prompt's place among the scheduler's jobs. */
export function submissionPriority(item: SessionSubmissionSnapshot): {
  priority: JobPriority;
  prioritySequence: number;
} {
  // A queueOrder beats the delivery mode: 3 gives steer with 3, even for a plain prompt. Without
  // it, a plain prompt with enqueueSequence 7 gives submission with 7.
  if (typeof item.queueOrder === "number") return { priority: "steer", prioritySequence: item.queueOrder };
  return item.deliveryMode === "steer"
    ? { priority: "steer", prioritySequence: item.steerSequence ?? Number.MAX_SAFE_INTEGER }
    : { priority: "submission", prioritySequence: item.enqueueSequence };
}

function usualProviderId({ providerSettings }: CorvantaBackendHost): string {
  // Falls back from the active provider to the first enabled one.
  const provider = getActiveProvider(providerSettings) ?? providerSettings.providers.find(({ enabled }) => enabled);
  return provider?.id ?? "default";
}

function answer(status: JobAdmission["status"], reason: JobAdmission["reason"]): JobAdmission {
  return { status, reason, position: null };
}
