export type DesktopExitIntent = "normal" | "update-install" | "system-shutdown";
export type DesktopExitReason = "application_quit" | "system_shutdown" | "update_install";

/** Why the process is about to end, and whether its running work has been settled for that. */
export interface DesktopExit {
  intent: DesktopExitIntent;
  settled: boolean;
}

export function resolveDesktopExitSettlementReason(intent: DesktopExitIntent): DesktopExitReason {
  if (intent === "system-shutdown") return "system_shutdown";
  return intent === "update-install" ? "update_install" : "application_quit";
}

/** Lets running work end with the reason of the exit, once. */
export function settleDesktopExit(exit: DesktopExit, settleWork: (reason: DesktopExitReason) => unknown): void {
  if (exit.settled) return;
  exit.settled = true;
  settleWork(resolveDesktopExitSettlementReason(exit.intent));
}

export function shouldQuitAfterAllWindowsClosed(platform: NodeJS.Platform): boolean {
  return platform !== "darwin";
}
