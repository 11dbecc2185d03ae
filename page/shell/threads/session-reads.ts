import type { Session } from "../../../shared/session/session.ts";
import { generations } from "../guards.ts";

type SessionReads = Record<string, Session | null>;

let mediaSessionReadCache: SessionReads = {};
let mediaSessionReadGeneration = -1;

/** The full records of many threads in the order asked for, null where the host has none. Read once until the next refresh. */
export async function loadSessionsForEnumeration(sessionIds: readonly unknown[]): Promise<SessionReads> {
  if (mediaSessionReadGeneration !== generations.bootstrapRefreshGeneration) {
    mediaSessionReadGeneration = generations.bootstrapRefreshGeneration;
    mediaSessionReadCache = {};
  }
  const known = mediaSessionReadCache;
  const ids = [...new Set(sessionIds.map(String))];
  const missing = ids.filter((id) => !(id in known));
  if (missing.length > 0) {
    const sessions = new Map((await corvantaApi.readSessions(missing)).map((session) => [session.id, session]));
    for (const id of missing) known[id] = sessions.get(id) ?? null;
  }
  return Object.fromEntries(ids.map((id) => [id, known[id] ?? null]));
}
