import { join } from "node:path";
import { removeAbandonedWrites } from "../core/storage/atomic-file.ts";
import type { CorvantaBackendHost } from "../corvanta-backend-host.ts";
import { recoverLegacyWorkbenchState } from "./restore/legacy-merge.ts";
import { admitQueuedSubmissions } from "./restore/restart-repairs.ts";

type Step = (host: CorvantaBackendHost) => void;

/**
 * What the host does before anybody can call it. A subject that takes up work by itself, such as a queue of jobs or a
 * timer, adds its step behind the restore, and behind what that work needs.
 */
const steps: readonly Step[] = [
  (host) => removeAbandonedWrites(host.storageRoot),
  mergeLegacyState,
  (host) => host.hydrate(),
  admitQueuedSubmissions,
];

export function startHost(host: CorvantaBackendHost): void {
  for (const step of steps) step(host);
}

/** The workbench opens without the older threads when they can't be merged; the next start tries again. */
function mergeLegacyState({ storageRoot, storageFile, legacyStorageFile }: CorvantaBackendHost): void {
  if (!legacyStorageFile) return;
  try {
    recoverLegacyWorkbenchState({
      canonicalFile: storageFile,
      legacyFile: legacyStorageFile,
      markerFile: join(storageRoot, "legacy-merge.json"),
      canonicalBackupFile: join(storageRoot, "workbench-state.before-merge.json"),
    });
  } catch (error) {
    console.warn("The workbench of an earlier release could not be merged; the next start tries again.", error);
  }
}
