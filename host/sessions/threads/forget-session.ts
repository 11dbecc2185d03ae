import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";

/** Where the host keeps something for each session beside its record; all of it goes with the session. */
const keptBySession = [
  "sessionInboxes",
  "sessionInboxSnapshots",
  "sessionInboxMutationResults",
  "inferenceAcceptances",
  "operationIdBySession",
  "submissionIdBySession",
  "frozenRouteBySession",
  "directPromptTurns",
  "pendingSteerInputsBySession",
  "pausedPromptSessions",
  "allowWorkspaceMemoryConflictBySession",
  "pendingApprovalBySession",
  "approvalContinuationsBySession",
  "sessionLifecycleAbortBySession",
  "toolLoopCheckpoints",
  "toolLoopCheckpointHeads",
  "lastAssistantStreamBySession",
  "taskTimelineBySession",
  "workbenchPanelsBySession",
  "sessionEventLogs",
  "sessionEventCursors",
  "loggedRecords",
  "contextSurfaces",
  "contextMigrationPending",
  "contextCompactionCoordinators",
  "compactionSnapshots",
  "compactionStates",
  "compactionPausedSessions",
  "pendingCompactionsBySession",
  "providerUsageTokensBySession",
  "providerUsageRouteBySession",
  "providerRequestEstimateBySession",
  "activeCommandChildBySession",
  "activeCommandContextBySession",
  "managedPythonWaitCancelBySession",
] as const satisfies readonly (keyof CorvantaBackendHost)[];

export function forgetSession(host: CorvantaBackendHost, sessionId: string): void {
  host.sessions.delete(sessionId);
  host.sessionRuntimeRegistry.delete(sessionId);
  host.contextManager.forget(sessionId);
  for (const name of keptBySession) host[name]?.delete(sessionId);
  for (const [approvalId, continuation] of host.buildVerificationContinuations ?? []) {
    if (continuation.sessionId === sessionId) host.buildVerificationContinuations?.delete(approvalId);
  }
}

/** Empties the workbench; the logs of its sessions stay on disk. */
export function forgetAllSessions(host: CorvantaBackendHost): void {
  for (const sessionId of host.sessions.keys()) host.sessionRuntimeRegistry.delete(sessionId);
  host.sessions.clear();
  host.contextManager.clear();
  for (const name of keptBySession) host[name]?.clear();
  host.buildVerificationContinuations?.clear();
  host.recentSessions = [];
  host.activeSessionId = null;
}
