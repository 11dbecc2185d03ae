import { randomUUID } from "node:crypto";
import {
  closeSync,
  constants,
  fsyncSync,
  mkdirSync,
  openSync,
  renameSync,
  rmSync,
  writeFileSync,
  writevSync,
} from "node:fs";
import { copyFile, link, mkdir, open, rename, rm } from "node:fs/promises";
import { basename, dirname, join } from "node:path";
import { noted, notedSync } from "./noted-writes.ts";
import { untilFree, untilFreeSync } from "./until-free.ts";

const MOST_NAME_BYTES = 255;

/** A list holds the pieces of a large file, which are written without being joined. */
type FileContent = string | Uint8Array | readonly Uint8Array[];

/** Each piece is on its way to the disk before the next one is made, so they may all use the same memory. */
type GrowingContent = AsyncIterable<Uint8Array>;

export interface AtomicFileOptions {
  /** Permissions of the new file, such as 0o600 for one that only its owner may read. */
  mode?: number;
  /** Right before the new file is made beside the old one: throws if the folder is another by now. */
  checkFolder?: () => void;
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
      options.checkFolder?.();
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
  await noted(temporary, write);
}

/** Writes a new file in one step. Fails with EEXIST where there is one. */
export async function createFileAtomic(path: string, content: FileContent): Promise<void> {
  await writeFileBeside(path, content, (temporary) => takeFreeName(temporary, path));
}

/** Puts a copy in place of the destination. A copy that fails midway leaves the file that was there. */
export function copyFileAtomic(source: string, destination: string): Promise<void> {
  return copyBeside(source, destination, (temporary) => untilFree(() => rename(temporary, destination)));
}

/** Copies a file in one step. Fails with EEXIST where there is one already. */
export function copyToFreeName(source: string, destination: string): Promise<void> {
  return copyBeside(source, destination, (temporary) => takeFreeName(temporary, destination));
}

async function copyBeside(source: string, destination: string, settle: (temporary: string) => Promise<void>) {
  const temporary = temporaryName(destination);
  await noted(temporary, async () => {
    try {
      await copyFile(source, temporary);
      await settle(temporary);
    } finally {
      await rm(temporary, { force: true });
    }
  });
}

/** Gives a whole file its name. A rename would replace an existing one. */
export async function takeFreeName(temporary: string, path: string): Promise<void> {
  try {
    await link(temporary, path);
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === "EEXIST") throw error;
    // Memory sticks and network shares often have no second names.
    await copyFile(temporary, path, constants.COPYFILE_EXCL);
  }
}

export function writeFileAtomicSync(path: string, content: FileContent, options: AtomicFileOptions = {}) {
  writeFileBesideSync(path, content, (temporary) => untilFreeSync(() => renameSync(temporary, path)), options);
}

/** Hands the new file's name to `settle`, as `writeFileBeside` does. */
export function writeFileBesideSync(
  path: string,
  content: FileContent,
  settle: (temporary: string) => void,
  options: AtomicFileOptions = {},
) {
  mkdirSync(dirname(path), { recursive: true });
  const temporary = temporaryName(path);
  notedSync(temporary, () => {
    try {
      const file = openSync(temporary, "wx", options.mode);
      try {
        if (!isList(content)) writeFileSync(file, content);
        else for (const batch of inBatches(content)) checkWritten(writevSync(file, batch), batch);
        fsyncSync(file);
      } finally {
        closeSync(file);
      }
      settle(temporary);
    } finally {
      rmSync(temporary, { force: true });
    }
  });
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

/** A name beside the file that the next start clears away, should this process not come to it. */
export function temporaryName(path: string): string {
  const end = `.${randomUUID()}.tmp`;
  // The name itself may be as long as the file system takes.
  return Buffer.byteLength(basename(path) + end) > MOST_NAME_BYTES ? join(dirname(path), end) : path + end;
}
