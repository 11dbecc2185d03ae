/*
 * Decides from a host's registries and a session's stored summary whether the session counts as at
 * work. Waiting for the user outranks everything else, an owner outranks a settled state, and a
 * running program or image task counts while the state isn't settled.
 */
import type { Session } from "../../../shared/session/session.ts";
import type { SessionHost } from "../attachment/session-host.ts";
import { pendingApprovalOf } from "../settlement/pending-approval.ts";

const settledStates: readonly string[] = ["completed", "failed", "cancelled"];

/** Whether the thread list shows the session at work. One that waits for the user is not. */
export function isSessionRunning(host: SessionHost, session: Session): boolean {
  const { id, runtimeSummary } = session;
  if (host.isUserPauseConfirmed(id) || pendingApprovalOf(host, id)) return false;
  // Asked before the state, so a completed session with an entry in submissionIdBySession already
  // counts as running.
  if (hasOwner(host, id)) return true;
  // A registered runtime knows the state better than the stored summary, which stands in when
  // there is none.
  const state = host.sessionRuntimeRegistry.get(id)?.getState() ?? runtimeSummary.state;
  if (settledStates.includes(state)) return false;
  const hasProgram = host.activeCommandChildBySession?.has(id) || host.imageToUiTaskCancels?.has(id);
  return hasProgram || runtimeSummary.state === "planning";
}

/** Something holds the session, or is about to go on with it. */
function hasOwner(host: SessionHost, sessionId: string): boolean {
  const runtime = host.sessionRuntimeRegistry.get(sessionId);
  const compaction = host.compactionSnapshots.get(sessionId);
  return (
    host.operationIdBySession.has(sessionId) ||
    host.submissionIdBySession.has(sessionId) ||
    host.approvalContinuationsBySession.has(sessionId) ||
    host.pendingCompactionsBySession.has(sessionId) ||
    hasLiveTaskChain(host, sessionId) ||
    (compaction !== undefined && !settledStates.includes(compaction.state)) ||
    Boolean(runtime?.getOperationId()) ||
    ["queued", "awaiting_approval"].includes(runtime?.getState() ?? "")
  );
}

/**
 * Also false when the host keeps no task chains or the session has none.
 */
export function hasLiveTaskChain(host: SessionHost, sessionId: string): boolean {
  const chain = host.taskChains?.getChain(sessionId);
  return Boolean(chain && !settledStates.includes(chain.state));
}
