/*
 * Walks a folder depth first and hands its files to a PackageContent, which checks names and
 * limits. Entries are checked for links before they are inspected, and files again after their
 * bytes are read.
 */
import { lstat, readdir } from "node:fs/promises";
import { join, relative } from "node:path";
import { type PackageContent, readBounded } from "./package-content.ts";
import { assertSkillTree } from "./package-paths.ts";

const MAX_DEPTH = 32;
const MAX_FOLDERS = 2048;

export async function readFolderSource(root: string, content: PackageContent): Promise<void> {
  let foldersEntered = 0;

  async function walk(folder: string, depth: number): Promise<void> {
    // The root has depth 0 and counts as a folder itself: a folder at depth 33 fails, and so does
    // the 2049th folder.
    if (depth > MAX_DEPTH || ++foldersEntered > MAX_FOLDERS) throw new Error("SKILL_TREE_LIMIT");
    for (const name of await readdir(folder)) {
      const entry = join(folder, name);
      await assertSkillTree(root, entry);
      const facts = await lstat(entry);
      // Folders are registered too, so even an empty one counts towards the tree limit and can
      // clash with a twin.
      const path = content.register(relative(root, entry), facts.isDirectory() ? "folder" : "file");
      if (facts.isDirectory()) await walk(entry, depth + 1);
      else if (facts.isFile()) await content.add(path, (limit) => readEntry(entry, limit));
      else throw new Error("SKILL_SPECIAL_FILE");
    }
  }

  async function readEntry(entry: string, limit: number): Promise<Buffer> {
    const bytes = await readBounded(entry, limit, "SKILL_SIZE_LIMIT");
    // It may have been swapped for a link during the read.
    await assertSkillTree(root, entry);
    return bytes;
  }

  await assertSkillTree(root, root);
  await walk(root, 0);
}
