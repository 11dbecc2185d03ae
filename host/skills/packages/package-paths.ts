// The checks that keep every read and write of a package inside its folder.
import { lstat, mkdir, realpath } from "node:fs/promises";
import { isAbsolute, join, parse, relative, resolve, sep } from "node:path";
import { isNameEverywhere } from "../../../shared/paths.ts";

/** The canonical form of an entry's name. Refuses one that leaves the package, or that Windows can't hold. */
export function safeSkillPath(name: string): string {
  const segments = name.replace(/[\\/]$/, "").split(/[\\/]/);
  if (!segments.every(isNameEverywhere)) throw new Error("SKILL_UNSAFE_PATH");
  return segments.join("/");
}

/** The segments that lead from `root` down to `path`; null for a path outside it. */
export function segmentsBelow(root: string, path: string): string[] | null {
  const way = relative(root, path);
  const segments = way.split(sep).filter(Boolean);
  return isAbsolute(way) || segments[0] === ".." ? null : segments;
}

/** Throws unless `candidate` exists inside `root`, with no link from the root down to it. */
export async function assertSkillTree(root: string, candidate: string): Promise<void> {
  const segments = segmentsBelow(root, candidate);
  if (!segments) throw new Error("SKILL_UNSAFE_PATH");
  let path = resolve(root);
  for (const segment of ["", ...segments]) {
    path = join(path, segment);
    if ((await lstat(path)).isSymbolicLink()) throw new Error("SKILL_DIRECTORY_LINK");
  }
  if (!segmentsBelow(await realpath(root), await realpath(candidate))) throw new Error("SKILL_DIRECTORY_LINK");
}

/** Returns the absolute root once each of its components is a real folder; missing ones are created. */
export async function safeRoot(root: string): Promise<string> {
  const absolute = resolve(root);
  let path = parse(absolute).root;
  for (const segment of segmentsBelow(path, absolute) ?? []) {
    path = join(path, segment);
    if (!(await exists(path))) await createFolderOnce(path);
    if (!(await lstat(path)).isDirectory()) throw new Error("SKILL_DIRECTORY_LINK");
  }
  return absolute;
}

/** Creates one owner-only folder. Returns false if it was there already. */
export function createFolderOnce(path: string): Promise<boolean> {
  return succeeds(mkdir(path, { mode: 0o700 }), "EEXIST");
}

/** A dangling link exists. */
export function exists(path: string): Promise<boolean> {
  return succeeds(lstat(path), "ENOENT");
}

/** Returns false if the call fails with the expected code; any other error is thrown. */
export async function succeeds(call: Promise<unknown>, expectedCode: string): Promise<boolean> {
  try {
    await call;
    return true;
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === expectedCode) return false;
    throw error;
  }
}

/** Compares the paths as written; letter case is ignored on Windows only. */
export const isSamePath = (left: string, right: string): boolean => relative(left, right) === "";
