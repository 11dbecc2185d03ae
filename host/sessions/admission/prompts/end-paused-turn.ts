import type { SessionSubmissionSnapshot } from "../../../../shared/session/queue/submission.ts";
import { activeStatuses } from "../../../../shared/session/queue/submission-rules.ts";
import { executionContext } from "../../../core/call-contexts.ts";
import { getLatestUserTurnMessageId } from "../../../core/records/session-message.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import { dropInterruptedIntent } from "../../pause/continuation-check.ts";
import { endPromptPause } from "../../pause/restart-submission.ts";
import type { SettleStatus } from "../../queue/session-inbox.ts";
import { recordTurnEnd } from "../../settlement/turn-ends.ts";
import { submissionJobId } from "../agent-turn.ts";
import { requireSession } from "../session-operation.ts";
import { recordPartialAnswer } from "./partial-answer.ts";

/** Ends the turn that the user has paused, since a new prompt takes its place. False when there is no pause to end. */
export async function endPausedTurnForNewPrompt(host: CorvantaBackendHost, sessionId: string): Promise<boolean> {
  if (host.compactionPausedSessions.has(sessionId)) host.endCompactionPause(sessionId);
  const pause = host.userPausedSessions.get(sessionId);
  if (!pause) return endInterruptedTurn(host, sessionId);
  await pause.stopped;
  // During each wait the user may resume or delete the session.
  const givesWay = () => host.userPausedSessions.get(sessionId) === pause;
  if (!givesWay()) return false;
  const submission = submissionInWork(host, sessionId, pause.submissionId);
  await prepareToEnd(host, submission);
  if (!givesWay()) return false;

  const directTurn = host.directPromptTurns.get(sessionId);
  host.directPromptTurns.delete(sessionId);
  if (submission) host.supersededPausedSubmissions.add(submission.submissionId);
  for (const owner of host.providerCompletionOwnersBySession.get(sessionId) ?? []) owner.abort("new-turn");
  host.providerRequestAbortBySession.get(sessionId)?.abort("new-turn");
  host.releaseUserPause(sessionId, true);
  // The user may have stopped what a restart had interrupted before.
  endPromptPause(host, sessionId);
  recordTurnEnd(host, sessionId, hasAnswered(host, sessionId) ? "completed" : "stopped");
  if (submission) {
    host.withdrawApprovalOf(sessionId, submission.submissionId);
    await endSubmission(host, submission, "completed");
  }
  const turnMessageId = submission?.turnMessageId ?? directTurn?.turnMessageId;
  if (turnMessageId) endLeftovers(host, sessionId, turnMessageId);
  return true;
}

/** A stop that came behind the answer has cut nothing. */
function hasAnswered(host: CorvantaBackendHost, sessionId: string): boolean {
  const { messages, turnElapsedMs } = requireSession(host, sessionId);
  const turn = getLatestUserTurnMessageId({ messages });
  return turnElapsedMs[turn ?? ""] !== undefined && messages.at(-1)?.role === "assistant";
}

/** A turn that a restart or a failed model call interrupted gives way too, or the new prompt would wait for ever. */
async function endInterruptedTurn(host: CorvantaBackendHost, sessionId: string): Promise<boolean> {
  const givesWay = () => host.pausedPromptSessions.has(sessionId);
  if (!givesWay()) return false;
  const submission = submissionInWork(host, sessionId, null);
  await prepareToEnd(host, submission);
  if (!givesWay()) return false;

  recordTurnEnd(host, sessionId, "failed");
  if (submission) await endSubmission(host, submission, "failed");
  if (submission?.turnMessageId) endLeftovers(host, sessionId, submission.turnMessageId);
  host.sessionRuntimeRegistry.get(sessionId)?.setPauseReason(null);
  host.pausedPromptSessions.delete(sessionId);
  host.resumePausedSessionQueue(sessionId);
  return true;
}

/**
 * Ends a turn that a restart cut off, and that has nothing to go on with. Prompts behind it still wait for Resume. Returns
 * false if there is no such turn.
 */
export async function settleInterruptedTurn(
  host: CorvantaBackendHost,
  sessionId: string,
  isMeant: (submission: SessionSubmissionSnapshot) => boolean,
  status: "completed" | "failed",
): Promise<boolean> {
  // A pause with a reason, as by the user or a failed model call, is the user's to end.
  const hasReason = host.sessionRuntimeRegistry.get(sessionId)?.snapshot().pauseReason;
  if (!host.pausedPromptSessions.has(sessionId) || hasReason) return false;
  const submission = submissionInWork(host, sessionId, null);
  if (submission?.status !== "paused" || !isMeant(submission)) return false;

  await endSubmission(host, submission, status);
  dropInterruptedIntent(host, sessionId);
  const { items } = host.getSessionInbox(sessionId).snapshot();
  if (!items.some(({ status }) => activeStatuses.includes(status))) endPromptPause(host, sessionId);
  return true;
}

/** On a full disk this throws before anything has ended: the new prompt is refused, and the turn can still be resumed. */
async function prepareToEnd(host: CorvantaBackendHost, submission?: SessionSubmissionSnapshot): Promise<void> {
  await host.saved();
  if (!submission?.turnMessageId || !host.sessions.has(submission.sessionId)) return;
  // A turn that was stopped before it began has its prompt neither in the thread nor in the history.
  const { sessionId, turnMessageId, prompt, displayPrompt = prompt, attachments } = submission;
  host.showPrompt({ sessionId, turnMessageId }, submission, attachments);
  await host.recordTurnInput(sessionId, turnMessageId, displayPrompt, attachments);
  recordPartialAnswer(host, sessionId, turnMessageId);
}

function submissionInWork(
  host: CorvantaBackendHost,
  sessionId: string,
  pausedId: string | null,
): SessionSubmissionSnapshot | undefined {
  const inWork = host
    .getSessionInbox(sessionId)
    .snapshot()
    .items.filter(({ status }) => status === "claimed" || status === "running" || status === "paused");
  const currentId = pausedId ?? host.submissionIdBySession.get(sessionId);
  return inWork.find(({ submissionId }) => submissionId === currentId) ?? inWork.at(-1);
}

async function endSubmission(
  host: CorvantaBackendHost,
  submission: SessionSubmissionSnapshot,
  status: SettleStatus,
): Promise<void> {
  const { sessionId, submissionId, operationId } = submission;
  const jobId = submissionJobId(submissionId);
  try {
    host.inferenceScheduler.cancel(jobId);
    await host.inferenceScheduler.waitForJob(jobId);
    host.registeredSubmissionJobs.delete(jobId);
    host.cancelExpertPreparation(sessionId, submission);
    await host.settleSubmission(sessionId, {
      submissionId,
      status,
      mutationId: `new-turn:${submissionId}:${status}`,
      expectedOperationId: operationId ?? undefined,
    });
  } finally {
    host.supersededPausedSubmissions.delete(submissionId);
  }
}

function endLeftovers(host: CorvantaBackendHost, sessionId: string, turnMessageId: string): void {
  dropInterruptedIntent(host, sessionId);
  const steps = host.sessionRuntimeRegistry.get(sessionId)?.getRuntimeSteps() ?? [];
  executionContext.run(sessionId, () => {
    for (const { id, kind, status, agentRole, ...step } of steps) {
      if (status !== "active" || step.turnMessageId !== turnMessageId) continue;
      const detail = "A new user turn replaced the paused turn.";
      host.pushRuntimeStepWithId(id, kind, "Paused turn ended", detail, "done", agentRole);
    }
  });
}
