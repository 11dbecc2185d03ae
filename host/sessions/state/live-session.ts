// Work that awaits must read its session anew each time: others add to it meanwhile, or delete it.

import type { Session } from "../../../shared/session/session.ts";
import type { SessionResponse } from "../../../shared/session/session-response.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";

const unavailable = "The requested session is no longer available.";

export function availableSession(host: CorvantaBackendHost, sessionId: string): Session {
  const session = host.sessions.get(sessionId);
  if (!session) throw new Error(unavailable);
  return session;
}

/** Replaces the session's record by one with the changed members. */
export function changeSession(
  host: CorvantaBackendHost,
  sessionId: string,
  change: (session: Session) => Partial<Session>,
): Session {
  const session = availableSession(host, sessionId);
  const changed = { ...session, ...change(session) };
  host.sessions.set(sessionId, changed);
  return changed;
}

/** The session as it stands now, for the page. */
export function currentResponse(host: CorvantaBackendHost, sessionId: string): SessionResponse {
  const session = host.sessions.get(sessionId);
  return session ? host.composeResponse(session) : host.composeUnavailableResponse(sessionId, unavailable);
}
