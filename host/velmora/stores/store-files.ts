import { readFile } from "node:fs/promises";
import { writeFileAtomic } from "../../core/storage/atomic-file.ts";

/** How the stores of the account reach their files. */
export interface StoreFiles {
  read(path: string): Promise<string>;
  write(path: string, content: string): Promise<void>;
}

/** Writes files that only their owner can read. */
export const privateFiles: StoreFiles = {
  read: (path) => readFile(path, "utf8"),
  write: (path, content) => writeFileAtomic(path, content, { mode: 0o600 }),
};

/** The content of the first file that exists; an older installation may have left one at another place. */
export async function readFirst(
  files: StoreFiles,
  paths: readonly (string | undefined)[],
): Promise<string | undefined> {
  for (const path of paths) {
    if (!path) continue;
    try {
      return await files.read(path);
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code !== "ENOENT") throw error;
    }
  }
  return undefined;
}

/** Stands in a file after a disconnection, so that no older file counts again. */
export const disconnectedMarker = `${JSON.stringify({ version: 1, status: "disconnected" })}\n`;
