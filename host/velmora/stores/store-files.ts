import { readFile } from "node:fs/promises";
import { writeFileAtomic } from "../../core/storage/atomic-file.ts";
import { type HeldContent, keepCopy, previousFile, recoverFile } from "../../core/storage/damaged-files.ts";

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
    try {
      const text = await files.read(path);
      return isJson(text) ? text : await recovered(files, path, text, recovery);
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code !== "ENOENT") throw error;
    }
  }
  return undefined;
}

async function recovered(files: StoreFiles, path: string, damaged: string, { holds, otherwise }: Recovery) {
  const copy = await files.read(previousFile(path)).catch(() => "");
  if (!isJson(copy) && otherwise === undefined) return damaged;
  recoverFile<unknown>(path, { parse: JSON.parse, holds, ...(otherwise !== undefined && { otherwise }) });
  return files.read(path);
}

function isJson(text: string): boolean {
  try {
    JSON.parse(text);
    return true;
  } catch {
    return false;
  }
}

/** Stands in a file after a disconnection, so that no older file counts again. */
export const disconnectedMarker = `${JSON.stringify({ version: 1, status: "disconnected" })}\n`;
