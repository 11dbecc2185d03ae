// The job that takes an approved preparation over under a new operation: after a restart, or for a retry.
import type { SessionResponse } from "../../../shared/session/session-response.ts";
import { executionContext } from "../../core/call-contexts.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { newOperationId, submissionJobId } from "../../sessions/admission/agent-turn.ts";
import { runAsJob } from "../../sessions/admission/register-submission-job.ts";
import {
  runSessionOperation,
  runtimeOfSession,
  type SessionOperation,
} from "../../sessions/admission/session-operation.ts";
import { keepsSlot } from "../../sessions/admission/submission-job.ts";
import { endPromptPause } from "../../sessions/pause/restart-submission.ts";
import type { SettleStatus } from "../../sessions/queue/session-inbox.ts";
import type { JobAdmission } from "../../sessions/scheduler/inference-job.ts";
import { resourceLeaseForProviderCall } from "../../sessions/scheduler/resource-leases.ts";
import { pendingApprovalOf } from "../../sessions/settlement/pending-approval.ts";
import { takeUpTurn } from "../../sessions/settlement/turn-ends.ts";
import { installAndContinueExpertPreparation, turnIsWaiting } from "./install-and-continue.ts";
import { type ExpertPreparation, isUnderWay } from "./preparation/preparation-record.ts";
import { changePreparation, livePreparation } from "./preparation/preparation-state.ts";

/**
 * Holds two operations: its own operationId is the new one, while the preparation inside still
 * carries the one it takes over from. The claim and the staleness check need the old id, settling
 * needs the new one.
 */
interface Recovery extends SessionOperation {
  /** As it was when the job was registered. */
  preparation: ExpertPreparation;
  /**
   * Contains the preparation's id and the new operation's. Suffixes such as ":running" or
   * ":completed" tell the steps of one job apart, and another recovery gets ids of its own.
   */
  mutationIdPrefix: string;
}

export const providerIdOf = ({ submission }: ExpertPreparation): string =>
  submission.frozenRoute?.providerId ?? "default";

/**
 * True while a job for the prompt is registered, an approval is pending or the session is paused
 * by the user or for compaction. Starting a recovery then would compete with whatever holds the
 * session.
 */
export function isRecoveryHeld(host: CorvantaBackendHost, { sessionId, submissionId }: ExpertPreparation): boolean {
  return (
    host.registeredSubmissionJobs.has(submissionJobId(submissionId)) ||
    pendingApprovalOf(host, sessionId) !== null ||
    host.userPausedSessions.has(sessionId) ||
    host.compactionPausedSessions.has(sessionId)
  );
}

/** A preparation whose job the scheduler rejects has failed. */
export function registerExpertPreparationRecovery(
  host: CorvantaBackendHost,
  preparation: ExpertPreparation,
  operationId = newOperationId(),
): JobAdmission {
  const { sessionId, submissionId, workspacePath, submission } = preparation;
  // Nothing is enqueued in this case, although the status says "queued"; the null position goes
  // with that. The record stays as it is, so a later call can try again.
  if (!host.sessions.has(sessionId) || isRecoveryHeld(host, preparation)) {
    return { status: "queued", reason: "resource_conflict", position: null };
  }
  const id = submissionJobId(submissionId);
  const owner = { sessionId, submissionId, operationId };
  const mutationIdPrefix = `expert-recovery:${preparation.id}:${operationId}`;
  const job: Recovery = { ...owner, frozenRoute: submission.frozenRoute, preparation, mutationIdPrefix };
  // Added before enqueueing, so that a second registration for the same prompt is turned away by
  // isRecoveryHeld.
  host.registeredSubmissionJobs.add(id);
  const admission = host.inferenceScheduler.enqueue({
    id,
    ...owner,
    providerId: providerIdOf(preparation),
    priority: "steer",
    resource: resourceLeaseForProviderCall(workspacePath),
    retainSlotAfterRun: () => keepsSlot(host, job),
    run: (signal) => runAsJob(signal, () => runRecoveryJob(host, job)),
  });
  // Without removing the id, isRecoveryHeld would stay true for this prompt and block later
  // attempts.
  if (admission.status === "rejected") {
    host.registeredSubmissionJobs.delete(id);
    changePreparation(host, preparation, { state: "failed" });
  }
  return admission;
}

