// Gives what lies in one folder a place in another: files, links as links, and empty folders.
import { constants, existsSync } from "node:fs";
import {
  copyFile,
  link,
  lstat,
  mkdir,
  readdir,
  readlink,
  rename,
  rm,
  rmdir,
  stat,
  symlink,
  utimes,
} from "node:fs/promises";
import { dirname, join, resolve, sep } from "node:path";
import { statsOf } from "../../../core/path-identity.ts";
import { copyFileAtomic, copyToFreeName } from "../../../core/storage/atomic-file.ts";
import { isFullDisk } from "../../../core/storage/storage-failure.ts";

interface FolderEntries {
  /** Relative. That of an empty folder ends in a separator. */
  names: string[];
  /** By name, where each leads. */
  links: Record<string, string>;
}

const isEmptyFolder = (name: string) => name.endsWith(sep);

/** A name that isn't UTF-8 leads nowhere once it is read, though its file is there. */
export const isGone = (path: string): boolean => !path.includes("\uFFFD") && !existsSync(path);

/** Links are not followed, except for the folder itself. Fails if a part of it can't be listed. */
export async function entriesIn(folder: string): Promise<FolderEntries> {
  const names: string[] = [];
  const links: FolderEntries["links"] = {};
  async function list(inside: string): Promise<void> {
    const path = join(folder, inside);
    const entries = await readdir(path, { withFileTypes: true }).catch((error: NodeJS.ErrnoException) => {
      // Another program may be removing it.
      if (error.code === "ENOTDIR" || isGone(path)) return [];
      throw error;
    });
    if (entries.length === 0 && inside) names.push(inside + sep);
    for (const entry of entries) {
      const name = join(inside, entry.name);
      if (entry.isFile()) names.push(name);
      else if (entry.isSymbolicLink()) links[name] = await readlink(join(folder, name));
      else if (entry.isDirectory()) await list(name);
    }
  }
  await list("");
  return { names, links };
}

type PlaceFile = (from: string, to: string) => Promise<void>;

/** On the same disk a link takes no room. */
export const linkFile: PlaceFile = (from, to) =>
  link(from, to).catch(() => copyFile(from, to, constants.COPYFILE_EXCL));

/** For a file that is written in place, with which a link would change. */
export const copyApart: PlaceFile = async (from, to) => {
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

/** After a kill, a file is there whole or not at all, and its time tells whether somebody has written it since. */
const copyWithTime = async (copy: PlaceFile, from: string, to: string) => {
  const { atime, mtime } = await stat(from);
  await copy(from, to);
  await utimes(to, atime, mtime);
};

export const putBackFile: PlaceFile = (from, to) => link(from, to).catch(() => copyWithTime(copyToFreeName, from, to));

export const replaceFile: PlaceFile = (from, to) =>
  rename(from, to).catch(() => copyWithTime(copyFileAtomic, from, to));

/** The other folder has none of them. Returns what failed. */
export async function place(
  names: readonly string[],
  from: string,
  to: string,
  placeFile: PlaceFile,
): Promise<unknown[]> {
  const makeFolder = (name: string) => mkdir(join(to, name), { recursive: true });
  const failures = failuresOf(await Promise.allSettled(names.filter(isEmptyFolder).map(makeFolder)));
  const files = names.filter((name) => !isEmptyFolder(name));
  for (const [folder, inFolder] of Map.groupBy(files, dirname)) {
    const made = makeFolder(folder);
    const placed = inFolder.map((name) => made.then(() => placeFile(join(from, name), join(to, name))));
    failures.push(...failuresOf(await Promise.allSettled(placed)));
  }
  return failures;
}

/** Leaves what has taken the link's place since, unless it is an empty folder. */
export async function putBackLink(path: string, target: string): Promise<void> {
  const present = () => lstat(path).catch(() => null);
  if ((await present())?.isDirectory()) await rmdir(path).catch(() => {});
  if (await present()) return;
  await mkdir(dirname(path), { recursive: true });
  // Windows makes no other links to folders for everybody.
  const isFolder = statsOf(resolve(dirname(path), target))?.isDirectory();
  await symlink(target, path, isFolder ? "junction" : "file");
}

/** Takes a folder that has replaced a link for the one to which the link led. */
export async function turnIntoLink(folder: string, target: string): Promise<void> {
  if ((await lstat(folder).catch(() => null))?.isDirectory()) {
    const real = resolve(dirname(folder), target);
    const { names } = await entriesIn(folder);
    const [failure] = await place(
      names.filter((name) => !statsOf(join(real, name))),
      folder,
      real,
      putBackFile,
    );
    if (failure) throw failure;
    await rm(folder, { recursive: true });
  }
  await putBackLink(folder, target);
}

export function failuresOf(results: readonly PromiseSettledResult<unknown>[]): unknown[] {
  const failures = results.flatMap((result) => (result.status === "rejected" ? [result.reason] : []));
  if (failures.length > 0) console.warn("[publishing] Files of the last build can't be kept or put back:", failures[0]);
  return failures;
}
