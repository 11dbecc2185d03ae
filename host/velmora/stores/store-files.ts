import { readFile } from "node:fs/promises";
import { writeFileAtomic } from "../../core/storage/atomic-file.ts";
import {
  type HeldContent,
  keepCopy,
  previousFile,
  recoverFile,
  requireLaterRelease,
} from "../../core/storage/damaged-files.ts";

/** How the stores of the account reach their files. */
export interface StoreFiles {
  read(path: string): Promise<string>;
  write(path: string, content: string): Promise<void>;
}

/** Writes files that only their owner can read, and keeps a copy of each. */
export const privateFiles: StoreFiles = {
  read: (path) => readFile(path, "utf8"),
  async write(path, content) {
    await writeFileAtomic(path, content, { mode: 0o600 });
    keepCopy(path);
  },
};

/** What a file holds, and what takes its place when it is damaged and has no copy; without that it stays as it is. */
export interface Recovery {
  holds: HeldContent;
  /** Fails on damaged content. */
  parse(text: string): unknown;
  otherwise?: string;
}

/** The content of the first file that exists; an older installation may have left one at another place. */
export async function readFirst(
  files: StoreFiles,
  paths: readonly (string | undefined)[],
  recovery: Recovery,
): Promise<string | undefined> {
  for (const path of paths) {
    if (!path) continue;
    const text = await readIfThere(files, path);
    const isSound = text !== undefined && [recovery.parse, requireLaterRelease].some((parse) => accepts(parse, text));
    const found = isSound ? text : await recovered(files, path, text, recovery);
    if (found !== undefined) return found;
  }
  return undefined;
}

/** Without a copy, a missing file was never written: a disconnection leaves one that says so. */
async function recovered(files: StoreFiles, path: string, damaged: string | undefined, recovery: Recovery) {
  const copy = await readIfThere(files, previousFile(path));
  const present = damaged ?? copy;
  if (present === undefined) return undefined;
  const isRestorable = copy !== undefined && accepts(recovery.parse, copy);
  if (!isRestorable && recovery.otherwise === undefined) return present;
  recoverFile(path, recovery);
  const text = await readIfThere(files, path);
  if (text !== undefined && accepts(recovery.parse, text)) return text;
  // The disk takes nothing for now.
  return isRestorable ? copy : recovery.otherwise;
}

async function readIfThere(files: StoreFiles, path: string): Promise<string | undefined> {
  try {
    return await files.read(path);
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== "ENOENT") throw error;
    return undefined;
  }
}

function accepts(parse: Recovery["parse"], text: string): boolean {
  try {
    parse(text);
    return true;
  } catch {
    return false;
  }
}

/** Stands in a file after a disconnection, so that no older file counts again. */
export const disconnectedMarker = `${JSON.stringify({ version: 1, status: "disconnected" })}\n`;
