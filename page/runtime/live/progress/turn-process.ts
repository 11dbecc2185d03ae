import type { TaskResultSummary } from "../../../../shared/agent/task-result-summary.ts";
import type { TaskChain } from "../../../../shared/session/progress/task-chain.ts";
import { chainFailureSettlesTurn } from "../../task-chain.ts";

export type WorkspaceProgressProjection =
  | { source: "task-chain"; percent: number; chainId: string; chainVersion: number }
  | { source: "live-tail"; percent: number };

/** How far a turn has come: as its task chain says, else as the live tail shows. */
export function deriveWorkspaceProgressProjection({
  chain,
  turnMessageId,
  liveTailPercent,
}: {
  chain: TaskChain | null;
  turnMessageId: string | null;
  liveTailPercent: number;
}): WorkspaceProgressProjection {
  if (!chain || turnMessageId === null || !chain.turnMessageIds.includes(turnMessageId)) {
    return { source: "live-tail", percent: withinBar(liveTailPercent) };
  }
  const percent = chain.state === "completed" ? 100 : withinBar(chain.progress.percent);
  return { source: "task-chain", percent, chainId: chain.chainId, chainVersion: chain.version };
}

export interface TurnProcessFacts {
  chain: TaskChain | null;
  turnMessageId: string;
  pendingApprovalForTurn: boolean;
  hasActiveStep: boolean;
  hasPendingStep: boolean;
  hasFailedStep: boolean;
  resultStatus: TaskResultSummary["status"] | null;
}

export interface TurnProcessProjection {
  state: "failed" | "pending" | "active" | "done";
  percent: number;
}

export function resolveTurnProcessProjection(facts: TurnProcessFacts): TurnProcessProjection {
  const { chain, turnMessageId } = facts;
  if (chain && chainFailureSettlesTurn(chain, turnMessageId)) {
    return { state: "failed", percent: Math.round(withinBar(chain.progress.percent)) };
  }
  const state = stateOfSteps(facts);
  return { state, percent: state === "done" ? 100 : 0 };
}

function stateOfSteps(facts: TurnProcessFacts): TurnProcessProjection["state"] {
  const { resultStatus } = facts;
  if (facts.pendingApprovalForTurn) return "pending";
  if (facts.hasActiveStep) return "active";
  if (facts.hasPendingStep) return "pending";
  if (resultStatus === "succeeded") return "done";
  return facts.hasFailedStep || resultStatus === "failed" || resultStatus === "partial" ? "failed" : "done";
}

const withinBar = (percent: number) => Math.min(100, Math.max(0, percent));
