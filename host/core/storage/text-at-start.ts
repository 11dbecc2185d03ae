import { closeSync, openSync, readSync } from "node:fs";
import { decodeText } from "../decode-text.ts";
import { statsOf } from "../path-identity.ts";

/** Enough to tell the line ends of a file, and whether one read shows all of it. */
const START_BYTES = 256 * 1024;

/** How a file's text begins, in whatever encoding it is; empty when there is no file, and null when it holds no text. */
export function textAtStart(path: string): string | null {
  if (!statsOf(path)?.isFile()) return "";
  let file: number | undefined;
  try {
    file = openSync(path, "r");
    const start = Buffer.alloc(START_BYTES);
    const length = readSync(file, start, 0, START_BYTES, 0);
    return decodeText(start.subarray(0, length), { isCut: length === START_BYTES })?.text ?? null;
  } catch {
    // A file that is missing has no content to lose.
    return "";
  } finally {
    if (file !== undefined) closeSync(file);
  }
}
