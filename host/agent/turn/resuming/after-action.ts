// An action that was approved or allowed has run: its outcome goes back to the model, and the same loop goes on.

import type { ExecutionRecord } from "../../../../shared/agent/execution-record.ts";
import type { ProviderContinuation, ToolCallResult } from "../../../../shared/agent/tool-records.ts";
import type { ApprovalRequest } from "../../../../shared/approvals/approval-request.ts";
import type { Session } from "../../../../shared/session/session.ts";
import type { SessionResponse } from "../../../../shared/session/session-response.ts";
import { TurnEvidenceLedger } from "../../../context/evidence/ledger.ts";
import { executionContext, providerRouteContext } from "../../../core/call-contexts.ts";
import { nowIso } from "../../../core/clock.ts";
import { getLatestUserTurnMessageId } from "../../../core/records/session-message.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import { providerContinuationBudgetContext } from "../../../permissions/gate/call-contexts.ts";
import { approvedToolCalls } from "../../../permissions/gate/commands/command-kinds.ts";
import { resultOfRun } from "../../../permissions/staging/tool-answers.ts";
import { pauseFor, pauseTurn } from "../../../sessions/pause/pause-turn.ts";
import { availableSession, currentResponse } from "../../../sessions/state/live-session.ts";
import { createProviderContinuationCheckpoint, turnOfPrompt } from "../../checkpoints/continuation-checkpoint.ts";
import { withEvidenceLine } from "../../informational/informational-call.ts";
import { answerCalls } from "../../loop/answer-calls.ts";
import { requestToolLoopContinuation } from "../../loop/ask-model.ts";
import { checkpointOfTurn, consumeCheckpointOfEndedTurn, storeCheckpoint } from "../../loop/loop-checkpoints.ts";
import type { ResumableCheckpoint } from "../../loop/loop-state.ts";
import { progressAfter, progressOf } from "../../loop/progress.ts";
import { continueProviderToolLoopForHost } from "../../loop/tool-loop.ts";
import { currentOwner } from "../../model-call/current-owner.ts";
import { turnOwner } from "../turn-record.ts";
import { restoreTurn } from "./resume-turn.ts";

/** Answers the approved calls with the given results, else with the record of their run. */
export async function continueRunCommandApproval(
  host: CorvantaBackendHost,
  { id: sessionId }: Session,
  approval: ApprovalRequest,
  record?: ExecutionRecord | null,
  results?: readonly ToolCallResult[],
): Promise<SessionResponse> {
  const continuation = approval.providerContinuation;
  if (!continuation || !host.getLiveContinuationOwner(sessionId)) return currentResponse(host, sessionId);
  const outcome = results?.length || !record ? (results ?? []) : resultsOfRun(approval, record);
  const checkpoint = checkpointAfterAction(host, approval, continuation, outcome);

  return executionContext.run(sessionId, async () => {
    host.setRuntimeTurnMessageId(checkpoint.turnMessageId);
    const nextStep = "Wait for the model's reply.";
    host.setRuntimeSummary("executing", { currentPhase: "Continuing", nextStep });
    // Until the model says something, the page would tell of the action as if it still ran.
    host.publishSessionLifecycleProjection(sessionId, nextStep, "Continuing");
    try {
      const turn = await restoreTurn(host, checkpoint, continuation.policyContext);
      Object.assign(turn.loop.progress, progressAfter(turn.loop.progress, checkpoint, host));
      turn.loop.htmlDelivery = continuation.htmlDelivery;
      const reply = await requestToolLoopContinuation(host, turn, checkpoint.resumeState.nextRequest);
      const response = await continueProviderToolLoopForHost(host, turn, reply);
      await consumeCheckpointOfEndedTurn(host, turn);
      return response;
    } catch (error) {
      const pause = pauseFor(host, sessionId, error);
      if (pause) return pauseTurn(host, checkpoint, pause);
      throw error;
    }
  });
}

/** Stores what is known of an approved action, so that a resume tells the model instead of running it again. */
export function checkpointToolResults(
  host: CorvantaBackendHost,
  approval: ApprovalRequest,
  results: readonly ToolCallResult[],
): void {
  const continuation = approval.providerContinuation;
  if (!continuation?.previousToolCalls.length || !host.sessions.has(approval.sessionId)) return;
  storeCheckpoint(host, checkpointAfterAction(host, approval, continuation, results));
}

