import { hash } from "node:crypto";
import { readFileSync, type Stats, statSync } from "node:fs";
import type { Overwrite } from "../../../shared/approvals/approval-request.ts";
import { decodeText } from "../../core/decode-text.ts";
import { assessFileTargets } from "../../permissions/security/assess-file-targets.ts";
import type { FileRulesInForce } from "../../permissions/security/file-rules.ts";
import { shownDiff } from "./shown-diff.ts";

/** A write that replaces whatever is at its path. Without a text there is nothing to compare. */
export interface WholeWrite {
  path: string;
  text?: string | undefined;
}

/** For all files of an approval together, since staging it holds the host. */
const MAX_COMPARED_SIZE = 256 * 1024;
const MAX_DIGESTED_SIZE = 8 * 1024 * 1024;

/** The existing files that the writes would replace. */
export function overwritesOf(writes: readonly WholeWrite[], rules: FileRulesInForce): Overwrite[] {
  let room = MAX_COMPARED_SIZE;
  return writes.flatMap(({ path, text }) => {
    const file = fileAt(path);
    if (!file) return [];
    // The user hasn't answered yet, so a file that the rules guard isn't read.
    if (assessFileTargets([{ path }], rules).decision !== "allow") return { path, stamp: stateStamp(file) };
    const overwrite = { path, stamp: contentStamp(path, file) };
    if (text === undefined || file.size + text.length > room) return overwrite;
    room -= file.size + text.length;
    try {
      const before = decodeText(readFileSync(path))?.text;
      return { ...overwrite, ...(before !== undefined && shownDiff(path, before, text)) };
    } catch {
      // A file that can't be read is replaced all the same.
      return overwrite;
    }
  });
}

/** Returns true if the file at the path is not the one that the user was shown, or wasn't there at all. */
export function isUnseenFile(path: string, shown: readonly Overwrite[]): boolean {
  const file = fileAt(path);
  if (!file) return false;
  const stamps = shown.flatMap((overwrite) => (overwrite.path === path && overwrite.stamp) || []);
  return !stamps.some(
    (stamp) => stamp === (stamp.startsWith(digestMark) ? contentStamp(path, file) : stateStamp(file)),
  );
}

const digestMark = "sha256:";

export const stampOfBytes = (bytes: Uint8Array): string => digestMark + hash("sha256", bytes);

function contentStamp(path: string, file: Stats): string {
  try {
    if (file.size <= MAX_DIGESTED_SIZE) return stampOfBytes(readFileSync(path));
  } catch {
    // A file that can't be read is known by its state, like a large one.
  }
  return stateStamp(file);
}

/** A program can put a file's time of modification back, but not its time of change. */
const stateStamp = ({ ino, size, mtimeMs, ctimeMs }: Stats) => `${ino}:${size}:${mtimeMs}:${ctimeMs}`;

function fileAt(path: string): Stats | null {
  try {
    const found = statSync(path);
    return found.isFile() ? found : null;
  } catch {
    // No file is there to be replaced.
    return null;
  }
}
