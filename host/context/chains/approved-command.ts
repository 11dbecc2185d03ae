import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";

/** A chain that waited for the approval goes on now that its command starts. */
export function activateApprovedCommandChain(host: CorvantaBackendHost, sessionId: string): void {
  if (host.taskChains.getChain(sessionId)?.state !== "awaiting_approval") return;
  host.taskChains.setAwaitingApproval(sessionId, false);
  host.emitChainEvent(sessionId);
}
