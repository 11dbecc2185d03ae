/*
 * Takes a fingerprint of a directory tree and compares two of them, to tell whether a copy equals
 * its source. One walk from the root records a signature for each entry and adds up counts and
 * sizes; the comparison uses the signatures alone.
 */
import { lstat, readdir, readlink } from "node:fs/promises";
import { join } from "node:path";
import { hashFile } from "../../core/storage/file-digest.ts";

export interface DirectorySnapshot {
  /** A signature for each path below the root, which itself is ".". */
  entries: Map<string, string>;
  fileCount: number;
  /**
   * Includes the root, so an empty folder counts as one.
   */
  directoryCount: number;
  totalSizeBytes: number;
}

/** Links are recorded, never followed. */
export async function directorySnapshot(root: string): Promise<DirectorySnapshot> {
  // `lstat` doesn't follow links, so a root that is a link to a directory is refused too.
  if (!(await lstat(root)).isDirectory()) throw new Error(`Expected a directory: ${root}`);
  const snapshot: DirectorySnapshot = { entries: new Map(), fileCount: 0, directoryCount: 0, totalSizeBytes: 0 };

  async function addFolder(folder: string): Promise<void> {
    snapshot.entries.set(folder, "directory");
    snapshot.directoryCount++;
    const children = await readdir(join(root, folder), { withFileTypes: true });
    for (const child of children.sort((left, right) => left.name.localeCompare(right.name))) {
      // Stays relative to the root, so that trees in different places have the same keys.
      const path = join(folder, child.name);
      if (child.isDirectory()) await addFolder(path);
      else if (child.isFile()) await addFile(path);
      else if (child.isSymbolicLink()) snapshot.entries.set(path, `symlink:${await readlink(join(root, path))}`);
      else snapshot.entries.set(path, `other:${child.name}`);
    }
  }
  async function addFile(path: string): Promise<void> {
    const { sha256, size } = await hashFile(join(root, path));
    snapshot.entries.set(path, `file:${size}:${sha256}`);
    snapshot.fileCount++;
    snapshot.totalSizeBytes += size;
  }

  await addFolder(".");
  return snapshot;
}

export function assertDirectorySnapshotsEqual(
  expected: DirectorySnapshot,
  actual: DirectorySnapshot,
  path: string,
): void {
  const failure = (what: string) => new Error(`Directory verification failed for ${path}: ${what} differs.`);
  // With equal sizes, checking one direction is enough: an extra entry in `actual` would mean that
  // an expected one is missing there.
  if (expected.entries.size !== actual.entries.size) throw failure("entry count");
  for (const [entry, signature] of expected.entries) if (actual.entries.get(entry) !== signature) throw failure(entry);
}
