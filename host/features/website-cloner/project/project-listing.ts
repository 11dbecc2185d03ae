import { type Dirent, readdirSync } from "node:fs";
import { join } from "node:path";

export const MOST_LISTED_FILES = 400;

const excludedFolders = new Set(["node_modules", ".next", "out", "dist", ".git"]);

/** The regular files of a project, relative and with "/". Links are neither followed nor listed. */
export function enumerateRepairProjectSourceFiles(projectDirectory: string): { files: string[]; truncated: boolean } {
  const files: string[] = [];
  function walk(prefix: string): void {
    for (const entry of entriesOf(join(projectDirectory, prefix))) {
      if (files.length === MOST_LISTED_FILES) return;
      if (entry.isFile()) files.push(prefix + entry.name);
      else if (entry.isDirectory() && !excludedFolders.has(entry.name)) walk(`${prefix}${entry.name}/`);
    }
  }
  walk("");
  return {
    files: files.sort((left, right) => left.localeCompare(right)),
    truncated: files.length === MOST_LISTED_FILES,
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
