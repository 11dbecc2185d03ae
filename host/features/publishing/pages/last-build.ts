// Many builds begin by emptying their folder, in which HTML Studio also saves the copies of pages that a user has edited.
import { constants, existsSync } from "node:fs";
import { copyFile, link, mkdir, mkdtemp, readdir, rm, stat, statfs, utimes } from "node:fs/promises";
import { tmpdir } from "node:os";
import { dirname, join, relative, sep } from "node:path";
import { isInside, statsOf } from "../../../core/path-identity.ts";
import type { BuildTraces } from "../unfinished/run-notes.ts";
import type { CommandResult } from "../wrangler/run-command.ts";
import { ownFolders } from "./site-files.ts";

const mostCopiedBytes = 1024 ** 3;
const beatMs = 1_000;
/** On a busy machine a build outlives the killed application by some seconds. */
const outliveMs = 10_000;

/** Hears what a kill at this moment would leave behind. */
export type NoteTraces = (traces: Partial<BuildTraces>) => void;

export const isEditedCopy = (path: string): boolean => /-edited(?:-earlier(?:-\d+)?)?\.html$/.test(path);

export interface BuildWatch {
  noteTraces?: NoteTraces | undefined;
  /**
   * Asked once the build has succeeded. With it, a build that fails, is stopped or isn't wanted is undone whole. Only for
   * a folder that holds nothing but builds, since what somebody changes there meanwhile passes for the build's.
   */
  isWanted?: (() => boolean) | undefined;
}

/** Puts back what a failed or stopped build has removed from its folder. Edited copies outlast every build. */
export async function keepingLastBuild(
  project: string,
  folder: string,
  build: () => Promise<CommandResult>,
  { noteTraces = () => {}, isWanted }: BuildWatch = {},
): Promise<CommandResult> {
  if (isInside(project, folder)) return build();
  // No build looks there, and on the same disk a link takes no room.
  const modules = join(project, "node_modules");
  const kept = await mkdtemp(join(statsOf(modules)?.isDirectory() ? modules : tmpdir(), ".last-build-"));
  const names = await filesIn(folder);
  const undo = isWanted && { files: names.length, begunAt: Date.now() };
  const lastBuild = { folder, kept, isReplaced: false, undo };
  noteTraces({ lastBuild });
  // After a kill, the folder's time tells what the build can have written.
  const beat = () => utimes(kept, new Date(), new Date()).catch(() => {});
  const beating = setInterval(beat, beatMs);
  try {
    await place(names, folder, kept, isWanted && (await copyingSmallest(names, folder, kept)));
    const result = await build();
    lastBuild.isReplaced = result.code === 0 && (isWanted?.() ?? true);
    return result;
  } finally {
    clearInterval(beating);
    await beat();
    noteTraces({ lastBuild });
    await restoreLastBuild(lastBuild);
    noteTraces({ lastBuild: undefined });
  }
}

export async function restoreLastBuild({ folder, kept, isReplaced, undo }: NonNullable<BuildTraces["lastBuild"]>) {
  const names = await filesIn(kept);
  // Without a copy of each file, what the build has written is better than nothing.
  if (!isReplaced && undo?.files && undo.files === names.length) await removeWritten(folder, kept, undo.begunAt);
  await place(isReplaced ? names.filter(isEditedCopy) : names, kept, folder);
  // A leftover there does no harm.
  await rm(kept, { recursive: true, force: true, maxRetries: 3 }).catch(() => {});
}

/** Removes what a build has written, unless somebody has built or edited there since its end. */
async function removeWritten(folder: string, kept: string, begunAt: number): Promise<void> {
  const endedAt = (await stat(kept)).mtimeMs + outliveMs;
  const isOfBuild = (name: string) => !isEditedCopy(name) && !name.split(sep).some((part) => ownFolders.has(part));
  const written = (await statsIn(folder, (await filesIn(folder)).filter(isOfBuild))).filter(
    ({ mtimeMs }) => mtimeMs > begunAt,
  );
  if (written.some(({ mtimeMs }) => mtimeMs > endedAt)) return;
  // One that somebody holds open stays.
  await Promise.allSettled(written.map(({ name }) => rm(join(folder, name), { force: true, maxRetries: 3 })));
}

async function filesIn(folder: string): Promise<string[]> {
  const entries = await readdir(folder, { recursive: true, withFileTypes: true }).catch(() => []);
  return entries
    .filter((entry) => entry.isFile())
    .map(({ parentPath, name }) => relative(folder, join(parentPath, name)));
}

/** Without those that are gone meanwhile. */
async function statsIn(folder: string, names: readonly string[]) {
  const look = (name: string) => stat(join(folder, name)).catch(() => null);
  const all = await Promise.all(names.map(async (name) => ({ name, stats: await look(name) })));
  return all.flatMap(({ name, stats }) => (stats ? [{ name, size: stats.size, mtimeMs: stats.mtimeMs }] : []));
}

type PlaceFile = (from: string, to: string) => Promise<void>;

const linkFile: PlaceFile = (from, to) => link(from, to).catch(() => copyFile(from, to));

/**
 * A build may write into the files that are there, and a link would change with them. Pages and scripts are small, so a
 * link has to do for the largest files of a huge folder.
 */
async function copyingSmallest(names: readonly string[], folder: string, kept: string): Promise<PlaceFile> {
  const { bavail, bsize } = await statfs(kept);
  let left = Math.min(mostCopiedBytes, (bavail * bsize) / 10);
  const copied = new Set<string>();
  for (const { name, size } of (await statsIn(folder, names)).sort((one, other) => one.size - other.size)) {
    left -= size;
    if (left < 0) break;
    copied.add(join(folder, name));
  }
  return (from, to) => (copied.has(from) ? copyFile(from, to, constants.COPYFILE_FICLONE) : linkFile(from, to));
}

/** Gives the files of one folder a place in another, and leaves what is there already. */
async function place(names: readonly string[], from: string, to: string, placeFile = linkFile): Promise<void> {
  const missing = names.filter((name) => !existsSync(join(to, name)));
  for (const [folder, files] of Map.groupBy(missing, dirname)) {
    try {
      await mkdir(join(to, folder), { recursive: true });
      await Promise.all(files.map((name) => placeFile(join(from, name), join(to, name))));
    } catch (error) {
      console.warn("[publishing] Files of the last build can't be kept:", error);
    }
  }
}
