import { type Dirent, readdirSync } from "node:fs";
import { join } from "node:path";

export const MOST_LISTED_FILES = 400;

const excludedFolders = new Set(["node_modules", ".next", "out", "dist", ".git"]);

/**
 * The regular files of a project, relative and with "/". Links are neither followed nor listed. `isWanted` is also asked
 * for each folder, whose path ends in "/".
 */
export function enumerateRepairProjectSourceFiles(
  projectDirectory: string,
  isWanted: (path: string) => boolean = () => true,
  most = MOST_LISTED_FILES,
): { files: string[]; truncated: boolean } {
  const files: string[] = [];
  function walk(prefix: string): void {
    for (const entry of entriesOf(join(projectDirectory, prefix))) {
      if (files.length === most) return;
      const path = prefix + entry.name;
      if (entry.isFile() && isWanted(path)) files.push(path);
      else if (entry.isDirectory() && !excludedFolders.has(entry.name) && isWanted(`${path}/`)) walk(`${path}/`);
    }
  }
  walk("");
  return {
    files: files.sort((left, right) => left.localeCompare(right)),
    truncated: files.length === most,
  };
}

function entriesOf(folder: string): Dirent[] {
  try {
    return readdirSync(folder, { withFileTypes: true });
  } catch {
    // What can't be read can't be repaired either.
    return [];
  }
}
