// Many builds begin by emptying their folder, in which HTML Studio also saves the copies of pages that a user has edited.
import { existsSync, lstatSync, readdirSync } from "node:fs";
import { mkdtemp, readFile, readlink, rm, stat, utimes } from "node:fs/promises";
import { dirname, join, relative, sep } from "node:path";
import { isInside, statsOf } from "../../../core/path-identity.ts";
import { isFullDisk } from "../../../core/storage/storage-failure.ts";
import { requireProject } from "../html-studio/source-file.ts";
import { isEditedCopy } from "../site/edited-copy.ts";
import type { BuildTraces } from "../unfinished/run-notes.ts";
import type { CommandResult } from "../wrangler/run-command.ts";
import { builtFileTest } from "./built-files.ts";
import {
  copyApart,
  entriesIn,
  failuresOf,
  isGone,
  linkFile,
  place,
  putBackFile,
  putBackLink,
  replaceFile,
  turnIntoLink,
} from "./folder-entries.ts";

const beatMs = 1_000;
const mostReadAtOnce = 64;

type LastBuild = NonNullable<BuildTraces["lastBuild"]>;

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
  const { names, links } = await entriesIn(folder).catch(refuseBuild);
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
    // Only a build whose last pages aren't wanted back makes them anew.
    const canBeMissing = (path: string) =>
      isInside(path, folder) && (isGone(path) || (!isWanted && isBuilt(relative(folder, path))));
    const failure = failures.find((error) => {
      const { path } = error as NodeJS.ErrnoException;
      return isFullDisk(error) || !path || !canBeMissing(path);
    });
    if (failure) refuseBuild(failure);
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
      requireProject(project);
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
  { folder, kept, links = {}, isReplaced, isUndone }: LastBuild,
  outlivedMs: number | null = null,
): Promise<void> {
  const { names } = await entriesIn(kept);
  const isBuilt = builtFileTest(names);
  const wasKilled = outlivedMs !== null;
  const endedAt = wasKilled ? (statsOf(kept)?.mtimeMs ?? 0) + outlivedMs : Infinity;
  await removeNewLinks({ folder, links, isReplaced }, names, endedAt);
  const present = await timesOf(folder, names);
  const pages = names.filter((name) => present.has(name) && isBuilt(name));
  const newer = new Set(pages.filter((name) => present.get(name)! > endedAt));
  // A single one may have been written by hand.
  const isOver = isReplaced || newer.size > pages.length / 2;
  const isThere = (name: string) => present.has(name) || existsSync(join(folder, headOfRepository(name) ?? name));
  const missing = names.filter((name) => !isThere(name));
  const missingLinks = Object.keys(links).filter((name) => !isLink(join(folder, name)));
  function wantedOf(lost: readonly string[]): string[] {
    if (isReplaced) return lost.filter(isEditedCopy);
    // Somebody has built the site since, into a folder that is to stay one.
    if (isOver) return lost.filter((name) => name !== "." && !isBuilt(name));
    return withoutDeleted(lost, folder, endedAt, isBuilt);
  }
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

function refuseBuild(error: unknown): never {
  const { path } = error as NodeJS.ErrnoException;
  if (isFullDisk(error) || !path) throw error;
  const reason = "Its name or its permissions keep it from being read, so a failed build would lose it";
  throw new Error(`Nothing was built. ${reason}: ${path}`, { cause: error });
}

/** A leftover there does no harm. */
const removeKept = (kept: string) => rm(kept, { recursive: true, force: true, maxRetries: 3 }).catch(() => {});

/** Single files of an earlier state would damage a repository that is still there. */
const headOfRepository = (name: string): string | undefined => {
  const parts = name.split(sep);
  const place = parts.indexOf(".git");
  return place < 0 || place === parts.length - 1 ? undefined : join(...parts.slice(0, place + 1), "HEAD");
};

const isLink = (path: string): boolean => lstatSync(path, { throwIfNoEntry: false })?.isSymbolicLink() ?? false;

/** Of those that are there, when each was written. */
async function timesOf(folder: string, names: readonly string[]): Promise<Map<string, number>> {
  const times = new Map<string, number>();
  const note = async (name: string) => times.set(name, (await stat(join(folder, name))).mtimeMs);
  await Promise.allSettled(names.map(note));
  return times;
}

/**
 * Whoever writes through a link that has taken a folder's place changes what it leads to. Fails where the link is meant to
 * stay.
 */
async function removeNewLinks(
  { folder, links, isReplaced }: Required<Pick<LastBuild, "folder" | "links" | "isReplaced">>,
  names: readonly string[],
  endedAt: number,
): Promise<void> {
  const foldersAbove = (name: string): string[] =>
    name === "." ? [name] : [...foldersAbove(dirname(name)), dirname(name)];
  const written = [...names, ...Object.keys(links)].filter((name) => !isReplaced || isEditedCopy(name));
  for (const place of new Set(written.flatMap(foldersAbove))) {
    const path = join(folder, place);
    const last = links[place];
    if (!isLink(path) || (last && (isReplaced || (await readlink(path)) === last))) continue;
    if (isReplaced || lstatSync(path).mtimeMs > endedAt)
      throw new Error(`A link has taken this folder's place: ${path}`);
    await rm(path);
    if (last) await putBackLink(path, last);
  }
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