/** Stores the record of a run as the result of the calls that asked for it. */
export function checkpointRun(host: CorvantaBackendHost, approval: ApprovalRequest, record: ExecutionRecord): void {
  checkpointToolResults(host, approval, resultsOfRun(approval, record));
}

/** One run can answer many calls. Its output, which names the files of them all, is told once. */
function resultsOfRun(approval: ApprovalRequest, record: ExecutionRecord): ToolCallResult[] {
  const brief = { ...record, stdout: "See the result of the first call.", stderr: "" };
  return approvedToolCalls(approval).map((call, index) => resultOfRun(call, index === 0 ? record : brief));
}

/** A write can cite what an approved command has printed, as it can that of a command which needed no approval. */
function withOutputAsEvidence(
  result: ToolCallResult,
  { previousToolCalls }: ProviderContinuation,
  ledger: TurnEvidenceLedger | undefined,
): ToolCallResult {
  const { tool_use_id: toolActionId, content } = result;
  const isCommand = previousToolCalls.some(({ id, name }) => id === toolActionId && name === "run_command");
  if (!isCommand || result.is_error || !ledger) return result;
  const { id } = ledger.recordCommandOutput({ toolActionId, round: 1, content, succeeded: true });
  return { ...result, content: withEvidenceLine(content, id) };
}

function checkpointAfterAction(
  host: CorvantaBackendHost,
  approval: ApprovalRequest,
  continuation: ProviderContinuation,
  results: readonly ToolCallResult[],
): ResumableCheckpoint {
  const { sessionId } = approval;
  const session = availableSession(host, sessionId);
  const { submissionId, operationId } = currentOwner(host, sessionId);
  const owner = turnOwner(sessionId, approval.turnMessageId ?? getLatestUserTurnMessageId(session) ?? "unknown", {
    submissionId: submissionId ?? approval.submissionId,
    operationId: operationId ?? approval.operationId,
  });
  const reply = { content: continuation.previousAssistantContent, toolCalls: continuation.previousToolCalls };
  const evidence = continuation.evidenceSnapshot;
  const ledger = evidence && TurnEvidenceLedger.hydrate(evidence, session.workspacePath);
  const citable = results.map((result) => withOutputAsEvidence(result, continuation, ledger));
  const batch = answerCalls(reply, [...(continuation.priorToolResults ?? []), ...citable]);
  const before = checkpointOfTurn(host, owner);
  const { turn = before ? { ...before, ...before.resumeState } : turnOfPrompt(continuation.prompt) } = continuation;
  const { internalTurn } = turn.frame;
  // An approval that was discussed can go on under a newer message.
  const ownInternalTurn = internalTurn && { ...internalTurn, turnMessageId: owner.turnMessageId };

  // An action may change everything, so the loop begins afresh but for what it has learned from outside.
  const fresh = createProviderContinuationCheckpoint({
    ...owner,
    turn: { ...turn, frame: { ...turn.frame, internalTurn: ownInternalTurn, hasActed: true } },
    workspacePath: session.workspacePath,
    frozenRoute: providerRouteContext.getStore() ?? continuation.frozenRoute ?? before?.frozenRoute ?? null,
    requestPrompt: continuation.prompt,
    continuation: batch,
    createdAt: nowIso(),
    evidenceSnapshot: ledger && { ...ledger.snapshot(), turnMessageId: owner.turnMessageId },
  }) as ResumableCheckpoint;
  if (!before) return fresh;

  const { wikiSearchEvidence, fetchUrl403Domains, promiseContinuationInjected } = before.resumeState;
  const kept = { wikiSearchEvidence, fetchUrl403Domains, promiseContinuationInjected };
  // The budget bounds what a turn does by itself: the user's approval gives it a new one.
  const budget = providerContinuationBudgetContext.getStore();
  const isUnasked = budget?.turnMessageId === owner.turnMessageId;
  return {
    ...fresh,
    toolLoopCount: isUnasked ? budget.rounds + 1 : 1,
    resumeState: { ...fresh.resumeState, ...kept, ...(isUnasked && progressOf(before.resumeState)) },
  };
}
