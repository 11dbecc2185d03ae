import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";

/** A chain that waited for the approval goes on now that its command starts. */
export function activateApprovedCommandChain(host: CorvantaBackendHost, sessionId: string): void {
  if (host.taskChains.getChain(sessionId)?.state !== "awaiting_approval") return;
  host.taskChains.setAwaitingApproval(sessionId, false);
  host.emitChainEvent(sessionId);
}

/** Ends every live chain as failed, with the reason as its phase, and returns how many there were. */
export function settleLiveChainsOnShutdown(host: CorvantaBackendHost, reason = "user-cancelled"): number {
  const sessionIds = host.taskChains.listLiveSessions();
  for (const sessionId of sessionIds) {
    host.taskChains.endChain(sessionId, "failed", reason);
    try {
      host.emitChainEvent(sessionId);
    } catch {
      // The window may be gone already, and one chain must not hold up the others or the exit.
    }
  }
  return sessionIds.length;
}
