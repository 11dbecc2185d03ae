import { copyFileSync, existsSync, mkdirSync, readFileSync, realpathSync } from "node:fs";
import { dirname, resolve } from "node:path";
import { commandWorkspaceKey, sameWorkspacePath } from "../../../shared/paths.ts";
import { isRecord } from "../../../shared/rules.ts";
import { nowIso } from "../../core/clock.ts";
import { writeFileAtomicSync } from "../../core/storage/atomic-file.ts";
import { writePersistedWorkbenchState } from "../../core/storage/workbench-state-writer.ts";
import { readPersistedWorkbenchState, type StoredWorkbenchState } from "../document/read-document.ts";

export interface LegacyMergeOptions {
  canonicalFile: string;
  /** The state of an older release, which is left as it is. */
  legacyFile: string;
  /** Written after a merge: a second one would bring back what was deleted since. */
  markerFile: string;
  /** Ends in ".json". */
  canonicalBackupFile: string;
}

export interface LegacyMergeResult {
  status: "same-path" | "already-completed" | "legacy-missing" | "legacy-invalid" | "completed";
  legacySessionCount: number;
  canonicalSessionCount: number;
  mergedSessionCount: number;
}

/** Brings the threads of an older release into the workbench, once for each installation. */
export function recoverLegacyWorkbenchState(options: LegacyMergeOptions): LegacyMergeResult {
  const { canonicalFile, legacyFile, markerFile, canonicalBackupFile } = options;
  const canonical = readPersistedWorkbenchState(canonicalFile);
  const canonicalSessionCount = listOf(canonical?.sessions).length;
  const unmerged = (status: LegacyMergeResult["status"]): LegacyMergeResult => ({
    status,
    legacySessionCount: 0,
    canonicalSessionCount,
    mergedSessionCount: canonicalSessionCount,
  });
  if (sameWorkspacePath(realPath(canonicalFile), realPath(legacyFile))) return unmerged("same-path");
  if (existsSync(markerFile)) return unmerged("already-completed");
  if (!existsSync(legacyFile)) return unmerged("legacy-missing");
  const legacy = readPersistedWorkbenchState(legacyFile);
  if (!legacy) return unmerged("legacy-invalid");

  mkdirSync(dirname(canonicalFile), { recursive: true });
  if (existsSync(canonicalFile)) backUp(canonicalFile, canonicalBackupFile);
  const merged = mergeLegacyWorkbenchState(legacy, canonical);
  writePersistedWorkbenchState(canonicalFile, merged);
  const counts = {
    legacySessionCount: listOf(legacy.sessions).length,
    canonicalSessionCount,
    mergedSessionCount: listOf(merged.sessions).length,
  };
  writeFileAtomicSync(markerFile, `${JSON.stringify({ version: 1, completedAt: nowIso(), ...counts })}\n`);
  return { status: "completed", ...counts };
}

const canonicalMembers = [
  "developerSettings",
  "permissionPolicy",
  "providerSettings",
  "providerUsage",
  "routePolicy",
  "accountAuth",
  "preferences",
];

/** The older document with the threads, folders and settings of the present one, which win wherever both have them. */
export function mergeLegacyWorkbenchState(
  legacy: StoredWorkbenchState,
  canonical: StoredWorkbenchState | undefined,
): StoredWorkbenchState {
  if (!canonical) return legacy;
  const merged = (member: string, keyOf: (item: Record<string, unknown>) => unknown) =>
    mergeByKey(listOf(legacy[member]), listOf(canonical[member]), keyOf);
  return {
    ...legacy,
    ...Object.fromEntries(canonicalMembers.map((member) => [member, canonical[member]])),
    recentProjects: merged("recentProjects", ({ path }) => commandWorkspaceKey(String(path))),
    recentSessions: merged("recentSessions", ({ id }) => id),
    sessions: merged("sessions", ({ id }) => id),
  };
}

/** The older items in their order, each as the present list has it, then what only the present list has. */
export function mergeByKey<Item>(
  legacyItems: readonly Item[],
  canonicalItems: readonly Item[],
  keyOf: (item: Item) => unknown,
): Item[] {
  const canonical = new Map(canonicalItems.map((item) => [keyOf(item), item]));
  const legacyKeys = new Set(legacyItems.map(keyOf));
  return [
    ...legacyItems.map((item) => canonical.get(keyOf(item)) ?? item),
    ...canonicalItems.filter((item) => !legacyKeys.has(keyOf(item))),
  ];
}

/** A merge that was cut short may be repeated weeks later, so an earlier backup with other content stays beside this one. */
function backUp(file: string, backupFile: string): void {
  const content = readFileSync(file);
  let backup = backupFile;
  for (let number = 2; existsSync(backup) && !readFileSync(backup).equals(content); number++) {
    backup = backupFile.replace(/\.json$/, `-${number}.json`);
  }
  copyFileSync(file, backup);
}

function realPath(path: string): string {
  return existsSync(path) ? realpathSync(path) : resolve(path);
}

function listOf(stored: unknown): Record<string, unknown>[] {
  return Array.isArray(stored) ? stored.filter(isRecord) : [];
}
