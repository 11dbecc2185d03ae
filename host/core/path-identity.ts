// When two paths name the same file, and when one lies in another. The lexical functions never touch the disk.
import { realpathSync, type Stats, statSync } from "node:fs";
import { posix, win32 } from "node:path";
import { hostPlatform } from "./platform.ts";

/** Files with longer paths can't be opened on most systems, and to look for one takes a call for each of its folders. */
export const LONGEST_PATH = 4_096;

/** The comparison key of a path as written: absolute, with the platform's separators, lower-cased where case is ignored. */
export function pathKey(path: string, platform: NodeJS.Platform = process.platform): string {
  const absolute = pathRulesOf(platform).resolve(path);
  return platform === "win32" || platform === "darwin" ? absolute.toLowerCase() : absolute;
}

/** True when `path` is `folder` itself or lies below it. Links are not followed: pass real paths where they matter. */
export function isInside(path: string, folder: string, platform: NodeJS.Platform = process.platform): boolean {
  const { sep } = pathRulesOf(platform);
  const key = pathKey(path, platform);
  const folderKey = pathKey(folder, platform);
  return key === folderKey || key.startsWith(folderKey.endsWith(sep) ? folderKey : folderKey + sep);
}

/** The path with all links resolved, or null when nothing can be reached there. */
export function realPathOf(path: string): string | null {
  try {
    return realpathSync.native(path);
  } catch {
    // Missing, forbidden and looping paths are all the same to the callers.
    return null;
  }
}

/** The stats of what the path leads to, or null when nothing can be reached there. */
export function statsOf(path: string): Stats | null {
  try {
    return statSync(path);
  } catch {
    // As in `realPathOf`, the reason doesn't matter.
    return null;
  }
}

/** Differs for another folder that later stands at the same path; undefined where there is none. */
export function folderIdentity(path: string): string | undefined {
  const folder = statsOf(path);
  // A number is given again once its folder is gone.
  return folder ? `${folder.ino}:${folder.birthtimeMs}` : undefined;
}

/** The real path of the nearest existing ancestor followed by the rest, so it also works for a file yet to be written. */
export function canonicalPath(path: string): string {
  const { resolve, dirname, basename, join } = pathRulesOf(hostPlatform());
  const absolute = resolve(path);
  if (absolute.length > LONGEST_PATH) return absolute;
  const parent = dirname(absolute);
  return realPathOf(absolute) ?? (parent === absolute ? absolute : join(canonicalPath(parent), basename(absolute)));
}

/** Two paths with the same identity name the same file, whatever links and letter case lead to it. */
export function pathIdentity(path: string): string {
  return pathKey(canonicalPath(path));
}

export function pathRulesOf(platform: NodeJS.Platform): typeof posix {
  return platform === "win32" ? win32 : posix;
}
