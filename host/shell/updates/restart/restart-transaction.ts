/*
 * Runs the steps of a shutdown strictly one after another through a port, and provides the hiding
 * and restoring of the window for it. On success the caller owns the rollback; when a step fails,
 * it is run here and the error passed on.
 */
import type { DesktopWindow } from "../../../../desktop/desktop-runtime.ts";

export type Rollback = () => void;

export interface ShutdownPort {
  beginInstallIntent(): Rollback;
  abortActiveWork(): unknown;
  rejectPendingApprovals(): unknown;
  settleLiveTaskChains(): boolean | Promise<boolean>;
  stopBackgroundAutomation(): boolean | Promise<boolean>;
  finalizeActiveRecordings(): unknown;
}

/** The rollback makes the application usable again; what was aborted or rejected stays so. */
export async function runDesktopUpdateShutdownTransaction(port: ShutdownPort): Promise<Rollback> {
  // Stands before the `try` because there is nothing to roll back until this call has returned.
  const rollback = port.beginInstallIntent();
  try {
    await port.abortActiveWork();
    await port.rejectPendingApprovals();
    if (!(await port.settleLiveTaskChains())) {
      throw new Error("Desktop update restart refused because live task chains could not be settled.");
    }
    if (!(await port.stopBackgroundAutomation())) {
      throw new Error("Desktop update restart refused because background automation could not become safe.");
    }
    await port.finalizeActiveRecordings();
    return rollback;
  } catch (error) {
    rollback();
    throw error;
  }
}

export type HideableWindow = Pick<DesktopWindow, "isDestroyed" | "isVisible" | "isFocused" | "hide" | "show" | "focus">;

/** Hides the window, so that nobody starts new work in it. */
export function prepareDesktopUpdateWindowForInstall(window: HideableWindow | undefined): Rollback {
  // A window that wasn't visible gets an empty rollback, so a failed restart doesn't bring it up.
  if (!window || window.isDestroyed || !window.isVisible) return () => {};
  const wasFocused = window.isFocused;
  let isHidden = true;
  window.hide();
  return () => {
    // The window can be destroyed in the meantime, and a repeated rollback must not take the focus
    // again.
    if (!isHidden || window.isDestroyed) return;
    isHidden = false;
    window.show();
    if (wasFocused) window.focus();
  };
}
