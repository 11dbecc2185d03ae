import { join } from "node:path";
import { JsonCache } from "../../core/storage/json-cache.ts";
import { warnUnwritten } from "../../core/storage/storage-failure.ts";
import { WorkbenchStateWriter } from "../../core/storage/workbench-state-writer.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { PersistScheduler } from "../../sessions/runtime/persist-scheduler.ts";

const fileName = "workbench-state.json";

/** A turn asks for a save at every step, and each save writes the whole workbench. */
const saveDelayMs = 250;

/** Where the workbench is stored, and what is being written. */
export interface SavingState {
  readonly storageFile: string;
  /** The file of an older release, which kept it in another folder. */
  readonly legacyStorageFile: string | null;
  /** Where this start has put a workbench that could not be read. */
  unreadableFile: string | null;
  /** What this start has restored the workbench from instead: the document before, or the logs of the threads alone. */
  restoredFrom: "previous" | "logs" | null;
  readonly workbenchStateWriter: WorkbenchStateWriter;
  readonly persistenceScheduler: PersistScheduler;
  readonly savedJson: JsonCache;
  /** The shared write that has not begun yet. */
  nextSave: Promise<void> | null;
  /** Fulfilled when the newest shared write has ended, however it did. */
  lastSave: Promise<void>;
  readonly dueAfterSave: Set<() => void>;
  /** The saves in the background that have not ended. */
  pendingPersistence: number;
  /** Nothing is saved in the background any more. */
  disposed: boolean;
}

export function createSavingState(host: CorvantaBackendHost): SavingState {
  const { storageRoot, options } = host;
  const legacyRoot = options.storageLayout?.legacyStateRoot() ?? storageRoot;
  const storageFile = join(storageRoot, fileName);
  return {
    storageFile,
    legacyStorageFile: legacyRoot === storageRoot ? null : join(legacyRoot, fileName),
    unreadableFile: null,
    restoredFrom: null,
    workbenchStateWriter: new WorkbenchStateWriter(storageFile),
    persistenceScheduler: new PersistScheduler(
      () => host.persist(),
      (error) => warnUnwritten("The workbench could not be saved and will be again.", error),
      saveDelayMs,
      () => host.saved(),
    ),
    // The tests set this, so that each of their hosts compares what it writes with a fresh encoding.
    savedJson: new JsonCache({ verify: process.env.CORVANTA_VERIFY_SAVES === "1" }),
    nextSave: null,
    lastSave: Promise.resolve(),
    dueAfterSave: new Set(),
    pendingPersistence: 0,
    disposed: false,
  };
}
