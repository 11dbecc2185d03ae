// A name can become a link, or a pipe, between the moment at which it was checked and that at which it is opened.
import { constants, fstatSync, type Stats, statSync } from "node:fs";
import { type FileHandle, open } from "node:fs/promises";
import { realPathOf } from "../path-identity.ts";

/** Windows has neither flag. */
export const realFileFlags = constants.O_RDONLY | (constants.O_NOFOLLOW ?? 0) | (constants.O_NONBLOCK ?? 0);

/** Opens the regular file at a real path, and no other that has taken its place since. The caller closes it. */
export async function openRealFile(realPath: string): Promise<FileHandle> {
  const file = await open(realPath, realFileFlags);
  try {
    assertStillThere(realPath, await file.stat());
    return file;
  } catch (error) {
    await file.close();
    throw error;
  }
}

/** Reads the file that the path stands for now. Call it with no wait after the check of the path. */
export async function readCheckedFile(path: string): Promise<Buffer> {
  await using file = await openRealFile(realPathOf(path) ?? path);
  return file.readFile();
}

/** The same for an open descriptor. */
export const assertRealFile = (realPath: string, descriptor: number): void =>
  assertStillThere(realPath, fstatSync(descriptor));

function assertStillThere(realPath: string, opened: Stats): void {
  if (!opened.isFile()) throw new Error(`${realPath} is not a regular file.`);
  const present = statSync(realPath);
  // Some versions of Windows tell a path's device as 0.
  const isOnOtherDevice = present.dev !== 0 && opened.dev !== 0 && present.dev !== opened.dev;
  if (present.ino !== opened.ino || isOnOtherDevice || realPathOf(realPath) !== realPath) {
    throw new Error(`${realPath} was replaced while it was opened.`);
  }
}
