/*
 * Readies the host in a fixed order: leftovers of earlier writes go, an older workbench is merged,
 * the records are filled in, and then the subjects start. The merge works on files alone, so it
 * has to come before `hydrate` for the host to see its result.
 */
import { join } from "node:path";
import { keepWriteNotes, removeAbandonedWrites } from "../core/storage/noted-writes.ts";
import type { CorvantaBackendHost } from "../corvanta-backend-host.ts";
import { sessionEventRoot } from "../sessions/state/session-events.ts";
import { startSteps } from "./order.ts";
import { recoverLegacyWorkbenchState } from "./restore/legacy-merge.ts";

/** What the host does before anybody can call it. */
export function startHost(host: CorvantaBackendHost): void {
  for (const folder of [host.storageRoot, sessionEventRoot(host)]) removeAbandonedWrites(folder);
  keepWriteNotes(join(host.storageRoot, "writes-under-way"));
  mergeLegacyState(host);
  host.hydrate();
  // The steps are the outer loop, so one step is called on all subjects before the next step is
  // called on any.
  for (const step of startSteps) {
    for (const { start } of host.subjects) start?.[step]?.(host);
  }
}

/** The workbench opens without the older threads when they can't be merged; the next start tries again. */
function mergeLegacyState({ storageRoot, storageFile, legacyStorageFile }: CorvantaBackendHost): void {
  // Null when the older release used the same folder.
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
