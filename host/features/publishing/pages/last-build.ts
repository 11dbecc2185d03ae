// Many builds begin by emptying their folder, in which HTML Studio also saves the copies of pages that a user has edited.
import { constants, existsSync, lstatSync, readdirSync } from "node:fs";
import { copyFile, link, mkdir, mkdtemp, readdir, readFile, rename, rm, stat, utimes } from "node:fs/promises";
import { dirname, join, relative, sep } from "node:path";
import { isInside, statsOf } from "../../../core/path-identity.ts";
import { writeFileAtomic } from "../../../core/storage/atomic-file.ts";
import { isFullDisk } from "../../../core/storage/storage-failure.ts";
import type { BuildTraces } from "../unfinished/run-notes.ts";
import type { CommandResult } from "../wrangler/run-command.ts";
import { ownFolders } from "./site-files.ts";

const beatMs = 1_000;
/** On a busy machine a build outlives the killed application by some seconds. */
const outliveMs = 5_000;
const mostReadAtOnce = 64;

/** Hears what a kill at this moment would leave behind. */
export type NoteTraces = (traces: Partial<BuildTraces>) => void;

export const isEditedCopy = (path: string): boolean => /-edited(?:-earlier(?:-\d+)?)?\.html$/.test(path);

/** What a build writes itself. Any other file may hold what somebody has stored there since. */
const isOfBuild = (name: string): boolean =>
  /\.(?:html|m?js|css)(?:\.map)?$/i.test(name) &&
  !isEditedCopy(name) &&
  !name.split(sep).some((part) => part === ".git" || ownFolders.has(part));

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
  const kept = await mkdtemp(join(keepIn, "last-build-"));
  const lastBuild = { folder, kept, isReplaced: false, isUndone: Boolean(isWanted) };
  try {
    // Half of a copy must not replace a page: a kill before all are there leaves only something to remove.
    noteTraces({ siteCopy: kept });
    const failures = await place(await filesIn(folder), folder, kept, isWanted ? keepFile : linkFile);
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

/** Fails if a file can't be put back, and keeps all that is left for another try. */
export async function restoreLastBuild(
  { folder, kept, isReplaced, isUndone }: NonNullable<BuildTraces["lastBuild"]>,
  wasKilled = false,
): Promise<void> {
  const names = await filesIn(kept);
  const present = new Set(await filesIn(folder));
  const endedAt = wasKilled ? (statsOf(kept)?.mtimeMs ?? 0) + outliveMs : Infinity;
  const pages = names.filter((name) => present.has(name) && isOfBuild(name));
  const newer = wasKilled ? await changedSince(endedAt, folder, pages) : new Set<string>();
  // A single one may have been written by hand.
  const isOver = isReplaced || (wasKilled && newer.size > pages.length / 2);
  const missing = names.filter((name) => !existsSync(join(folder, partOfRepository(name) ?? name)));
  const wanted = isOver ? missing.filter(isEditedCopy) : withoutDeleted(missing, folder, endedAt);
  const changeable = isUndone && !isOver ? pages.filter((name) => !newer.has(name)) : [];
  // First, since it takes no room and may give some.
  const failures = await putBackChanged(changeable, kept, folder);
  // A repository is there once its "HEAD" is, which lies above its other folders.
  failures.push(...(await place(wanted.toReversed(), kept, folder)));
  if (failures.length > 0) throw failures[0];
  await removeKept(kept);
}

/** A leftover there does no harm. */
const removeKept = (kept: string) => rm(kept, { recursive: true, force: true, maxRetries: 3 }).catch(() => {});

/** Single files of an earlier state would damage a repository that is still there. */
const partOfRepository = (name: string): string | undefined => {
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
function withoutDeleted(missing: readonly string[], folder: string, endedAt: number): string[] {
  function isClearedSince(place: string): boolean {
    const stats = statsOf(join(folder, place));
    if (!stats) return place !== "." && isClearedSince(dirname(place));
    if (stats.mtimeMs <= endedAt) return false;
    // What was added last is as new as its folder.
    const isAdded = (name: string) => lstatSync(join(folder, place, name)).ctimeMs > stats.mtimeMs - beatMs;
    return !readdirSync(join(folder, place)).some(isAdded);
  }
  return [...Map.groupBy(missing, dirname)].flatMap(([place, names]) =>
    isClearedSince(place) ? names.filter((name) => !isOfBuild(name)) : names,
  );
}

async function filesIn(folder: string): Promise<string[]> {
  const entries = await readdir(folder, { recursive: true, withFileTypes: true }).catch(() => []);
  return entries
    .filter((entry) => entry.isFile())
    .map(({ parentPath, name }) => relative(folder, join(parentPath, name)));
}

type PlaceFile = (from: string, to: string) => Promise<void>;

/** On the same disk a link takes no room. */
const linkFile: PlaceFile = (from, to) => link(from, to).catch(() => copyFile(from, to, constants.COPYFILE_EXCL));

/** A build may write into the pages that are there, and a link would change with them. */
const keepFile: PlaceFile = async (from, to) => {
  if (!isOfBuild(from)) return linkFile(from, to);
  try {
    await copyFile(from, to, constants.COPYFILE_FICLONE);
  } catch (error) {
    await rm(to, { force: true });
    if (isFullDisk(error)) throw error;
    await link(from, to).catch(() => {
      throw error;
    });
  }
};

/** Gives files of one folder a place in another, which has none of them. Returns what failed. */
async function place(names: readonly string[], from: string, to: string, placeFile = linkFile): Promise<unknown[]> {
  const failures: unknown[] = [];
  for (const [folder, files] of Map.groupBy(names, dirname)) {
    const made = mkdir(join(to, folder), { recursive: true });
    const placed = files.map((name) => made.then(() => placeFile(join(from, name), join(to, name))));
    failures.push(...failuresOf(await Promise.allSettled(placed)));
  }
  return failures;
}

async function putBackChanged(names: readonly string[], kept: string, folder: string): Promise<unknown[]> {
  async function putBack(name: string): Promise<void> {
    const [last, present] = await Promise.all([kept, folder].map((place) => readFile(join(place, name))));
    if (last!.equals(present!)) return;
    await rename(join(kept, name), join(folder, name)).catch(() => writeFileAtomic(join(folder, name), last!));
  }
  const failures: unknown[] = [];
  for (let start = 0; start < names.length; start += mostReadAtOnce)
    failures.push(...failuresOf(await Promise.allSettled(names.slice(start, start + mostReadAtOnce).map(putBack))));
  return failures;
}

function failuresOf(results: readonly PromiseSettledResult<unknown>[]): unknown[] {
  const failures = results.flatMap((result) => (result.status === "rejected" ? [result.reason] : []));
  if (failures.length > 0) console.warn("[publishing] Files of the last build can't be kept or put back:", failures[0]);
  return failures;
}
