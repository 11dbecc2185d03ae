import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";

/** True while a turn of the session runs. */
export function runsTurn(host: CorvantaBackendHost, sessionId: string): boolean {
  return Boolean(host.sessionRuntimeRegistry.get(sessionId)?.getOperationId());
}

/** True also while its turn waits for the user's answer or is paused. */
export function hasTurnInProgress(host: CorvantaBackendHost, sessionId: string): boolean {
  const waits = [host.pendingApprovalBySession, host.userPausedSessions, host.pausedPromptSessions];
  return runsTurn(host, sessionId) || waits.some((sessions) => sessions.has(sessionId));
}
