import type { DeleteSessionResult } from "../../../shared/session/session-requests.ts";
import { letOthersRun } from "../../core/time-slices.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { submissionJobId } from "../admission/agent-turn.ts";
import { forgetSession } from "./forget-session.ts";
import { removePastedOriginals } from "./pasted-files.ts";

const reason = "session-deleted";

export function deleteSession(host: CorvantaBackendHost, { sessionId }: { sessionId: string }): DeleteSessionResult {
  const deleted = removeThread(host, sessionId);
  const bootstrap = host.getBootstrapData(undefined, true);
  const { activeSessionId } = host;
  return { deleted, activeSessionId, starterSession: bootstrap.starterSession, bootstrap };
}

/** Returns the ids of those that are deleted. A single answer, since each of `deleteSession` lists all other threads. */
export async function deleteSessions(host: CorvantaBackendHost, sessionIds: readonly string[]): Promise<string[]> {
  const deleted: string[] = [];
  for (const sessionId of sessionIds) {
    await letOthersRun();
    try {
      removeThread(host, sessionId);
      deleted.push(sessionId);
    } catch (error) {
      console.error(`The thread ${sessionId} could not be deleted:`, error);
    }
  }
  return deleted;
}

/** Deletes the thread with all that runs and is written in its name. Tells whether there was one. */
function removeThread(host: CorvantaBackendHost, sessionId: string): boolean {
  host.subagentExecutionGraph.removeSession(sessionId);
  const exists = host.sessions.has(sessionId);
  if (exists) {
    stopWork(host, sessionId);
    // What was stopped ends later: from here on it opens no runtime for the id, and soon it finds no record either.
    host.cancelledSessions.add(sessionId);
    host.managedPythonWaitCancelBySession.get(sessionId)?.();
    host.activeCommandChildBySession.get(sessionId)?.kill();
  }
  forgetSession(host, sessionId);
  if (!exists) host.clearSessionEventLog(sessionId);
  if (exists) {
    clearLogAfterSave(host, sessionId);
    removeFromWorkbench(host, sessionId);
    if (host.activeSessionId === sessionId) {
      host.activeSessionId = host.recentSessions.find(({ id }) => host.sessions.has(id))?.id ?? null;
    }
  }
  return exists;
}

/** Not before the save: should that never succeed, the thread comes back and needs its log. */
export function clearLogAfterSave(host: CorvantaBackendHost, sessionId: string): void {
  host.deletedSessions.add(sessionId);
  host.afterSave(() => {
    removePastedOriginals(host, sessionId);
    host.clearSessionEventLog(sessionId);
    host.deletedSessions.delete(sessionId);
    // The document before still holds the thread, until the next save takes its place.
    host.schedulePersist();
  });
  host.schedulePersist();
}

function stopWork(host: CorvantaBackendHost, sessionId: string): void {
  for (const controller of host.providerCompletionOwnersBySession.get(sessionId) ?? []) controller.abort(reason);
  for (const task of host.interruptibleSessionTasks.get(sessionId) ?? []) task.controller.abort(reason);
  host.providerRequestAbortBySession.get(sessionId)?.abort(reason);
  host.sessionLifecycleAbortBySession.get(sessionId)?.abort(reason);
  host.releaseUserPause(sessionId, false);

  const compaction = host.pendingCompactionsBySession.get(sessionId);
  if (compaction) host.inferenceScheduler.cancel(compaction.operationId);
  const queue = host.sessionInboxes.get(sessionId)?.snapshot() ?? host.sessionInboxSnapshots.get(sessionId);
  for (const { submissionId } of queue?.items ?? []) {
    host.inferenceScheduler.cancel(submissionJobId(submissionId));
    host.registeredSubmissionJobs.delete(submissionJobId(submissionId));
    host.allowWorkspaceMemoryConflictBySubmission.delete(submissionId);
  }
  host.sessionRuntimeRegistry.get(sessionId)?.getAbortController()?.abort(reason);
  host.taskChains.endChain(sessionId, "failed", "user-cancelled");
}

function removeFromWorkbench(host: CorvantaBackendHost, sessionId: string): void {
  const row = host.recentSessions.find(({ id }) => id === sessionId);
  host.recentSessions = host.recentSessions.filter(({ id }) => id !== sessionId);
  const isLastOfFolder =
    row?.workspacePath && !host.recentSessions.some((other) => other.workspacePath === row.workspacePath);
  if (isLastOfFolder && host.activeProject.path === row.workspacePath) host.resetToDefaultWorkspaceAfterDeletion();

  host.clearPendingApproval(sessionId);
  if (host.ambientPendingApproval?.sessionId === sessionId) host.ambientPendingApproval = null;
  host.approvalHistory = host.approvalHistory.filter((entry) => entry.sessionId !== sessionId);
}
