import { randomUUID } from "node:crypto";
import { setImmediate as nextTurn } from "node:timers/promises";
import type { FrozenProviderRoute } from "../../../shared/providers/frozen-provider-route.ts";
import type { SessionSubmissionSnapshot } from "../../../shared/session/queue/submission.ts";
import type { TurnFailure } from "../../../shared/session/turn-failure.ts";
import { errorMessage } from "../../../shared/text/error-message.ts";
import { executionAbortContext, executionContext } from "../../core/call-contexts.ts";
import { createFailureMessage } from "../../core/records/session-message.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { pauseFor, pauseTurn } from "../pause/pause-turn.ts";
import type { SettleStatus } from "../queue/session-inbox.ts";
import { pendingApprovalOf } from "../settlement/pending-approval.ts";
import { endOfWork, takeUpTurn } from "../settlement/turn-ends.ts";
import { changeSession } from "../state/live-session.ts";
import { newTurnId, submissionJobId } from "./agent-turn.ts";
import { runSessionOperation, runtimeOfSession } from "./session-operation.ts";
import { runInterruptibleSessionTask } from "./session-tasks.ts";

export interface SubmissionJob {
  sessionId: string;
  submissionId: string;
  operationId: string;
  /** Begins the ids of all queue changes that the job makes. */
  mutationIdPrefix: string;
  frozenRoute: FrozenProviderRoute | null;
}

/** What the scheduler starts: the prompt's turn, from the moment it leaves the queue until it is settled. */
export async function runSubmissionJob(
  host: CorvantaBackendHost,
  job: SubmissionJob,
  signal: AbortSignal,
): Promise<void> {
  const { sessionId, submissionId } = job;
  // A prompt that can't begin must not be dispatched again at once, or that would go on for ever. It can't while another
  // one of the session is in work, whose end resumes the queue.
  let resumesQueue = false;
  try {
    await runInterruptibleSessionTask(host, sessionId, (taskSignal) =>
      runtimeOfSession(host, sessionId).runExclusive(async () => {
        // The turn before may have paused since this job was registered; the prompt then stays queued.
        const mustWait = taskSignal.aborted || host.isSubmissionDispatchPaused(sessionId);
        const submission = mustWait ? null : takeUp(host, job);
        resumesQueue = mustWait || submission !== null;
        if (!submission) return;
        const status = await runTurnOf(host, job, submission, signal);
        // A disposed host leaves the prompt as it is, so that the next start finds an interrupted turn.
        if (taskSignal.reason !== "host_disposed") await settle(host, job, status);
      }),
    );
  } finally {
    host.registeredSubmissionJobs.delete(submissionJobId(submissionId));
    if (resumesQueue) host.resumePausedSessionQueue(sessionId);
  }
}

/** Brings the prompt to "running"; null when it isn't there for the job any more. */
function takeUp(host: CorvantaBackendHost, job: SubmissionJob) {
  const { sessionId, submissionId, operationId, mutationIdPrefix, frozenRoute } = job;
  const inbox = host.getSessionInbox(sessionId);
  // A fresh id for each step: for a known id the queue only returns its first result.
  const mutationId = (step: string) => `${mutationIdPrefix}:${step}:${randomUUID()}`;
  if (inbox.get(submissionId)?.status !== "claimed") {
    const operation = { operationId, turnMessageId: newTurnId(), frozenRoute };
    inbox.claim(submissionId, { mutationId: mutationId("claim"), ...operation });
  }
  if (inbox.get(submissionId)?.operationId !== operationId) return null;
  const running = inbox.markRunning(submissionId, mutationId("running"));
  return running.ok ? running.submission : null;
}

