import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";

/** Removes the session and all that any subject keeps about it in memory. */
export function forgetSession(host: CorvantaBackendHost, sessionId: string): void {
  for (const kept of host.subjects.flatMap((subject) => subject.bySession?.(host) ?? [])) kept.delete(sessionId);
}

/** Empties the workbench; the logs of its sessions stay on disk. */
export function forgetAllSessions(host: CorvantaBackendHost): void {
  for (const sessionId of [...host.sessions.keys()]) forgetSession(host, sessionId);
  host.recentSessions = [];
  host.activeSessionId = null;
}
