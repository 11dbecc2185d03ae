import { executionAbortContext } from "../../core/call-contexts.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";

export const isStopped = (host: CorvantaBackendHost, sessionId: string): boolean =>
  host.cancelledSessions.has(sessionId) || host.userPausedSessions.has(sessionId);

/** Remembers the rules, the grants and the session's work as they are now; the returned test tells if they still hold. */
export function watchAuthority(host: CorvantaBackendHost, sessionId: string): () => boolean {
  const signal = executionAbortContext.getStore();
  const present = () => [
    host.securityCenterSettings.revision,
    host.permissionAccess.revision,
    host.operationIdBySession.get(sessionId),
    host.submissionIdBySession.get(sessionId),
  ];
  const before = present();
  return () =>
    host.sessions.has(sessionId) &&
    !isStopped(host, sessionId) &&
    !signal?.aborted &&
    present().every((value, index) => value === before[index]);
}
