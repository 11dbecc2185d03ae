/*
 * Brings an interrupted turn back from its checkpoint. `resumeToolLoopForHost` checks that the
 * checkpoint still fits its session, then either settles an answer that was already complete or
 * has `restoreTurn` rebuild the turn and sends the saved next request to the model. The reply
 * enters the same tool loop as in a turn that was never interrupted. `restoreTurn` also serves the
 * continuation after an approved action, which passes the policy context of its approval.
 */
import type { ToolLoopCheckpoint, ToolPolicyContext } from "../../../../shared/agent/tool-records.ts";
import type { SessionResponse } from "../../../../shared/session/session-response.ts";
import { TurnEvidenceLedger } from "../../../context/evidence/ledger.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import { syncPptCorvantaChain } from "../../../permissions/reviews/ppt-workflow.ts";
import { answerToGoOnWith } from "../../../sessions/admission/prompts/partial-answer.ts";
import { availableSession, currentResponse } from "../../../sessions/state/live-session.ts";
import { requestToolLoopContinuation } from "../../loop/ask-model.ts";
import { type LoopingTurn, type ResumableCheckpoint, restoreLoopState } from "../../loop/loop-state.ts";
import { continueProviderToolLoopForHost } from "../../loop/tool-loop.ts";
import type { TurnOwner } from "../turn-record.ts";

/** Goes on with an interrupted turn at its next model call; no tool that it has finished runs again. */
export async function resumeToolLoopForHost(
  host: CorvantaBackendHost,
  checkpoint: ToolLoopCheckpoint,
): Promise<SessionResponse> {
  const { sessionId, turnMessageId, resumeState } = checkpoint;
  const session = host.sessions.get(sessionId);
  // One comparison covers both a session that is gone and one that now has another workspace: the
  // saved calls and evidence belong to the old path.
  if (!resumeState || session?.workspacePath !== checkpoint.workspacePath) {
    throw new Error("Tool-loop resume owner is unavailable.");
  }
  // The id alone isn't enough: the message must also be the user's. Only an internal turn may go
  // on without one.
  const question = session.messages.findLast(({ id, role }) => id === turnMessageId && role === "user");
  if (question?.expertContext) await host.verifyExpertDependencyFacts(sessionId, turnMessageId, question.expertContext);
  if (!question && !resumeState.frame.internalTurn) throw new Error("Tool-loop resume has no original user turn.");
  // Stands before the runtime is touched and the model is called: an answer completed since the
  // checkpoint was made is kept, not asked for a second time.
  if (hasFinishedAnswer(host, checkpoint, checkpoint.createdAt)) return recoverFinishedAnswer(host, checkpoint);

  host.setRuntimeTurnMessageId(turnMessageId);
  host.activeLocalActionIntent = null;
  host.activeLocalActionSessionId = null;
  host.setRuntimeSummary("executing", {
    currentPhase: "Resuming tool-loop continuation",
    nextStep: "Continue from the saved tool batch.",
    blockingReason: null,
    verificationStatus: "pending",
  });
  if (resumeState.pptOutlineGeneration) host.activatePptCorvantaWorkflow(sessionId, turnMessageId, true);

  // The check above has ruled out a missing `resumeState`; naming it again gives the checkpoint
  // the type that `restoreTurn` demands.
  const turn = await restoreTurn(host, { ...checkpoint, resumeState });
  // Only this path passes on an answer to go on with; the continuation after an action asks
  // without one.
  const reply = await requestToolLoopContinuation(host, turn, resumeState.nextRequest, answerToGoOnWith(host, turn));
  return continueProviderToolLoopForHost(host, turn, reply);
}

/** Rebuilds a turn and its loop from a checkpoint. */
export async function restoreTurn(
  host: CorvantaBackendHost,
  checkpoint: ResumableCheckpoint,
  policyContext?: ToolPolicyContext,
): Promise<LoopingTurn> {
  const { sessionId, submissionId, operationId, turnMessageId, prompt, workspacePath, frozenRoute } = checkpoint;
  const { frame, submitStartedAt, evidenceSnapshot, fetchUrl403Domains } = checkpoint.resumeState;
  // Hydrated before the prompt context is built, so that the context and the returned turn share
  // one ledger.
  const evidenceLedger = evidenceSnapshot && TurnEvidenceLedger.hydrate(evidenceSnapshot, workspacePath);
  const providerPromptContext = await host.buildProviderPromptContext(sessionId, {
    prompt: frame.providerPromptWithStagePreflight,
    attachments: frame.promptAttachments,
    suppressNetworkSearch: frame.suppressNetworkSearch,
    ledger: evidenceLedger,
    policyContext,
  });
  // Replaces whatever the session had with a new set, so later additions don't reach into the
  // checkpoint.
  host.fetchUrl403Domains.set(sessionId, new Set(fetchUrl403Domains));
  // A restart ends every chain, but leaves the approval or the checkpoint from which a deck goes on.
  const { deckPhase } = frame.internalTurn ?? {};
  if (deckPhase) syncPptCorvantaChain(host, sessionId, turnMessageId, deckPhase, false);
  const owner = { sessionId, submissionId, operationId, turnMessageId };
  const loop = restoreLoopState(checkpoint);
  return {
    ...owner,
    prompt,
    frame,
    submitStartedAt,
    workspacePath,
    frozenRoute,
    evidenceLedger,
    providerPromptContext,
    loop,
  };
}

/** Returns true if the turn had given its answer and was only interrupted before it was settled. */
export function hasFinishedAnswer(
  host: CorvantaBackendHost,
  { sessionId, turnMessageId }: TurnOwner,
  since = "",
): boolean {
  const { messages, turnElapsedMs } = availableSession(host, sessionId);
  // What the model says before an action is a message too, but only an answer stops the turn's clock.
  if (turnElapsedMs[turnMessageId] === undefined) return false;
  // The last assistant message of the whole thread, not of this turn. If this turn answered with
  // message A and a later one with B, A no longer matches and the result is false.
  const answerId = messages.findLast(({ role }) => role === "assistant")?.id;
  // Times are compared as text, which gives the right order for ISO times of one format. The entry
  // must be a completed segment and belong to that last message, so a half-written answer doesn't
  // count.
  return host
    .taskTimelineStoreForSession(sessionId)
    .entries.filter((entry) => entry.turnMessageId === turnMessageId && entry.createdAt >= since)
    .some(
      ({ kind, status, messageId }) =>
        kind === "assistant_segment" && status === "completed" && answerId && messageId === answerId,
    );
}

/**
 * Calls no model and adds no message: the answer is in the thread already, so only the runtime's
 * summary and current turn are brought up to date.
 */
export function recoverFinishedAnswer(host: CorvantaBackendHost, { sessionId }: TurnOwner): SessionResponse {
  host.setRuntimeSummary("completed", {
    currentPhase: "Recovered completed provider response",
    nextStep: "Review the recovered response and continue the thread if more work is needed.",
    blockingReason: null,
    verificationStatus: "passed",
  });
  host.setRuntimeTurnMessageId(null);
  return currentResponse(host, sessionId);
}
