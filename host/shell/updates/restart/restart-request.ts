/*
 * Takes a downloaded update to the installer. `request` asks for blockers and enters "installing";
 * `install` then writes the handoff, brings the application to rest and quits into the installer.
 * An error thrown on that way, or one reported from outside through `fail`, ends in the "error"
 * phase. The rollback is kept between the calls, so that an installer failure after quiescing can
 * still be undone.
 */
import { errorMessage } from "../../../../shared/text/error-message.ts";
import type { DesktopUpdateInstallBlocker } from "../../../../shared/window/desktop-update.ts";
import type { UpdaterPort } from "../client/updater-port.ts";
import { inSpan } from "../logs/spans.ts";
import type { DesktopUpdateTimingTrace } from "../logs/timing-trace.ts";
import { errorCode } from "../update-errors.ts";
import type { UpdateState } from "../update-state.ts";
import type { Rollback } from "./restart-transaction.ts";

export interface RestartHooks {
  getInstallBlockers(): DesktopUpdateInstallBlocker[];
  /** Brings all work to rest, or rejects and leaves the application usable. */
  quiesceForUpdateRestart(): Promise<Rollback>;
}

interface RestartOptions extends RestartHooks {
  platform: string;
  updater: UpdaterPort;
  timing?: DesktopUpdateTimingTrace;
}

export interface UpdateRestart {
  request(force: boolean): Promise<void>;
  /** The installer has given up, so the application goes on as it was. */
  fail(error: unknown): void;
}

export function createUpdateRestart(state: UpdateState, options: RestartOptions): UpdateRestart {
  const { timing } = options;
  // Set only once quiescing has succeeded. A quiesce that rejects has already restored the
  // application itself, and `fail` then finds nothing to undo.
  let installRollback: Rollback | undefined;

  function fail(error: unknown): void {
    installRollback?.();
    // Dropped after use, so a second failure report doesn't run the same rollback again.
    installRollback = undefined;
    state.moveTo("error", { errorContext: "install", errorCode: errorCode(error), errorMessage: errorMessage(error) });
    state.log("update_error", { error });
  }

  async function install(): Promise<void> {
    const { currentVersion, currentInternalVersion, availableVersion, availableInternalVersion } = state.snapshot;
    timing?.writeRestartHandoff({
      fromVersion: currentVersion,
      fromInternalVersion: currentInternalVersion,
      toVersion: availableVersion ?? currentVersion,
      toInternalVersion: availableInternalVersion ?? currentInternalVersion,
    });
    installRollback = await inSpan(timing, {
      name: "update_restart_quiesce",
      work: options.quiesceForUpdateRestart,
      describe: () => ({ outcome: "ready" }),
    });
    // `fail` may have been called while quiescing was awaited, when there was no rollback yet to
    // run. Throwing here lets the `catch` in `request` run the new one, and the installer isn't
    // started.
    if (!state.isIn("installing")) throw new Error(state.snapshot.errorMessage ?? "The installer has failed.");
    state.log("update_exit_intent", { intent: "update-install" });
    timing?.mark("update_quit_and_install_invoked");
    options.updater.quitAndInstall(options.platform === "win32", true);
  }

  // Nothing is awaited before the phase is "installing", so a second request can't start a second transaction.
  async function request(force: boolean): Promise<void> {
    // A request in another phase is dropped without an error. "install-blocked" is let through so
    // that a refused restart can be asked for again, with or without force.
    if (!state.isIn("downloaded", "install-blocked")) return;
    state.log("update_install_requested", { force });
    const installBlockers = options.getInstallBlockers();
    // With two blockers and no force, the phase becomes "install-blocked" and carries both; with
    // force, the count of 2 is logged and the install goes ahead.
    if (installBlockers.length > 0 && !force) {
      state.moveTo("install-blocked", { installBlockers });
      return state.log("update_install_blocked");
    }
    if (installBlockers.length > 0) state.log("update_install_forced", { blockerCount: installBlockers.length });
    state.moveTo("installing", { installBlockers });
    try {
      await install();
    } catch (error) {
      timing?.clearRestartHandoff("install-handoff-error");
      fail(error);
    }
  }

  return { request, fail };
}
