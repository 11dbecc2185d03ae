import { hasExactKeys, isRecord } from "../../../../shared/rules.ts";
import type { Session } from "../../../../shared/session/session.ts";
import type { FrozenVideoCorvantaContext } from "../../../../shared/video/context/frozen-context.ts";
import { isOpaqueVideoCorvantaIdentifier } from "../../../../shared/video/identifiers.ts";
import { nowIso } from "../../../core/clock.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import { parseFrozenContext } from "./parse-frozen-context.ts";

/**
 * Stores a checked envelope on its thread. Returns nothing, and leaves all as it was, if the context is refused or can't be
 * written. It never waits, so no other request sees the half-made change.
 */
export function persistVideoCorvantaFrozenContext(
  host: CorvantaBackendHost,
  request: unknown,
): { session: Session; frozen: FrozenVideoCorvantaContext } | undefined {
  if (!isRecord(request) || !hasExactKeys(request, ["sessionId", "frozen"])) return undefined;
  const before = isOpaqueVideoCorvantaIdentifier(request.sessionId) && host.sessions.get(request.sessionId);
  const frozen = parseFrozenContext(request.frozen);
  if (!before || !frozen) return undefined;

  const { recentSessions } = host;
  const session = { ...before, videoCorvantaContext: frozen.envelope };
  host.sessions.set(session.id, session);
  host.upsertRecentSession(session, nowIso());
  try {
    host.persist();
    return { session, frozen };
  } catch (error) {
    console.warn("[video] The video's context could not be saved.", error);
    host.sessions.set(before.id, before);
    host.recentSessions = recentSessions;
    return undefined;
  }
}
