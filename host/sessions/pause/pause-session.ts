/*
 * Pauses a session in the way its current work allows: a generation with its own cancel function
 * is just cancelled, an open permission question is kept as it stands, and a running turn is
 * aborted and settled as paused. The steps share one pause record in `host.userPausedSessions`.
 * For a turn it is stored before anything is aborted and confirmed only after the work has ended
 * and been settled. Both kinds of pause finish in announcePause, which publishes the state and
 * waits until it is saved.
 */
import type { ApprovalRequest } from "../../../shared/approvals/approval-request.ts";
import { isNonBlank } from "../../../shared/rules.ts";
import { activeStatuses } from "../../../shared/session/queue/submission-rules.ts";
import type { SessionResponse } from "../../../shared/session/session-response.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { submissionJobId } from "../admission/agent-turn.ts";
import { runtimeOfSession } from "../admission/session-operation.ts";
import { pendingApprovalOf } from "../settlement/pending-approval.ts";
import { recordTurnEnd } from "../settlement/turn-ends.ts";
import { createUserPause, type UserPauseRecord } from "../settlement/user-pause.ts";
import { availableSession, currentResponse } from "../state/live-session.ts";
import { hasLiveTaskChain, isSessionRunning } from "../threads/running-sessions.ts";

/** The reason with which a pause aborts the session's work. */
export class UserPausedProviderRequestError extends Error {
  override readonly name = "UserPausedProviderRequestError";

  constructor() {
    super("The user paused the task.");
  }
}

/** Stops the session's work and keeps it for a resume. Returns once the running turn has exited. */
export async function pauseSession(host: CorvantaBackendHost, sessionId: string): Promise<SessionResponse> {
  const session = availableSession(host, sessionId);
  const cancelTask = host.imageToUiTaskCancels.get(sessionId);
  if (cancelTask) {
    // A generation can't be resumed: its thread tells that it was cancelled.
    cancelTask();
    return currentResponse(host, sessionId);
  }
  const earlierPause = host.userPausedSessions.get(sessionId);
  const approval = pendingApprovalOf(host, sessionId);
  // Only command and file permissions count. An approval of another kind, such as a deck stage,
  // goes by whether work is running or queued.
  const awaitsPermission = approval?.commandPermission ?? approval?.filePermission;

  // A second stop joins the first and aborts nothing again.
  if (earlierPause) await earlierPause.stopped;
  else if (approval && awaitsPermission && !host.approvalContinuationsBySession.has(sessionId)) {
    // Nothing is aborted on this path, so it is closed once a continuation of an approval is under
    // way; that one is stopped like any turn.
    await pauseAtApproval(host, approval);
  } else if (isSessionRunning(host, session) || host.getSessionInbox(sessionId).snapshot().queuedCount > 0) {
    // Asked before the stop, because the aborted compaction may be gone from the map afterwards.
    const wasOnlyCompacting = isOnlyCompacting(host, sessionId);
    await stopTurn(host, sessionId);
    // The stage of a deck that was cut off asks again, which leaves nothing to resume.
    const asksAgain = pendingApprovalOf(host, sessionId)?.kind === "ppt_stage";
    // If only a compaction was stopped, no turn is left to continue, so the pause is lifted at
    // once and a queued prompt isn't left waiting.
    if (wasOnlyCompacting || asksAgain) return host.resumeSession(sessionId);
  }
  return currentResponse(host, sessionId);
}

function isOnlyCompacting(host: CorvantaBackendHost, sessionId: string): boolean {
  const { items } = host.getSessionInbox(sessionId).snapshot();
  // Either sign is enough to count as a turn: an active item in the inbox or a live task chain.
  const hasTurn = items.some(({ status }) => activeStatuses.includes(status)) || hasLiveTaskChain(host, sessionId);
  return host.pendingCompactionsBySession.has(sessionId) && !hasTurn;
}

/** Nothing runs, so the pause holds at once; the approval stays pending. */
async function pauseAtApproval(host: CorvantaBackendHost, approval: ApprovalRequest): Promise<void> {
  const { sessionId, submissionId = null, operationId = null } = approval;
  const pause = createUserPause({ submissionId, operationId });
  host.userPausedSessions.set(sessionId, pause);
  // Keeps queued prompts from starting while the question is open.
  host.pauseQueuedInferenceJobsForApproval(sessionId);
  runtimeOfSession(host, sessionId).setPauseReason("user_pause", { submissionId, operationId });
  await announcePause(host, sessionId, pause, "Command approval is paused until the task resumes.");
}