async function runRecoveryJob(host: CorvantaBackendHost, job: Recovery): Promise<void> {
  const { sessionId, submissionId, preparation } = job;
  try {
    await host.runInterruptibleSessionTask(sessionId, (signal) =>
      runtimeOfSession(host, sessionId).runExclusive(async () => {
        // The signal may have fired while this waited for exclusive use of the session's runtime.
        signal.throwIfAborted();
        const live = livePreparation(host, preparation);
        // The record may have changed since the job was registered. If it was replaced, taken over
        // by another operation, cancelled or already started its model call, the job ends quietly
        // and touches nothing.
        if (live?.operationId !== preparation.operationId || !isUnderWay(live)) return;
        if (claimSubmission(host, job)) return runAndSettle(host, job, signal);
        // Or it would hold the session's queue for ever.
        changePreparation(host, preparation, { state: "failed" });
        throw new Error("EXPERT_PREPARATION_RESUME_CONFLICT");
      }),
    );
  } finally {
    // Runs on every way out, the quiet return included. The id goes first, so that the resumed
    // queue doesn't find this finished job still holding the prompt.
    host.registeredSubmissionJobs.delete(submissionJobId(submissionId));
    if (!host.disposed) host.resumePausedSessionQueue(sessionId);
  }
}

/** Returns false if somebody else has taken the prompt up, or ended it. */
function claimSubmission(host: CorvantaBackendHost, job: Recovery): boolean {
  const { sessionId, submissionId, operationId, preparation, mutationIdPrefix: mutationId } = job;
  const inbox = host.getSessionInbox(sessionId);
  // The prompt isn't in the inbox, so there is no entry to claim. It is registered as a direct
  // turn under the new operation, with a clone that keeps the record's copy untouched.
  if (!inbox.get(submissionId)) {
    const { submission, turnMessageId } = preparation;
    host.directPromptTurns.set(sessionId, {
      submission: structuredClone(submission),
      submissionId,
      operationId,
      turnMessageId,
    });
    return true;
  }
  // The inbox resumes the prompt only if the old operation still owns it, and hands it to the new
  // one. The second step isn't tried when the first fails, and the snapshot is recorded when both
  // succeed.
  const isClaimed =
    inbox.resumePaused(submissionId, { mutationId, expectedOperationId: preparation.operationId, operationId }).ok &&
    inbox.markRunning(submissionId, `${mutationId}:running`).ok;
  if (isClaimed) host.recordSessionQueueSnapshot(sessionId, inbox.snapshot(), submissionId);
  return isClaimed;
}

async function runAndSettle(host: CorvantaBackendHost, job: Recovery, signal: AbortSignal): Promise<void> {
  const { sessionId, preparation } = job;
  try {
    const { state } = (await runSessionOperation(host, job, () => takeOver(host, job))).runtimeSummary;
    host.settleSkillTask(sessionId, preparation.turnMessageId, state);
    // The turn can return while it still waits for something, such as an approval. It is settled
    // as paused then, so that its prompt isn't closed too early.
    if (turnIsWaiting(host, sessionId)) await settle(host, job, "paused");
    else await settle(host, job, state === "failed" ? "failed" : "completed");
  } catch (error) {
    // The next start, or the user's pause, keeps the prompt for a resume.
    if (host.disposed || host.userPausedSessions.has(sessionId)) return;
    const status = signal.aborted ? "cancelled" : "failed";
    // Read again because the run has moved the record on since the job was registered. A record
    // that reached the model or has ended keeps its state; one still installing or ready becomes
    // cancelled or failed.
    const live = livePreparation(host, preparation);
    if (live && isUnderWay(live)) changePreparation(host, preparation, { state: status });
    host.settleSkillTask(sessionId, preparation.turnMessageId, "failed", status);
    executionContext.run(sessionId, () => host.setRuntimeTurnMessageId(null));
    await settle(host, job, status);
    throw error;
  }
}

function takeOver(
  host: CorvantaBackendHost,
  { sessionId, operationId, preparation }: Recovery,
): Promise<SessionResponse> {
  // The state goes back to "installing" even if it was "ready", so the installation step runs
  // again. The attempt stays the same, and with it the request ids, so packages already installed
  // can replay their receipts.
  const takeover = { parentOperationId: preparation.operationId, operationId, state: "installing" } as const;
  changePreparation(host, preparation, takeover);
  // A start holds the queue behind every interrupted turn.
  endPromptPause(host, sessionId);
  takeUpTurn(host, sessionId, preparation.turnMessageId);
  runtimeOfSession(host, sessionId).setTurnContext({ turnMessageId: preparation.turnMessageId, toolGroupId: null });
  host.setRuntimeSummary("executing", { blockingReason: null });
  // The record is put together here from the job's copy and the takeover, since changePreparation
  // returns nothing.
  return installAndContinueExpertPreparation(host, { ...preparation, ...takeover }, preparation.approvalId ?? "");
}

async function settle(host: CorvantaBackendHost, job: Recovery, status: SettleStatus): Promise<void> {
  const { sessionId, submissionId, operationId: expectedOperationId, mutationIdPrefix } = job;
  // A paused turn keeps its direct prompt for when it goes on; any other outcome is final.
  if (status !== "paused") host.directPromptTurns.delete(sessionId);
  const mutationId = `${mutationIdPrefix}:${status}`;
  await host.settleSubmission(sessionId, { submissionId, status, mutationId, expectedOperationId });
}