/** Runs the prompt's turn and returns how it ended. */
async function runTurnOf(
  host: CorvantaBackendHost,
  job: SubmissionJob,
  submission: SessionSubmissionSnapshot,
  signal: AbortSignal,
): Promise<SettleStatus> {
  const { sessionId, submissionId, operationId, frozenRoute } = job;
  const resumeCheckpoint = checkpointOf(host, submission);
  // A review that was discussed goes on in the turn that had asked.
  const turnMessageId = resumeCheckpoint?.turnMessageId ?? submission.turnMessageId ?? newTurnId();
  takeUpTurn(host, sessionId, turnMessageId);
  try {
    host.recordSessionQueueSnapshot(sessionId, host.getSessionInbox(sessionId).snapshot(), submissionId);
    // On disk before the turn begins: what it does must not be done again after a crash.
    await host.saved().catch(async (error: unknown) => {
      // An admission that shared the save takes its prompt back first.
      await nextTurn();
      throw error;
    });
    // Its admission may have failed, or its thread been deleted, meanwhile.
    if (host.sessionInboxes.get(sessionId)?.get(submissionId)?.status !== "running") return "cancelled";
    const response = await runSessionOperation(host, job, () => {
      // Or the outcome of the turn before would be taken for this one's.
      host.setRuntimeSummary("planning", { blockingReason: null });
      // The turn's own first event may be as late as the model's first byte.
      host.setRuntimeTurnMessageId(turnMessageId);
      host.publishSessionLifecycleProjection(sessionId, "The prompt has left the queue.", "Submission started");
      return host.runTurn(
        { ...submission, frozenRoute },
        { submissionId, operationId, turnMessageId, resumeCheckpoint },
      );
    });
    // Only the response that says that the thread is unavailable comes without a projection.
    if (!response.sessionLifecycleProjection) throw new Error(response.session.summary);
  } catch (error) {
    host.logDebugEvent("runtime_step", sessionId, {
      kind: "turn_failed",
      submissionId,
      operationId,
      error: `${error}`,
    });
    if (signal.aborted) return "cancelled";
    const pause = pauseFor(host, sessionId, error);
    if (pause) {
      await executionContext.run(sessionId, () => pauseTurn(host, job, pause));
      return "paused";
    }
    if (!executionAbortContext.getStore()?.aborted) showFailure(host, sessionId, turnMessageId, error);
    return "failed";
  }
  if (awaitsApproval(host, job) || host.pausedPromptSessions.has(sessionId)) return "paused";
  const runtime = host.sessionRuntimeRegistry.get(sessionId);
  return runtime ? endOfWork(runtime.getRuntimeSummary()) : "completed";
}

function showFailure(host: CorvantaBackendHost, sessionId: string, turnMessageId: string, error: unknown): void {
  const blockingReason = errorMessage(error);
  executionContext.run(sessionId, () => host.setRuntimeSummary("failed", { blockingReason }));
  const thread = host.sessions.get(sessionId)?.messages ?? [];
  // A turn that failed before its prompt was in the thread has no place there, and some have said themselves why they end.
  if (!thread.some(({ id }) => id === turnMessageId) || thread.at(-1)?.role === "assistant") return;
  const failure: TurnFailure = { code: "unexpected", reason: blockingReason };
  const message = createFailureMessage(failure, host.preferences.language);
  changeSession(host, sessionId, ({ messages }) => ({ messages: [...messages, message] }));
}

/** Where the turn was interrupted, when it is resumed. */
function checkpointOf(host: CorvantaBackendHost, { sessionId, submissionId, operationId }: SessionSubmissionSnapshot) {
  const checkpoint = host.toolLoopCheckpoints.get(sessionId);
  const isOwn =
    checkpoint?.status === "ready" &&
    checkpoint.submissionId === submissionId &&
    checkpoint.operationId === operationId;
  return isOwn ? checkpoint : undefined;
}

async function settle(host: CorvantaBackendHost, job: SubmissionJob, status: SettleStatus): Promise<void> {
  const { sessionId, submissionId, operationId, mutationIdPrefix } = job;
  // A user's pause, or the prompt that replaces a paused one, settles it in its own way.
  if (host.userPausedSessions.has(sessionId) || host.supersededPausedSubmissions.has(submissionId)) return;
  const mutationId = `${mutationIdPrefix}:settled:${randomUUID()}`;
  await host.settleSubmission(sessionId, { submissionId, status, mutationId, expectedOperationId: operationId });
}

function awaitsApproval(host: CorvantaBackendHost, { sessionId, submissionId, operationId }: SubmissionJob): boolean {
  const approval = pendingApprovalOf(host, sessionId);
  return approval?.submissionId === submissionId && approval.operationId === operationId;
}

/** True while the prompt's turn waits for an approval: it goes on in the slot that it had. */
export function keepsSlot(host: CorvantaBackendHost, job: SubmissionJob): boolean {
  const item = host.sessionInboxes.get(job.sessionId)?.get(job.submissionId);
  return item?.status === "paused" && item.operationId === job.operationId && awaitsApproval(host, job);
}
