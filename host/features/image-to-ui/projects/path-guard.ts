import { lstatSync, realpathSync } from "node:fs";
import { isAbsolute, join, relative, sep } from "node:path";
import { ImageToUiError } from "../failure.ts";

/**
 * Refuses a path that leaves the root or passes through a link below it, so that nobody who can write there makes the
 * feature read or replace a file elsewhere. The root itself may lie behind links, as the folders of some systems do.
 */
export function checkImageToUiPath(root: string, path: string): void {
  const below = relative(root, path);
  if (isAbsolute(below) || below === ".." || below.startsWith(`..${sep}`)) refuse();
  let reached = realRoot(root);
  if (reached === null) return;
  for (const segment of below.split(sep).filter(Boolean)) {
    reached = join(reached, segment);
    const found = lstatSync(reached, { throwIfNoEntry: false });
    if (!found) return;
    if (found.isSymbolicLink()) refuse();
  }
}

/** Null if the folder doesn't exist yet. */
function realRoot(root: string): string | null {
  try {
    return realpathSync.native(root);
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === "ENOENT") return null;
    throw error;
  }
}

function refuse(): never {
  throw new ImageToUiError("storage_error", "The path leaves the plugin's folder");
}

/** Refuses anything but a real folder. */
export function checkDirectory(path: string, label: string): void {
  if (lstatSync(path, { throwIfNoEntry: false })?.isDirectory()) return;
  throw new ImageToUiError("storage_error", `${label} is not a directory`);
}

/** Refuses anything but a real file; none may be there yet. */
export function checkFile(path: string, label: string): void {
  const found = lstatSync(path, { throwIfNoEntry: false });
  if (found && !found.isFile()) throw new ImageToUiError("storage_error", `${label} is not a file`);
}