async function stopTurn(host: CorvantaBackendHost, sessionId: string): Promise<void> {
  const stopping = Promise.withResolvers<void>();
  // The ids are collected before the abort, since the turn may clear them on its way out.
  const pause = createUserPause(workToPause(host, sessionId), stopping.promise);
  // Stored before the abort, so code that runs while the work ends can already see that the user
  // paused it.
  host.userPausedSessions.set(sessionId, pause);
  try {
    host.publishSessionLifecycleProjection(sessionId, "Waiting for the current turn to exit.", "Stopping task");
    await abortWork(host, sessionId, pause.submissionId);
    // The session may have been deleted meanwhile, which ends its pause.
    if (host.userPausedSessions.get(sessionId) === pause) await confirmPause(host, sessionId, pause);
  } finally {
    // Runs after a failure too. Otherwise a later pauseSession would wait for `stopped` forever.
    stopping.resolve();
  }
}

/**
 * Finds the turn that the pause belongs to. The ids the host holds for the session come first,
 * then a claimed or running item, then an approval continuation, then the latest paused item. If
 * none gives an id it is null, and confirmPause settles nothing.
 */
function workToPause(host: CorvantaBackendHost, sessionId: string) {
  const { items } = host.getSessionInbox(sessionId).snapshot();
  const inWork =
    items.find(({ status }) => status === "claimed" || status === "running") ??
    host.approvalContinuationsBySession.get(sessionId) ??
    items.findLast(({ status }) => status === "paused");
  return {
    submissionId: host.submissionIdBySession.get(sessionId) ?? inWork?.submissionId ?? null,
    operationId: host.operationIdBySession.get(sessionId) ?? inWork?.operationId ?? null,
  };
}

/** Returns when all that was aborted has ended. */
async function abortWork(host: CorvantaBackendHost, sessionId: string, submissionId: string | null): Promise<void> {
  // A copy, because tasks may leave the set as they end and their `settled` promises are still
  // needed below.
  const tasks = [...(host.interruptibleSessionTasks.get(sessionId) ?? [])];
  const controllers = [
    ...tasks.map(({ controller }) => controller),
    ...(host.providerCompletionOwnersBySession.get(sessionId) ?? []),
    host.providerRequestAbortBySession.get(sessionId),
  ];
  // Before the jobs are cancelled, whose own abort gives no reason.
  for (const controller of controllers) controller?.abort(new UserPausedProviderRequestError());

  // Comes before the cancelling, so that the end of the current job doesn't let the next prompt
  // start.
  host.pauseQueuedInferenceJobsForApproval(sessionId);
  // Either id can be absent, and the filter below drops it. The second belongs to a direct turn
  // that was resumed as a job.
  const jobIds = [submissionId && submissionJobId(submissionId), host.directPromptTurns.get(sessionId)?.resumeJobId];
  const jobsEnded = jobIds.filter(isNonBlank).map(async (jobId) => {
    // A controller keeps the reason of its first abort, so this can't replace the one given above.
    host.inferenceScheduler.cancel(jobId);
    // The job stays registered until it has really ended.
    await host.inferenceScheduler.waitForJob(jobId);
    host.registeredSubmissionJobs.delete(jobId);
  });
  await Promise.all([...jobsEnded, ...tasks.map(({ settled }) => settled)]);
}

async function confirmPause(host: CorvantaBackendHost, sessionId: string, pause: UserPauseRecord): Promise<void> {
  const { submissionId, operationId } = pause;
  // Settling names the operation it expects, so it needs both ids.
  if (submissionId && operationId) {
    // Built from the turn alone: submission s1 with operation o1 gives `user-pause:s1:o1` each
    // time.
    const mutationId = `user-pause:${submissionId}:${operationId}`;
    await host.settleSubmission(sessionId, {
      submissionId,
      status: "paused",
      mutationId,
      expectedOperationId: operationId,
    });
  }
  // The session can be deleted while the settlement is awaited, and then there is no state left to
  // mark.
  if (!host.sessions.has(sessionId)) return;
  pause.confirmed = true;
  host.flushUserPauseStreams(sessionId);

  const runtime = runtimeOfSession(host, sessionId);
  // Read before the operation is released, while the runtime still shows what the turn was waiting
  // for. A turn stopped at a file access question is marked as one whose prompt can't be
  // restarted.
  const canRestartPrompt = runtime.getPendingApprovalKind() !== "file_access";
  if (operationId) runtime.releaseOperation(operationId);
  runtime.setPhase("paused");
  runtime.setPauseReason("user_pause", { submissionId, operationId, canRestartPrompt });
  await announcePause(host, sessionId, pause, "The current turn has exited.");
}

async function announcePause(
  host: CorvantaBackendHost,
  sessionId: string,
  { submissionId, operationId }: UserPauseRecord,
  detail: string,
): Promise<void> {
  host.syncSessionRuntimeDraft(sessionId, runtimeOfSession(host, sessionId));
  recordTurnEnd(host, sessionId, "paused");
  host.logDebugEvent("runtime_step", sessionId, {
    kind: "session_paused",
    reason: "user_pause",
    operationId,
    submissionId,
  });
  host.publishSessionLifecycleProjection(sessionId, detail, "Task paused");
  // Awaited, so pauseSession returns only after the save that records the pause.
  await host.saved();
}
