import { join } from "node:path";
import { WorkbenchStateWriter } from "../../core/storage/workbench-state-writer.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { PersistScheduler } from "../../sessions/runtime/persist-scheduler.ts";

const fileName = "workbench-state.json";

/** Streamed answers ask for a save with every piece of text, and each save writes the whole workbench. */
const saveDelayMs = 250;

/** Where the workbench is stored, and what is being written. */
export interface SavingState {
  readonly storageFile: string;
  /** The file of an older release, which kept it in another folder. */
  readonly legacyStorageFile: string | null;
  /** Where this start has put a workbench that could not be read. */
  unreadableFile: string | null;
  readonly workbenchStateWriter: WorkbenchStateWriter;
  readonly persistenceScheduler: PersistScheduler;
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
    workbenchStateWriter: new WorkbenchStateWriter(storageFile),
    persistenceScheduler: new PersistScheduler(
      () => host.persist(),
      (error) => console.warn("The workbench could not be saved and will be again.", error),
      saveDelayMs,
      () => host.persistAsync(),
    ),
    pendingPersistence: 0,
    disposed: false,
  };
}
