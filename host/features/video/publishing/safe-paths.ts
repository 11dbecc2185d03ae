/*
 * Path checks for a promotion, each of which throws on refusal. `safeRoots` looks at the two
 * roots, `safeAncestors` at the folders leading to a path, and `safeExisting` adds the path
 * itself. They describe the disk at the moment of the call, so a change afterwards needs a new
 * check.
 */
import { lstat, realpath } from "node:fs/promises";
import { relative } from "node:path";
import { isWithin, lstatIfPresent, pathsDownTo } from "../files/link-free-path.ts";

export const UNSAFE_PATH = "promotion path is unsafe";

/**
 * Ignores differences of spelling, such as `/a/b/` and `/a/b`.
 */
export const isSamePath = (one: string, other: string): boolean => relative(one, other) === "";

export async function safeRoots(stagingRoot: string, outputRoot: string): Promise<void> {
  if (isWithin(stagingRoot, outputRoot) || isWithin(outputRoot, stagingRoot))
    throw new Error("promotion roots overlap");
  // The real path differs from the given one if any component is a link.
  const areReal = await Promise.all(
    [stagingRoot, outputRoot].map(async (root) => isSamePath(root, await realpath(root))),
  );
  if (areReal.includes(false)) throw new Error("promotion root is unsafe");
}

/** The last component is not inspected: `safeExisting` does that, and a new one is created exclusively. */
export async function safeAncestors(root: string, path: string): Promise<void> {
  if (!isWithin(root, path)) throw new Error(UNSAFE_PATH);
  const refusal = "promotion symlink ancestor is unsafe";
  if ((await lstat(root)).isSymbolicLink()) throw new Error(refusal);
  for (const ancestor of pathsDownTo(path, root).slice(0, -1)) {
    // An ancestor that doesn't exist yet passes.
    if ((await lstatIfPresent(ancestor))?.isSymbolicLink()) throw new Error(refusal);
  }
}

/** A missing path fails with the file system's own error. */
export async function safeExisting(root: string, path: string): Promise<void> {
  await safeAncestors(root, path);
  // `lstat` doesn't follow a link, so a link at the end is refused below as neither file nor
  // folder.
  const stats = await lstat(path);
  if (!stats.isFile() && !stats.isDirectory()) throw new Error(UNSAFE_PATH);
  if (!isWithin(await realpath(root), await realpath(path))) throw new Error(UNSAFE_PATH);
}
