import { lstat } from "node:fs/promises";
import { dirname, isAbsolute, relative, resolve, sep } from "node:path";

export const isNotFound = (error: unknown): boolean => (error as NodeJS.ErrnoException | null)?.code === "ENOENT";

/** True if the path is the root or lies below it, by name. Unlike `isInside`, letter case counts on every Unix. */
export function isWithin(root: string, path: string): boolean {
  const below = relative(root, path);
  return below !== ".." && !below.startsWith(`..${sep}`) && !isAbsolute(below);
}

/** The paths on the way down to `path`, which is the last. They begin below `root`, or else at the top of the disk. */
export function pathsDownTo(path: string, root?: string): string[] {
  const absolute = resolve(path);
  if (root !== undefined && relative(root, absolute) === "") return [];
  const parent = dirname(absolute);
  return parent === absolute ? [absolute] : [...pathsDownTo(parent, root), absolute];
}

/** Inspects a path without following a link. Returns null if nothing is there. */
export async function lstatIfPresent(path: string) {
  try {
    return await lstat(path);
  } catch (error) {
    if (isNotFound(error)) return null;
    throw error;
  }
}

export async function assertNoSymbolicLinks(
  path: string,
  refusal = "Video Corvanta path contains a symbolic link",
): Promise<void> {
  for (const step of pathsDownTo(path)) if ((await lstat(step)).isSymbolicLink()) throw new Error(refusal);
}

/** As `assertNoSymbolicLinks`, for a path whose end may not exist yet. */
export async function assertExistingPathHasNoSymbolicLinks(path: string): Promise<void> {
  try {
    await assertNoSymbolicLinks(path);
  } catch (error) {
    if (!isNotFound(error)) throw error;
  }
}

/** Every existing path from below `root` down to `path` must be a real folder. */
export async function assertExistingFoldersAreReal(root: string, path: string, refusal: string): Promise<void> {
  if (!isWithin(root, path)) throw new Error(refusal);
  for (const step of pathsDownTo(path, root)) {
    const stats = await lstatIfPresent(step);
    if (!stats) return;
    if (!stats.isDirectory()) throw new Error(refusal);
  }
}
