import { existsSync, readdirSync } from "node:fs";
import { isRecord } from "../../../shared/rules.ts";
import { uniqueMoment } from "../../core/clock.ts";
import { isRefusedWrite, warnUnwritten } from "../../core/storage/storage-failure.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { hasSecretInTheClear } from "../../providers/settings/provider-secrets.ts";
import { sessionEventRoot } from "../../sessions/state/session-events.ts";
import { forgetAllSessions } from "../../sessions/threads/forget-session.ts";
import {
  readPersistedWorkbenchState,
  readStoredRecord,
  type StoredWorkbenchState,
  withValidMediaRecords,
} from "../document/read-document.ts";
import { isStoredThread, withLoggedThreads } from "./logged-threads.ts";
import { hasLostMembers } from "./lost-members.ts";

/** Brings the workbench back as the last run left it. Once, before anything else reads the host's state. */
export function hydrate(host: CorvantaBackendHost): void {
  const source = [host.storageFile, host.legacyStorageFile].find((file) => file !== null && existsSync(file));
  const isLost = source !== host.storageFile && wasSavedBefore(host);
  const readable = source && !isLost ? readStoredRecord(source) : undefined;
  const stored = readable && !hasLostContent(host, readable) ? readable : undefined;
  const document = stored && withValidMediaRecords(stored);
  const leftOut = document && tryToApply(host, () => withReadableThreads(host, document));
  if (!leftOut) {
    const hasDocument = source !== undefined || isLost;
    if (hasDocument) host.restoredFrom = recover(host, stored ? {} : readable);
    else host.applyState({});
    // What the last save knew of paid media is lost.
    host.velmoraMediaReceiptsBlocked = hasDocument;
  } else {
    // Paid media is blocked by the start that finds its records damaged, and not for good.
    host.velmoraMediaReceiptsBlocked = document.velmoraMediaReceipts !== stored.velmoraMediaReceipts;
    host.velmoraMediaDraftOwnersBlocked = document.velmoraMediaDraftOwners !== stored.velmoraMediaDraftOwners;
  }

  // The next save replaces the file. What can't be taken over must be safe from it first.
  const writer = host.workbenchStateWriter;
  const isRepaired = !leftOut || leftOut.length > 0 || document !== stored;
  const isPreviousDamaged = isLost && host.restoredFrom !== "previous" && existsSync(writer.previousFile);
  const damaged = isPreviousDamaged ? writer.previousFile : isRepaired && source === host.storageFile ? source : null;
  const keptAt = `${damaged}.${leftOut ? "before-repair" : "corrupt"}-${uniqueMoment()}`;
  if (damaged) writer.toSetAside = { file: damaged, keptAt };
  if (leftOut?.length) console.warn(`Invalid records of the stored workbench were left out: ${leftOut.join(", ")}.`);
  writer.keepsReplaced = leftOut !== undefined && leftOut !== null && !holdsOpenKeys(host);

  const hasPaused = host.pauseInterruptedSubmissions();
  const isNew = isRepaired || source !== host.storageFile || !document;
  if (isNew || hasPaused || !isUpToDate(host, document) || holdsOpenKeys(host)) saveIfThereIsRoom(host);
  if (damaged && !leftOut) host.unreadableFile = writer.toSetAside ? damaged : keptAt;
}

/** The first start saves a document before there can be a thread. Nothing of the application removes it. */
function wasSavedBefore(host: CorvantaBackendHost): boolean {
  return existsSync(host.workbenchStateWriter.previousFile) || hasThreadLogs(host);
}

function hasThreadLogs(host: CorvantaBackendHost): boolean {
  const logs = sessionEventRoot(host);
  return existsSync(logs) && readdirSync(logs).some((name) => name.endsWith(".jsonl"));
}

/** A document can be readable and yet lack what the document before or the logs of the threads still tell. */
function hasLostContent(host: CorvantaBackendHost, document: StoredWorkbenchState): boolean {
  const hasLostThreads = !Array.isArray(document.sessions) && hasThreadLogs(host);
  return hasLostThreads || hasLostMembers(document, () => readStoredRecord(host.workbenchStateWriter.previousFile));
}

/** A thread that is damaged in the document may be whole in its log. */
function withReadableThreads(host: CorvantaBackendHost, document: StoredWorkbenchState): StoredWorkbenchState {
  const { sessions = [] } = document;
  const isWhole = Array.isArray(sessions) && sessions.every(isStoredThread);
  return isWhole ? document : withLoggedThreads(document, sessionEventRoot(host));
}

/**
 * Without its document the workbench comes back as the save before left it, completed by the logs of the threads; without
 * that one too, as the logs and the rest of the document tell it.
 */
function recover(host: CorvantaBackendHost, rest: StoredWorkbenchState = {}): "previous" | "logs" | null {
  const previous = readPersistedWorkbenchState(host.workbenchStateWriter.previousFile);
  const withLogs = (document: StoredWorkbenchState) => withLoggedThreads(document, sessionEventRoot(host));
  if (previous && tryToApply(host, () => withLogs(previous))) return "previous";
  const isReadable = tryToApply(host, () => withLogs(withValidMediaRecords(rest)));
  if (isReadable && host.sessions.size > 0) return "logs";
  host.applyState(isReadable ? withValidMediaRecords(rest) : {});
  return null;
}

/** A full disk must not lock the user out of the workbench. The save is tried again by itself. */
function saveIfThereIsRoom(host: CorvantaBackendHost): void {
  try {
    host.persist();
  } catch (error) {
    if (!isRefusedWrite(error)) throw error;
    warnUnwritten("The workbench could not be saved and will be again.", error);
  }
}

/** Returns what was left out of the document; null when it is too broken to be applied. */
function tryToApply(host: CorvantaBackendHost, document: () => StoredWorkbenchState): string[] | null {
  try {
    return host.applyState(document(), { existingPersistedUser: true });
  } catch (error) {
    // A failing disk says nothing about the document.
    if (error instanceof Error && "syscall" in error) throw error;
    console.warn("The stored workbench could not be restored.", error);
    forgetAllSessions(host);
    return null;
  }
}

/** Earlier releases stored the keys of providers in the clear; a save seals them. */
function holdsOpenKeys({ sealedProviderRecord, secretBox }: CorvantaBackendHost): boolean {
  return secretBox.available && sealedProviderRecord !== null && hasSecretInTheClear(sealedProviderRecord.sealed);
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
