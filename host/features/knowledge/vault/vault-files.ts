import { hash } from "node:crypto";
import { type Stats, statSync } from "node:fs";
import { readdir, readFile, stat } from "node:fs/promises";
import { sep } from "node:path";

/** Hidden folders hold the history, backups, index and sources. */
const isSkippedFolder = (name: string) => name.startsWith(".") || name === "node_modules";

/** Resolves to null when the file or folder doesn't exist. */
export function unlessMissing<Result>(access: Promise<Result>): Promise<Result | null> {
  return access.catch((error: NodeJS.ErrnoException) => {
    if (error.code === "ENOENT") return null;
    throw error;
  });
}

export const readTextIfPresent = (path: string): Promise<string | null> => unlessMissing(readFile(path, "utf8"));

/** Synchronous, since that costs a fraction of a trip through the thread pool. */
export const statIfPresent = (path: string): Stats | undefined => statSync(path, { throwIfNoEntry: false });

export const contentDigest = (text: string): string => hash("sha256", text);

export function isSameFile(one: Stats, other: Stats): boolean {
  return one.size === other.size && one.mtimeMs === other.mtimeMs && one.ino === other.ino;
}

export async function requireFolder(path: string): Promise<void> {
  if (!(await stat(path)).isDirectory()) throw new Error("inventory_failed");
}

/** Symbolic links are neither followed nor taken. */
export async function walkMarkdownFiles(folder: string, leftOut?: string): Promise<string[]> {
  const entries = (await unlessMissing(readdir(folder, { withFileTypes: true }))) ?? [];
  const files = entries.filter((entry) => entry.isFile() && entry.name.endsWith(".md"));
  const folders = entries.filter((entry) => entry.isDirectory() && !isSkippedFolder(entry.name));
  let paths = files.map(({ name }) => folder + sep + name);
  for (const path of folders.map(({ name }) => folder + sep + name))
    if (path !== leftOut) paths = paths.concat(await walkMarkdownFiles(path));
  return paths;
}
