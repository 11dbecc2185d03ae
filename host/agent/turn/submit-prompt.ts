import type { ApprovalRequest } from "../../../shared/approvals/approval-request.ts";
import type { RuntimeState } from "../../../shared/session/progress/runtime-summary.ts";
import type { SessionResponse } from "../../../shared/session/session-response.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import type { PromptSubmission, TurnOptions } from "../../sessions/admission/agent-turn.ts";
import { pauseFor, pauseTurn } from "../../sessions/pause/pause-turn.ts";
import { endOfWork, recordTurnEnd } from "../../sessions/settlement/turn-ends.ts";
import { currentResponse } from "../../sessions/state/live-session.ts";
import type { ExpertPreparation } from "../../skills/experts/preparation/preparation-record.ts";
import { consumeCheckpointOfEndedTurn } from "../loop/loop-checkpoints.ts";
import { expertMarker } from "./expert-turn.ts";
import { submitPromptForHostCore } from "./fresh-turn.ts";
import { internalTurnOf } from "./preparation/prepare-turn.ts";
import { resumeToolLoopForHost } from "./resuming/resume-turn.ts";
import { type TurnOwner, turnOwner } from "./turn-record.ts";

/** Runs one admitted prompt as a turn: from its start, or from the checkpoint at which it was interrupted. */
export function submitPromptForHost(
  host: CorvantaBackendHost,
  submission: PromptSubmission,
  options: TurnOptions,
): Promise<SessionResponse> {
  const { turnMessageId } = options.resumeCheckpoint ?? internalTurnOf(submission) ?? options;
  const owner = turnOwner(submission.sessionId, turnMessageId, options);
  return runAndEndTurn(host, submission, owner, () => startOrResume(host, submission, { ...options, turnMessageId }));
}

async function runAndEndTurn(
  host: CorvantaBackendHost,
  submission: PromptSubmission,
  owner: TurnOwner,
  run: () => Promise<SessionResponse>,
): Promise<SessionResponse> {
  const markExpertMessages = expertMarker(host, submission, owner.turnMessageId);
  try {
    const response = await run();
    await host.waitForSessionResume(owner.sessionId);
    if (!host.pausedPromptSessions.has(owner.sessionId)) settleSkillTaskOf(host, owner, skillTaskState(response));
    await consumeCheckpointOfEndedTurn(host, owner);
    const messages = markExpertMessages();
    return messages ? { ...response, session: { ...response.session, messages } } : response;
  } catch (error) {
    const pause = pauseFor(host, owner.sessionId, error);
    if (pause) return await pauseTurn(host, owner, pause);
    // The user's pause keeps the turn as it is, for its resume.
    if (!host.userPausedSessions.has(owner.sessionId)) failTurn(host, owner);
    throw error;
  } finally {
    markExpertMessages();
  }
}

async function startOrResume(
  host: CorvantaBackendHost,
  submission: PromptSubmission,
  options: TurnOptions,
): Promise<SessionResponse> {
  const { resumeCheckpoint: checkpoint, turnMessageId } = options;
  if (!checkpoint) {
    host.beginSkillTask(submission, turnMessageId);
    const prepared = await host.prepareExpertSubmission(submission, options);
    if (prepared) return prepared;
  }
  const run = () =>
    checkpoint ? resumeToolLoopForHost(host, checkpoint) : submitPromptForHostCore(host, submission, options);
  const review = submission.reviewContinuation && host.sessions.get(submission.sessionId)?.contentReview;
  return review ? answerAboutReview(host, review, run) : run();
}

/** A staged review steps aside for a message about it, and waits for its decision again afterwards. */
async function answerAboutReview(
  host: CorvantaBackendHost,
  review: ApprovalRequest,
  run: () => Promise<SessionResponse>,
): Promise<SessionResponse> {
  const { sessionId } = review;
  try {
    const { pendingApproval, runtimeSummary } = await run();
    // The prompt stays unsettled while the review waits again, but its turn is over.
    if (!pendingApproval) recordTurnEnd(host, sessionId, endOfWork(runtimeSummary));
  } catch (error) {
    // A turn that is to be resumed could not go on behind a pending approval.
    const isInterrupted = host.disposed || host.userPausedSessions.has(sessionId) || pauseFor(host, sessionId, error);
    if (!isInterrupted) host.restoreContentReviewApproval(review);
    throw error;
  }
  host.restoreContentReviewApproval(review);
  return currentResponse(host, sessionId);
}

function skillTaskState({ promptCorvantaRevision, runtimeSummary }: SessionResponse): RuntimeState {
  if (!promptCorvantaRevision) return runtimeSummary.state;
  return promptCorvantaRevision.kind === "proposal" ? "completed" : "failed";
}

function settleSkillTaskOf(host: CorvantaBackendHost, owner: TurnOwner, state: RuntimeState, forced?: "failed"): void {
  const { sessionId, turnMessageId } = owner;
  host.settleSkillTask(sessionId, turnMessageId, state, host.cancelledSessions.has(sessionId) ? "cancelled" : forced);
}

function failTurn(host: CorvantaBackendHost, owner: TurnOwner): void {
  // The next start finds an interrupted turn.
  if (host.disposed) return;
  settleSkillTaskOf(host, owner, "failed", "failed");
  host.setRuntimeTurnMessageId(null);
}

/** Runs the turn that waited until its expert's skills were installed. */
export function continuePreparedPromptForHost(
  host: CorvantaBackendHost,
  preparation: ExpertPreparation,
): Promise<SessionResponse> {
  const { sessionId, submissionId, operationId, turnMessageId, submission } = preparation;
  const current = host.expertPreparations.get(sessionId);
  if (current?.id !== preparation.id || current.state !== "ready") throw new Error("EXPERT_PREPARATION_STALE");

  const session = host.sessions.get(sessionId);
  const hasPrompt = session?.messages.some(({ id, role }) => id === turnMessageId && role === "user");
  if (!hasPrompt || session?.workspacePath !== preparation.workspacePath) {
    throw new Error("EXPERT_PREPARATION_OWNER_UNAVAILABLE");
  }
  host.validateExpertSelection(submission.expertContext);
  const owner = { sessionId, submissionId, operationId, turnMessageId };
  return runAndEndTurn(host, submission, owner, () =>
    submitPromptForHostCore(host, structuredClone(submission), owner),
  );
}
