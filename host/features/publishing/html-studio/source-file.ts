import { accessSync, chmodSync, constants, existsSync, renameSync, statSync } from "node:fs";
import { writeFileBesideSync } from "../../../core/storage/atomic-file.ts";
import { untilFreeSync } from "../../../core/storage/until-free.ts";

/** Whoever may replace a file could also replace one that is marked as read-only. */
export function requireWritable(path: string): void {
  try {
    accessSync(path, constants.W_OK);
  } catch (error) {
    throw new Error(`This file is read-only: ${path}`, { cause: error });
  }
}

/** A script stays executable, and a private file private. */
export function replaceSourceFile(path: string, content: string | Buffer): void {
  const mode = statSync(path).mode & 0o777;
  const putInPlace = (temporary: string) => {
    // A new file gets fewer permissions than are asked for.
    chmodSync(temporary, mode);
    untilFreeSync(() => renameSync(temporary, path));
  };
  writeFileBesideSync(path, content, putInPlace, { mode });
}

/** A project that was moved, or whose drive is away, must neither pass for restored nor be made anew. */
export function requireProject(path: string): void {
  if (!existsSync(path)) throw new Error(`This project isn't there: ${path}`);
}
