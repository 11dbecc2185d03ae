import { statSync } from "node:fs";

/** True for a directory and for a link to one. */
export function isDirectory(path: string): boolean {
  try {
    return statSync(path, { throwIfNoEntry: false })?.isDirectory() ?? false;
  } catch {
    // A path below a file, or a cycle of links, is no directory either.
    return false;
  }
}
