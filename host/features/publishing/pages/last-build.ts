// Many builds begin by emptying their folder, in which HTML Studio also saves the copies of pages that a user has edited.
import { existsSync, lstatSync, readdirSync } from "node:fs";
import { mkdtemp, readFile, readlink, rm, stat, utimes } from "node:fs/promises";
import { dirname, join, sep } from "node:path";
import { isInside, statsOf } from "../../../core/path-identity.ts";
import { isFullDisk } from "../../../core/storage/storage-failure.ts";
import type { BuildTraces } from "../unfinished/run-notes.ts";
import type { CommandResult } from "../wrangler/run-command.ts";
import { builtFileTest, isEditedCopy } from "./built-files.ts";
import {
  copyApart,
  entriesIn,
  failuresOf,
  linkFile,
  place,
  putBackFile,
  putBackLink,
  replaceFile,
  turnIntoLink,
} from "./folder-entries.ts";

const beatMs = 1_000;
const mostReadAtOnce = 64;

/** Hears what a kill at this moment would leave behind. */
export type NoteTraces = (traces: Partial<BuildTraces>) => void;

export interface BuildWatch {
  /** Where no build of a project removes anything: a clean install empties the folder of the packages. */
  keepIn: string;
  noteTraces?: NoteTraces | undefined;
  /**
   * Asked once the build has succeeded. With it, a build that fails, is stopped or isn't wanted leaves the pages and
   * scripts that were there as they were. Only for a folder whose pages nobody writes by hand.
   */
  isWanted?: (() => boolean) | undefined;
}

/** Puts back what a failed or stopped build has removed from its folder. Edited copies outlast every build. */
export async function keepingLastBuild(
  project: string,
  folder: string,
  build: () => Promise<CommandResult>,
  { keepIn, noteTraces = () => {}, isWanted }: BuildWatch,
): Promise<CommandResult> {
  if (isInside(project, folder)) return build();
  const { names, links } = await entriesIn(folder);
  const itself = await readlink(folder).catch(() => null);
  if (itself) links["."] = itself;
  const kept = await mkdtemp(join(keepIn, "last-build-"));
  const lastBuild = { folder, kept, links, isReplaced: false, isUndone: Boolean(isWanted) };
  // A build may write into the pages that are there.
  const isBuilt = builtFileTest(names);
  const apart = names.filter((name) => isWanted && isBuilt(name));
  const linked = names.filter((name) => !isWanted || !isBuilt(name));
  try {
    // Half of a copy must not replace a page: a kill before all are there leaves only something to remove.
    noteTraces({ siteCopy: kept });
    const failures = await place(apart, folder, kept, copyApart);
    failures.push(...(await place(linked, folder, kept, linkFile)));
    const fullDisk = failures.find(isFullDisk);
    if (fullDisk) throw fullDisk;
    noteTraces({ siteCopy: undefined, lastBuild });
  } catch (error) {
    await removeKept(kept);
    throw error;
  }
  // After a kill, the folder's time tells what the build can have written.
  const beat = () => utimes(kept, new Date(), new Date()).catch(() => {});
  const beating = setInterval(beat, beatMs);
  try {
    const result = await build();
    lastBuild.isReplaced = result.code === 0 && (isWanted?.() ?? true);
    return result;
  } finally {
    clearInterval(beating);
    await beat();
    try {
      if (lastBuild.isReplaced) noteTraces({ lastBuild });
    } catch (error) {
      console.warn("[publishing] The end of a build can't be noted:", error);
    }
    try {
      await restoreLastBuild(lastBuild);
      noteTraces({ lastBuild: undefined });
    } catch (error) {
      console.warn("[publishing] The next start tries again to put back the last build:", error);
    }
  }
}

/**
 * After a kill, `outlivedMs` says how long the build may have gone on without the application. Fails if a file can't be put
 * back, and keeps all that is left for another try.
 */
