import { isActiveRuntimeStatus } from "../settlement.ts";
import { projectedTurnElapsedMs } from "./elapsed-time.ts";
import { collectApprovals } from "./operations/approvals.ts";
import { sourceEvidence, turnArtifacts } from "./operations/artifacts.ts";
import {
  actionCandidate,
  approvalCandidate,
  approvalMessageCandidates,
  candidateTime,
  interruptionCandidate,
  type OperationCandidate,
  recordCandidate,
  runtimeCandidate,
} from "./operations/candidates.ts";
import { withSettledApprovals } from "./operations/evidence.ts";
import { groupedCandidates } from "./operations/groups.ts";
import { stepFor } from "./operations/step.ts";
import { ofTurn, pendingTurnApproval } from "./turn-records.ts";
import { finalAssistantMessage, successfulCompletionTime, turnResult } from "./turn-result.ts";
import type { TurnPresentation, TurnProcessStep, TurnRecords } from "./types.ts";

/** Puts together what the conversation shows of a turn. */
export function projectTurnTaskResult(input: TurnRecords): TurnPresentation {
  const { turnMessageId, messages, isActiveTurn, terminalFailure } = input;
  const records = ofTurn(input.history, turnMessageId);
  const actions = ofTurn(input.toolActions, turnMessageId);
  const pendingApproval = pendingTurnApproval(input);
  const artifacts = turnArtifacts(records, actions);
  const finalMessage = finalAssistantMessage(messages, turnMessageId);
  const result = turnResult(records, actions, artifacts, finalMessage);

  const operations = groupedCandidates([
    ...records.map(recordCandidate),
    ...actions.map(actionCandidate),
    ...ofTurn(input.runtimeSteps, turnMessageId).map(runtimeCandidate),
    ...(pendingApproval ? [approvalCandidate(pendingApproval)] : []),
    ...approvalMessageCandidates(messages, turnMessageId),
    ...ofTurn(input.interruptions, turnMessageId).map(interruptionCandidate),
  ]);
  const isSettled = !isActiveTurn && !pendingApproval;
  const succeededAt = isSettled && result?.status === "succeeded" ? successfulCompletionTime(records, actions) : 0;
  const steps = operations.map((members) => {
    const step = stepFor(members);
    if (!isActiveRuntimeStatus(step)) return step;
    if (isSettled && terminalFailure) return { ...step, status: "failed" as const };
    return succeededAt > 0 && latestTime(members) <= succeededAt ? completed(step) : step;
  });

  return {
    result,
    process: {
      expanded: false,
      elapsedMs: projectedTurnElapsedMs(input, records, actions, finalMessage),
      steps,
    },
    evidence: {
      artifacts,
      sources: sourceEvidence(
        [...records, ...actions].map(({ resultSummary }) => resultSummary),
        artifacts,
      ),
      approvals: collectApprovals(input, actions),
      finalMessage,
    },
    commandPreview: records,
  };
}

function latestTime(members: readonly OperationCandidate[]): number {
  return Math.max(0, ...members.map(candidateTime));
}

/** For a step that the host left live before the turn's last success. */
function completed(step: TurnProcessStep): TurnProcessStep {
  return { ...step, status: "done", evidence: withSettledApprovals(step.evidence, "done") };
}
