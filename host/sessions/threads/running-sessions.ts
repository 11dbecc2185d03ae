import type { Session } from "../../../shared/session/session.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { endStates } from "../settlement/lifecycle-state.ts";
import { pendingApprovalOf } from "../settlement/pending-approval.ts";

/** Whether the thread list shows the session at work. One that waits for the user is not. */
export function isSessionRunning(host: CorvantaBackendHost, session: Session): boolean {
  const { id, runtimeSummary } = session;
  if (host.isUserPauseConfirmed(id) || pendingApprovalOf(host, id)) return false;
  if (hasOwner(host, id)) return true;
  const runtime = host.sessionRuntimeRegistry.get(id);
  if (endStates.includes(runtime?.getState() ?? runtimeSummary.state)) return false;
  const hasProgram = host.activeCommandChildBySession.has(id) || host.imageToUiTaskCancels.has(id);
  // The record of the active thread also shows what the workbench plans, such as for a folder that was just chosen.
  const { state } = runtime?.getRuntimeSummary() ?? runtimeSummary;
  return hasProgram || state === "planning";
}

/** Something holds the session, or is about to go on with it. */
function hasOwner(host: CorvantaBackendHost, sessionId: string): boolean {
  const runtime = host.sessionRuntimeRegistry.get(sessionId);
  const compaction = host.compactionSnapshots.get(sessionId);
  return (
    host.operationIdBySession.has(sessionId) ||
    host.submissionIdBySession.has(sessionId) ||
    host.approvalContinuationsBySession.has(sessionId) ||
    host.pendingCompactionsBySession.has(sessionId) ||
    // One whose turn is paused waits with it.
    (hasLiveTaskChain(host, sessionId) && !host.pausedPromptSessions.has(sessionId)) ||
    (compaction !== undefined && !endStates.includes(compaction.state)) ||
    Boolean(runtime?.getOperationId()) ||
    ["queued", "awaiting_approval"].includes(runtime?.getState() ?? "")
  );
}

export function hasLiveTaskChain(host: CorvantaBackendHost, sessionId: string): boolean {
  const chain = host.taskChains.getChain(sessionId);
  return Boolean(chain && !endStates.includes(chain.state));
}
