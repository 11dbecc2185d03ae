/*
 * Reads a folder into nested entries by calling itself for each subfolder down to a given depth,
 * with the subfolders of one level read side by side.
 */
import type { Dirent } from "node:fs";
import { readdir } from "node:fs/promises";
import { join } from "node:path";
import { ENTRIES_PER_FOLDER, type WorkspaceTreeEntry } from "../../../shared/workspace/workspace-tree.ts";

export const MAX_TREE_DEPTH = 6;

const byName = new Intl.Collator("zh-CN").compare;

/** The entries of a folder, folders first. The root has depth 1. A folder that can't be listed is empty. */
export async function readWorkspaceTree(
  folder: string,
  depth: number,
  maxDepth: number,
): Promise<WorkspaceTreeEntry[]> {
  if (depth > maxDepth) return [];
  const listed = await readdir(folder, { withFileTypes: true }).catch((): Dirent[] => []);
  // Cutting after sorting means that a crowded folder loses files before it loses subfolders.
  const shown = listed
    .filter(({ name }) => !name.startsWith(".git"))
    .sort((a, b) => Number(b.isDirectory()) - Number(a.isDirectory()) || byName(a.name, b.name))
    .slice(0, ENTRIES_PER_FOLDER);
  return Promise.all(
    shown.map(async (entry): Promise<WorkspaceTreeEntry> => {
      const { name } = entry;
      const path = join(folder, name);
      // A symbolic link isn't reported as a directory, so it is listed as a file and never
      // followed, which rules out endless loops.
      if (!entry.isDirectory()) return { name, path, kind: "file" };
      // Without `children`, a folder at the depth limit differs from one that was read and found
      // empty.
      if (depth === maxDepth) return { name, path, kind: "directory" };
      return { name, path, kind: "directory", children: await readWorkspaceTree(path, depth + 1, maxDepth) };
    }),
  );
}
