import { type Dirent, readdirSync } from "node:fs";

/** None for a folder that is missing or closed: no command finds anything there either. */
export function folderEntries(folder: string): Dirent[] {
  try {
    return readdirSync(folder, { withFileTypes: true });
  } catch {
    // The reason doesn't matter.
    return [];
  }
}
