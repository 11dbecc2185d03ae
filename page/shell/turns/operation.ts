// The page's operation: the work that it times, and the turn to which that work belongs.
import { state } from "../state.ts";

/** True while a request of the page is on its way or being worked on. */
export function hasInFlightOperation(): boolean {
  return state.submitting || state.runningCommandId !== null || state.approvalResolution !== null;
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
