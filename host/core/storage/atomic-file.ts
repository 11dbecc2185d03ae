import { randomUUID } from "node:crypto";
import {
  closeSync,
  existsSync,
  fsyncSync,
  mkdirSync,
  openSync,
  readdirSync,
  renameSync,
  rmSync,
  writeFileSync,
} from "node:fs";
import { mkdir, open, rename, rm } from "node:fs/promises";
import { dirname, join } from "node:path";

export interface AtomicFileOptions {
  /** Permissions of the new file, such as 0o600 for one that only its owner may read. */
  mode?: number;
}

/** Puts the content in place of the file in one step: whoever reads it finds the old or the new one whole. */
export async function writeFileAtomic(path: string, content: string | Uint8Array, options: AtomicFileOptions = {}) {
  await writeFileBeside(path, content, (temporary) => rename(temporary, path), options);
}

/**
 * Writes a new file beside the path and hands its name to `settle`, which puts it in place or leaves it to be removed.
 * Content that comes in pieces is written as it comes, so that the event loop runs between them.
 */
export async function writeFileBeside(
  path: string,
  content: string | Uint8Array | Iterable<string>,
  settle: (temporary: string) => void | Promise<void>,
  options: AtomicFileOptions = {},
) {
  await mkdir(dirname(path), { recursive: true });
  const temporary = temporaryName(path);
  try {
    const file = await open(temporary, "wx", options.mode);
    try {
      await file.writeFile(content);
      await file.sync();
    } finally {
      await file.close();
    }
    await settle(temporary);
  } finally {
    await rm(temporary, { force: true });
  }
}

export function writeFileAtomicSync(path: string, content: string | Uint8Array, options: AtomicFileOptions = {}) {
  mkdirSync(dirname(path), { recursive: true });
  const temporary = temporaryName(path);
  try {
    const file = openSync(temporary, "wx", options.mode);
    try {
      if (typeof content === "string") writeTextInPieces(file, content);
      else writeFileSync(file, content);
      fsyncSync(file);
    } finally {
      closeSync(file);
    }
    renameSync(temporary, path);
  } finally {
    rmSync(temporary, { force: true });
  }
}

const pieceLength = 4 * 1024 * 1024;

/** Encoding a large text as a whole takes as much memory again, and longer than writing it. */
function writeTextInPieces(file: number, text: string): void {
  for (let start = 0, end = 0; start < text.length; start = end) {
    end = start + pieceLength;
    // A character of two code units stays whole.
    if (/[\uD800-\uDBFF]/.test(text.charAt(end - 1))) end += 1;
    writeFileSync(file, text.slice(start, end));
  }
}

/** Removes what a killed process was writing to the folder's files; only for a start, before the first write. */
export function removeAbandonedWrites(folder: string): void {
  if (!existsSync(folder)) return;
  for (const name of readdirSync(folder)) {
    if (/\.[0-9a-f]{8}(-[0-9a-f]{4}){3}-[0-9a-f]{12}\.tmp$/.test(name)) rmSync(join(folder, name), { force: true });
  }
}

/** A name beside the file that the next start clears away, should this process not come to it. */
export function temporaryName(path: string): string {
  return `${path}.${randomUUID()}.tmp`;
}
