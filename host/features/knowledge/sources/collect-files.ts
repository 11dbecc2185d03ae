import { readdir } from "node:fs/promises";
import { join } from "node:path";

const SOURCE_SKIP_DIRS = new Set(["node_modules", "__pycache__"]);

/** Folders are replaced by the files below them; each path counts once. */
export async function collectInputFiles(paths: readonly string[]): Promise<string[]> {
  const files: string[][] = [];
  for (const path of paths) files.push(await filesAt(path));
  return [...new Set(files.flat())];
}

async function filesAt(path: string): Promise<string[]> {
  // What can't be listed is taken for a file, so that its record tells the user what is wrong with it.
  const entries = await readdir(path, { withFileTypes: true }).catch(() => null);
  if (!entries) return [path];
  const files: string[][] = [];
  for (const entry of entries) {
    if (entry.name.startsWith(".") || SOURCE_SKIP_DIRS.has(entry.name)) continue;
    if (entry.isDirectory()) files.push(await filesAt(join(path, entry.name)));
    if (entry.isFile()) files.push([join(path, entry.name)]);
  }
  return files.flat();
}
