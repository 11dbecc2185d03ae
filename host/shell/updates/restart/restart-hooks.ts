/*
 * Supplies the two hooks of an update restart: one gathers the blockers afresh at each call, the
 * other runs the shutdown transaction through a port whose steps act on the host. The port also
 * writes to the shared `exit` object as it goes, and its rollback puts those fields back.
 */
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import type { DesktopExit } from "../../start/exit-intent.ts";
import { collectDesktopUpdateInstallBlockers } from "./install-blockers.ts";
import type { RestartHooks } from "./restart-request.ts";
import {
  type HideableWindow,
  prepareDesktopUpdateWindowForInstall,
  runDesktopUpdateShutdownTransaction,
  type ShutdownPort,
} from "./restart-transaction.ts";

/** Connects the restart transaction to the host, the window and the reason for the process's end. */
export function createRestartHooks(
  host: CorvantaBackendHost,
  mainWindow: { readonly window: HideableWindow | undefined },
  exit: DesktopExit,
): RestartHooks {
  const isRecording = () => host.meetingRecordings.hasActiveRecording();
  const port: ShutdownPort = {
    beginInstallIntent() {
      const restoreWindow = prepareDesktopUpdateWindowForInstall(mainWindow.window);
      exit.intent = "update-install";
      // The exit fields are reset and the host is told to resume before the window reappears, so
      // the user doesn't get it back while the host is still set for a restart.
      return () => {
        exit.intent = "normal";
        exit.settled = false;
        host.resumeAfterFailedUpdateRestart();
        restoreWindow();
      };
    },
    abortActiveWork: () => host.abortActiveWorkForUpdateRestart(),
    rejectPendingApprovals: () => host.rejectPendingApprovalForUpdateRestart(),
    settleLiveTaskChains() {
      host.settleLiveChainsOnShutdown("update-restart");
      // The count is read again after settling, so the result rests on what is left: one remaining
      // chain gives false, and the transaction refuses the restart.
      exit.settled = host.getDesktopUpdateInstallActivity().liveTaskChainCount === 0;
      return exit.settled;
    },
    stopBackgroundAutomation: () => host.stopBackgroundAutomationForUpdateRestart(),
    async finalizeActiveRecordings() {
      host.meetingRecordings.quiesceActiveRecordingsForUpdateRestart();
      // A recording that is still active must stop the restart; the error makes the transaction
      // roll back.
      if (isRecording()) throw new Error("Meeting recordings remain active after update restart quiescing.");
    },
  };
  return {
    getInstallBlockers: () =>
      collectDesktopUpdateInstallBlockers(
        { ...host.getDesktopUpdateInstallActivity(), recordingActive: isRecording() },
        host.preferences.language,
      ),
    quiesceForUpdateRestart: () => runDesktopUpdateShutdownTransaction(port),
  };
}
