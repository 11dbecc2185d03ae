import { copyFileSync, existsSync, renameSync } from "node:fs";
import { isRecord } from "../../../shared/rules.ts";
import { uniqueMoment } from "../../core/clock.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { readStoredRecord, type StoredWorkbenchState, withValidMediaRecords } from "../document/read-document.ts";

/** Brings the workbench back as the last run left it. Once, before anything else reads the host's state. */
export function hydrate(host: CorvantaBackendHost): void {
  const source = [host.storageFile, host.legacyStorageFile].find((file) => file !== null && existsSync(file));
  const stored = source ? readStoredRecord(source) : undefined;
  const document = stored && withValidMediaRecords(stored);
  if (source === host.storageFile) {
    // The next save replaces the file. What can't be taken over must be safe from it first, or the start has to fail.
    if (!document) {
      host.unreadableFile = `${source}.corrupt-${uniqueMoment()}`;
      renameSync(source, host.unreadableFile);
    } else if (document !== stored) copyFileSync(source, `${source}.before-repair-${uniqueMoment()}`);
  }

  if (document) host.applyState(document, { existingPersistedUser: true });
  else host.applyState({ velmoraMediaReceiptsBlocked: source !== undefined });
  const hasPaused = host.pauseInterruptedSubmissions();
  host.restoreUserPauses();
  if (hasPaused || source !== host.storageFile || !document || !isUpToDate(host, document)) host.persist();
}

/** False for a document in which the restore has mended or completed something. */
function isUpToDate(host: CorvantaBackendHost, document: StoredWorkbenchState): boolean {
  const { welcomeStateVersion, preferences, recentSessions, recentProjects } = document;
  const tour = isRecord(preferences) ? preferences.newUserTour : undefined;
  const restoredTimes = new Map<unknown, string>(host.recentSessions.map(({ id, updatedAt }) => [id, updatedAt]));
  const isKept = (row: unknown) => isRecord(row) && restoredTimes.get(row.id) === row.updatedAt;
  const tellsUse = (project: unknown) => isRecord(project) && project.hasSession !== undefined;
  return (
    welcomeStateVersion === 1 &&
    isRecord(tour) &&
    tour.version === 2 &&
    listOf(recentSessions).every(isKept) &&
    listOf(recentProjects).every(tellsUse)
  );
}

const listOf = (stored: unknown): unknown[] => (Array.isArray(stored) ? stored : []);
