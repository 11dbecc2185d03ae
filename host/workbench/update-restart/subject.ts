// Brings the host to rest before an installer replaces the application.
import { setTimeout as wait } from "node:timers/promises";
import { startBackgroundAutomation } from "../../agent/automation/background-cycle.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import type { Subject } from "../../subject.ts";
import { abortActiveWorkForUpdateRestart } from "./abort-work.ts";
import { getDesktopUpdateInstallActivity } from "./install-activity.ts";
import { rejectPendingApprovalForUpdateRestart } from "./reject-approval.ts";

const AUTOMATION_ENDS_MS = 6_000;

export interface UpdateRestartState {
  /** The threads that a restart has called off, which a failed one has to give back. */
  readonly sessionsCancelledForUpdate: Set<string>;
}

/** Returns true once no cycle runs and none can start. */
async function stopBackgroundAutomationForUpdateRestart(host: CorvantaBackendHost): Promise<boolean> {
  host.automationAbort.abort("update-restart");
  const deadline = performance.now() + AUTOMATION_ENDS_MS;
  while (host.backgroundAutomationBusy && performance.now() < deadline) await wait(50);
  return !host.backgroundAutomationBusy;
}

function resumeAfterFailedUpdateRestart(host: CorvantaBackendHost): void {
  for (const sessionId of host.sessionsCancelledForUpdate) {
    // A turn that is still ending does this itself, and a deleted thread stays called off.
    const isIdle = host.sessions.has(sessionId) && !host.operationIdBySession.has(sessionId);
    if (isIdle) host.cancelledSessions.delete(sessionId);
  }
  host.sessionsCancelledForUpdate.clear();
  if (host.disposed || !host.automationAbort.signal.aborted) return;
  host.automationAbort = new AbortController();
  startBackgroundAutomation(host);
}

const operations = {
  abortActiveWorkForUpdateRestart,
  getDesktopUpdateInstallActivity,
  rejectPendingApprovalForUpdateRestart,
  resumeAfterFailedUpdateRestart,
  stopBackgroundAutomationForUpdateRestart,
};

export const updateRestart: Subject<UpdateRestartState, typeof operations> = {
  operations,
  createState: () => ({ sessionsCancelledForUpdate: new Set() }),
};
