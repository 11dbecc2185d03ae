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
  writevSync,
} from "node:fs";
import { copyFile, mkdir, open, rename, rm } from "node:fs/promises";
import { dirname, join } from "node:path";
import { noted } from "./noted-writes.ts";
import { untilFree, untilFreeSync } from "./until-free.ts";

/** A list holds the pieces of a large file, which are written without being joined. */
type FileContent = string | Uint8Array | readonly Uint8Array[];

/** Each piece is on its way to the disk before the next one is made, so they may all use the same memory. */
type GrowingContent = AsyncIterable<Uint8Array>;

export interface AtomicFileOptions {
  /** Permissions of the new file, such as 0o600 for one that only its owner may read. */
  mode?: number;
  /** The file is in a folder of the user, which no start clears of what a killed write has left. */
  isUsers?: boolean;
}

/** Puts the content in place of the file in one step: whoever reads it finds the old or the new one whole. */
export async function writeFileAtomic(path: string, content: FileContent, options: AtomicFileOptions = {}) {
  await writeFileBeside(path, content, (temporary) => untilFree(() => rename(temporary, path)), options);
}

/** Writes a new file beside the path and hands its name to `settle`, which puts it in place or leaves it to be removed. */
export async function writeFileBeside(
  path: string,
  content: FileContent | GrowingContent,
  settle: (temporary: string) => void | Promise<void>,
  options: AtomicFileOptions = {},
) {
  await mkdir(dirname(path), { recursive: true });
  const temporary = temporaryName(path);
  async function write(): Promise<void> {
    try {
      const file = await open(temporary, "wx", options.mode);
      try {
        if (!isList(content)) await file.writeFile(content);
        else for (const batch of inBatches(content)) checkWritten((await file.writev(batch)).bytesWritten, batch);
        await file.sync();
      } finally {
        await file.close();
      }
      await settle(temporary);
    } finally {
      await rm(temporary, { force: true });
    }
  }
  await (options.isUsers ? noted(temporary, write) : write());
}

/** Puts a copy in place of the destination. A copy that fails midway leaves the file that was there. */
export async function copyFileAtomic(source: string, destination: string): Promise<void> {
  // Not named after the destination, whose name may be as long as the file system takes.
  const temporary = join(dirname(destination), `.${randomUUID()}.tmp`);
  await noted(temporary, async () => {
    try {
      await copyFile(source, temporary);
      await untilFree(() => rename(temporary, destination));
    } finally {
      await rm(temporary, { force: true });
    }
  });
}

export function writeFileAtomicSync(path: string, content: FileContent, options: AtomicFileOptions = {}) {
  mkdirSync(dirname(path), { recursive: true });
  const temporary = temporaryName(path);
  try {
    const file = openSync(temporary, "wx", options.mode);
    try {
      if (!isList(content)) writeFileSync(file, content);
      else for (const batch of inBatches(content)) checkWritten(writevSync(file, batch), batch);
      fsyncSync(file);
    } finally {
      closeSync(file);
    }
    untilFreeSync(() => renameSync(temporary, path));
  } finally {
    rmSync(temporary, { force: true });
  }
}

const isList = (content: FileContent | GrowingContent): content is readonly Uint8Array[] => Array.isArray(content);

/** As many pieces as one system call takes. */
function* inBatches(pieces: readonly Uint8Array[]): Generator<Uint8Array[]> {
  for (let start = 0; start < pieces.length; start += 1024) yield pieces.slice(start, start + 1024);
}

/** When the disk fills up midway, `writev` reports a short count instead of an error. */
function checkWritten(written: number, pieces: readonly Uint8Array[]): void {
  if (written === pieces.reduce((sum, { length }) => sum + length, 0)) return;
  throw Object.assign(new Error("ENOSPC: no space left on device, write"), { code: "ENOSPC", syscall: "write" });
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
