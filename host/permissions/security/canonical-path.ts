// The one form in which permission checks compare paths.
import { existsSync, lstatSync, readlinkSync } from "node:fs";
import { basename, dirname, join, resolve } from "node:path";
import { isNameEverywhere } from "../../../shared/paths.ts";
import { LONGEST_PATH, pathRulesOf, realPathOf } from "../../core/path-identity.ts";
import { hostPlatform, type Platform } from "../../core/platform.ts";

/** A path and what it stood for when it was checked. */
export interface PathBinding {
  path: string;
  canonicalPath: string;
}

const mostDanglingLinks = 32;

/** Refuses what is not absolute, and the spellings by which Windows reaches a file under a second name. */
export function assertSafeFilePathSpelling(path: string, platform: Platform): void {
  if (path.length > LONGEST_PATH || !pathRulesOf(platform).isAbsolute(path) || /\p{Cc}/u.test(path)) {
    throw new Error("Unsafe file path: an absolute canonicalizable path is required.");
  }
  if (platform !== "win32") return;
  // Under such a name Windows shares each drive, also with the machine itself.
  const isSharedDrive = /^[\\/]{2}[^\\/]+[\\/](?:[a-z]|admin)\$(?:[\\/]|$)/i.test(path);
  if (isSharedDrive || /^[\\/]{2}[?.][\\/]/.test(path) || !/^(?:[a-z]:[\\/]|[\\/]{2}[^\\/]+[\\/][^\\/])/i.test(path)) {
    throw new Error("Unsafe Windows file path namespace.");
  }
  const components = path.replace(/^[a-z]:/i, "").split(/[\\/]/);
  if (components.some((name) => !["", ".", ".."].includes(name) && !isNameEverywhere(name))) {
    throw new Error("Unsafe Windows file path spelling.");
  }
}

/** The path with its links resolved as far as it exists, in lower case on Windows. */
export function canonicalSecurityPath(path: string, platform: Platform = hostPlatform()): string {
  assertSafeFilePathSpelling(path, platform);
  const normalized = pathRulesOf(platform).resolve(path);
  const resolved = platform === hostPlatform() ? resolveLinks(normalized) : normalized;
  return platform === "win32" ? resolved.toLowerCase() : resolved;
}

/** True while every path still stands for what was recorded; a path recorded in two ways cannot. */
export function canonicalSecurityTargetsMatch(targets: readonly PathBinding[]): boolean {
  const current = new Map<string, string>();
  return targets.every(({ path, canonicalPath }) => {
    if (!current.has(path)) current.set(path, canonicalSecurityPath(path));
    return current.get(path) === canonicalPath;
  });
}

/** Compares two canonical paths by whole components. */
export function isAtOrBeneath(path: string, folder: string, platform: Platform = hostPlatform()): boolean {
  const separator = pathRulesOf(platform).sep;
  return path === folder || path.startsWith(folder.endsWith(separator) ? folder : folder + separator);
}

export function pathWithinWorkspace(workspacePath: string, path: string, platform: Platform = hostPlatform()): boolean {
  try {
    return isAtOrBeneath(
      canonicalSecurityPath(path, platform),
      canonicalSecurityPath(workspacePath, platform),
      platform,
    );
  } catch {
    // A path that cannot be compared is not inside.
    return false;
  }
}

/** Most paths of the built-in rules don't exist, and a test is far cheaper than a failing call: hence the tests first. */
function resolveLinks(path: string, linksLeft = mostDanglingLinks): string {
  const realPath = existsSync(path) ? realPathOf(path) : null;
  if (realPath !== null || dirname(path) === path) return realPath ?? path;
  const parent = resolveLinks(dirname(path), linksLeft);
  const entry = join(parent, basename(path));
  // A link to nothing has no real path, yet a write through it creates its target.
  const target = linksLeft > 0 ? linkTargetOf(entry) : null;
  return target === null ? entry : resolveLinks(resolve(parent, target), linksLeft - 1);
}

function linkTargetOf(path: string): string | null {
  try {
    return lstatSync(path, { throwIfNoEntry: false })?.isSymbolicLink() ? readlinkSync(path) : null;
  } catch {
    // What can't be reached leads nowhere.
    return null;
  }
}