export async function restoreLastBuild(
  { folder, kept, links = {}, isReplaced, isUndone }: NonNullable<BuildTraces["lastBuild"]>,
  outlivedMs: number | null = null,
): Promise<void> {
  const { names } = await entriesIn(kept);
  const present = await entriesIn(folder);
  const presentNames = new Set(present.names);
  const isBuilt = builtFileTest([...names, ...presentNames]);
  const wasKilled = outlivedMs !== null;
  const endedAt = wasKilled ? (statsOf(kept)?.mtimeMs ?? 0) + outlivedMs : Infinity;
  const pages = names.filter((name) => presentNames.has(name) && isBuilt(name));
  const newer = wasKilled ? await changedSince(endedAt, folder, pages) : new Set<string>();
  // A single one may have been written by hand.
  const isOver = isReplaced || (wasKilled && newer.size > pages.length / 2);
  const isThere = (name: string) => existsSync(join(folder, name));
  const missing = names.filter((name) => !isThere(name) && !isThere(headOfRepository(name) ?? name));
  const missingLinks = Object.keys(links).filter((name) => !(name in present.links));
  const wantedOf = (lost: readonly string[]) =>
    isOver ? lost.filter(isEditedCopy) : withoutDeleted(lost, folder, endedAt, isBuilt);
  const [wanted, wantedLinks] = [wantedOf(missing), wantedOf(missingLinks)];
  const changeable = isUndone && !isOver ? pages.filter((name) => !newer.has(name)) : [];
  // First, since it takes no room and may give some.
  const failures = await putBackChanged(changeable, kept, folder);
  // A repository is there once its "HEAD" is, which lies above its other folders.
  failures.push(...(await place(wanted.toReversed(), kept, folder, putBackFile)));
  if (failures.length > 0) throw failures[0];
  if (wantedLinks.includes(".")) await turnIntoLink(folder, links["."]!);
  for (const name of wantedLinks) await putBackLink(join(folder, name), links[name]!);
  await removeKept(kept);
}

/** A leftover there does no harm. */
const removeKept = (kept: string) => rm(kept, { recursive: true, force: true, maxRetries: 3 }).catch(() => {});

/** Single files of an earlier state would damage a repository that is still there. */
const headOfRepository = (name: string): string | undefined => {
  const parts = name.split(sep);
  const place = parts.indexOf(".git");
  return place < 0 || place === parts.length - 1 ? undefined : join(...parts.slice(0, place + 1), "HEAD");
};

async function changedSince(time: number, folder: string, names: readonly string[]): Promise<Set<string>> {
  const isNewer = await Promise.all(
    names.map((name) =>
      stat(join(folder, name)).then(
        ({ mtimeMs }) => mtimeMs > time,
        () => false,
      ),
    ),
  );
  return new Set(names.filter((_, index) => isNewer[index]));
}

/** A page that is missing where somebody has deleted something since the build may be one that they took away. */
function withoutDeleted(
  missing: readonly string[],
  folder: string,
  endedAt: number,
  isBuilt: (name: string) => boolean,
): string[] {
  function isClearedSince(place: string): boolean {
    const stats = statsOf(join(folder, place));
    if (!stats) return place !== "." && isClearedSince(dirname(place));
    if (stats.mtimeMs <= endedAt) return false;
    // What was added last is as new as its folder.
    const isAdded = (name: string) => lstatSync(join(folder, place, name)).ctimeMs > stats.mtimeMs - beatMs;
    return !readdirSync(join(folder, place)).some(isAdded);
  }
  return [...Map.groupBy(missing, dirname)].flatMap(([place, names]) =>
    isClearedSince(place) ? names.filter((name) => !isBuilt(name)) : names,
  );
}

async function putBackChanged(names: readonly string[], kept: string, folder: string): Promise<unknown[]> {
  async function putBack(name: string): Promise<void> {
    const [last, present] = await Promise.all([kept, folder].map((place) => readFile(join(place, name))));
    if (last!.equals(present!)) return;
    await replaceFile(join(kept, name), join(folder, name));
  }
  const failures: unknown[] = [];
  for (let start = 0; start < names.length; start += mostReadAtOnce)
    failures.push(...failuresOf(await Promise.allSettled(names.slice(start, start + mostReadAtOnce).map(putBack))));
  return failures;
}
