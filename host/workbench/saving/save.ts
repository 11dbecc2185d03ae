import { AsyncLocalStorage } from "node:async_hooks";
import { setImmediate as nextTurn } from "node:timers/promises";
import { warnUnwritten } from "../../core/storage/storage-failure.ts";
import { atOnce } from "../../core/time-slices.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { encodeDocument } from "./encode-document.ts";

const sliceMilliseconds = 2;
/** Not the number of any event, so it is not stored. */
const unknownCursor = -1;

/** The document describes the workbench, not the session in whose context somebody asks for a save. */
const outsideAnySession = AsyncLocalStorage.snapshot();

/**
 * Resolves when the workbench, as it is now, is on disk. All who ask before the next write begins share it, and the host
 * goes on meanwhile. A write that fails rejects for all of them and is tried again later.
 */
export function saved(host: CorvantaBackendHost): Promise<void> {
  if (host.nextSave) return host.nextSave;
  const save = outsideAnySession(async () => {
    await host.lastSave;
    await nextTurn();
    host.nextSave = null;
    await persistAsync(host);
  });
  host.nextSave = save;
  host.lastSave = save.catch(() => host.schedulePersist());
  return save;
}

/** Asks for a save soon: many small changes become one. */
export function schedulePersist(host: CorvantaBackendHost): void {
  host.persistenceScheduler.request();
}

/** For a change that isn't worth a save of its own: the next one takes it along, or else the last one. */
export function persistWithNext(host: CorvantaBackendHost): void {
  host.persistenceScheduler.note();
}

/** Holds the host until the workbench is on disk, so it is only for rare changes. A failure is thrown and tried again later. */
export function persist(host: CorvantaBackendHost): void {
  const due = [...host.dueAfterSave];
  try {
    outsideAnySession(() => {
      host.workbenchStateWriter.write(atOnce(encode(host)));
    });
  } catch (error) {
    host.schedulePersist();
    throw error;
  }
  runDue(host, due);
}

/** Runs the action once the workbench, as it is now, is on disk, however many saves fail first. */
export function afterSave(host: CorvantaBackendHost, action: () => void): void {
  host.dueAfterSave.add(action);
}

/** One write in the background; callers share one through `saved`. */
export async function persistAsync(host: CorvantaBackendHost): Promise<void> {
  if (host.disposed) return;
  const due = [...host.dueAfterSave];
  host.pendingPersistence += 1;
  try {
    await outsideAnySession(() => host.workbenchStateWriter.writeAsync(encodeInSlices(host)));
  } finally {
    host.pendingPersistence -= 1;
  }
  if (!host.disposed) runDue(host, due);
}

async function encodeInSlices(host: CorvantaBackendHost): Promise<Buffer[] | null> {
  const steps = encode(host);
  for (let deadline = performance.now() + sliceMilliseconds; !host.disposed; ) {
    const step = steps.next();
    if (step.done) return step.value;
    if (performance.now() < deadline) continue;
    await nextTurn();
    deadline = performance.now() + sliceMilliseconds;
  }
  return null;
}

const encode = (host: CorvantaBackendHost) => encodeDocument(host, (sessionId) => syncLog(host, sessionId));

/** The save has succeeded, whatever becomes of these, such as of a file that another program holds. */
function runDue(host: CorvantaBackendHost, due: readonly (() => void)[]): void {
  for (const action of due) {
    if (!host.dueAfterSave.delete(action)) continue;
    try {
      action();
    } catch (error) {
      warnUnwritten("The workbench was saved, but not all was done that had waited for it.", error);
    }
  }
}

/**
 * A log that can't be written must not keep all threads from being saved. Its cursor is dropped, which tells the next start
 * that the log may lack something.
 */
function syncLog(host: CorvantaBackendHost, sessionId: string): void {
  try {
    host.syncSessionEventLog(sessionId);
  } catch (error) {
    if (host.sessionEventCursors.get(sessionId) !== unknownCursor) {
      warnUnwritten(`The log of thread ${sessionId} could not be written and will be when it can.`, error);
    }
    host.sessionEventCursors.set(sessionId, unknownCursor);
  }
}
