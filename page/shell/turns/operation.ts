// The page's operation: the work that it times, and the turn to which that work belongs.
import { runtimeProjectionKeepsOperationActive } from "../../runtime/settlement.ts";
import { chainKeepsTurnActive } from "../../runtime/task-chain.ts";
import { currentSessionUserPaused } from "../selectors.ts";
import { state } from "../state.ts";

/** True while a request of the page is on its way or being worked on. */
export function hasInFlightOperation(): boolean {
  return state.submitting || state.runningCommandId !== null || state.approvalResolution !== null;
}

export function operationBelongsToTurn(turnMessageId: string): boolean {
  const { session, operationSessionId, runtimeSummary, runtimeSteps } = state;
  if (!session || currentSessionUserPaused()) return false;
  if (chainKeepsTurnActive(state.taskChainBySession[session.id], turnMessageId)) return true;
  if (operationSessionId !== null && operationSessionId !== session.id) return false;
  if (state.operationTurnMessageId !== turnMessageId) return false;
  if (hasInFlightOperation() || state.pendingApproval?.turnMessageId === turnMessageId) return true;
  return runtimeProjectionKeepsOperationActive(runtimeSummary, runtimeSteps, turnMessageId, false);
}

export function startOperation(sessionId: string, turnMessageId: string | null): void {
  state.operationSessionId = sessionId;
  state.operationTurnMessageId = turnMessageId;
  state.operationStartedAt = Date.now();
}

export function clearOperation(): void {
  state.operationSessionId = null;
  state.operationTurnMessageId = null;
  state.operationStartedAt = null;
}
