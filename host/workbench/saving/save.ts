import { AsyncLocalStorage } from "node:async_hooks";
import { setImmediate as nextTurn } from "node:timers/promises";
import { JsonText } from "../../core/storage/workbench-state-writer.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import {
  buildPersistedState,
  type PersistedWorkbenchState,
  type ThreadEntry,
  threadEntry,
} from "../document/persisted-state.ts";

const sliceMilliseconds = 4;
/** No number of an event, so it is not stored. */
const unknownCursor = -1;

/** The document tells of the workbench and not of the session in whose context somebody asks for a save. */
const outsideAnySession = AsyncLocalStorage.snapshot();

/** On return the workbench is in its file; whoever changed something that must not be lost undoes it when this fails. */
export function persist(host: CorvantaBackendHost): void {
  outsideAnySession(() => {
    for (const sessionId of host.sessions.keys()) syncLog(host, sessionId);
    host.workbenchStateWriter.write(buildPersistedState(host));
  });
}

/** Asks for a save soon: many small changes become one. */
export function schedulePersist(host: CorvantaBackendHost): void {
  host.persistenceScheduler.request();
}

/** Resolves when the workbench, as it is now, is on disk. */
export function saved(host: CorvantaBackendHost): Promise<void> {
  return persistAsync(host);
}

/** Saves without holding up other work for longer than a moment, however many sessions there are. */
export async function persistAsync(host: CorvantaBackendHost): Promise<void> {
  if (host.disposed) return;
  host.pendingPersistence += 1;
  try {
    await outsideAnySession(() => host.workbenchStateWriter.writeAsync(captureInSlices(host)));
  } finally {
    host.pendingPersistence -= 1;
  }
}

/** Each session is taken whole at one moment; what changes later is saved by whoever changes it. */
async function captureInSlices(host: CorvantaBackendHost): Promise<PersistedWorkbenchState | null> {
  const sessions: ThreadEntry[] = [];
  let deadline = performance.now() + sliceMilliseconds;
  for (const sessionId of [...host.sessions.keys()]) {
    syncLog(host, sessionId);
    if (host.sessions.has(sessionId))
      sessions.push({ sessionId, members: asTexts(threadEntry(host, sessionId).members) });
    if (performance.now() < deadline) continue;
    await nextTurn();
    if (host.disposed) return null;
    deadline = performance.now() + sliceMilliseconds;
  }
  return buildPersistedState(host, sessions);
}

/**
 * A log that can't be written must not keep all threads from being saved. Its cursor goes, by which the next start knows
 * that the log may lack something.
 */
function syncLog(host: CorvantaBackendHost, sessionId: string): void {
  try {
    host.syncSessionEventLog(sessionId);
  } catch (error) {
    if (host.sessionEventCursors.get(sessionId) !== unknownCursor) {
      console.warn(`The log of thread ${sessionId} could not be written and will be when it can.`, error);
    }
    host.sessionEventCursors.set(sessionId, unknownCursor);
  }
}

/** A text needs no copy, and the many records of a session leave nothing behind for the collector. */
function asTexts(members: ThreadEntry["members"]): ThreadEntry["members"] {
  const texts = Object.entries(members).map(([name, value]) => [
    name,
    value === undefined ? value : new JsonText(value),
  ]);
  return Object.fromEntries(texts);
}
