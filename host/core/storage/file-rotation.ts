import { existsSync, renameSync, rmSync } from "node:fs";
import { untilFreeSync } from "./until-free.ts";

/** A file's older versions stand beside it: number 1 is the newest. */
export function olderFile(path: string, number: number): string {
  return `${path}.${number}`;
}

/** Makes room for a new file at the path: the present one becomes number 1, and the oldest of those kept goes. */
export function rotateFile(path: string, olderFilesKept: number): void {
  for (let number = olderFilesKept; number >= 1; number -= 1) {
    const newer = number === 1 ? path : olderFile(path, number - 1);
    if (existsSync(newer)) untilFreeSync(() => renameSync(newer, olderFile(path, number)));
  }
  rmSync(path, { force: true });
}
