// What pins an attachment or a finished artifact, so that a later change of it is noticed.
import { lstat, realpath, stat } from "node:fs/promises";
import { resolve } from "node:path";
import { hashFile } from "../../../core/storage/file-digest.ts";
import { hashDirectory } from "./folder-digest.ts";
import { assertNoSymbolicLinks } from "./link-free-path.ts";

export interface VideoCorvantaAttachmentIdentity {
  sourcePath: string;
  realPath: string;
  sha256: string;
  size: number;
  /** Decimal texts, like the other 64-bit values. */
  device: string;
  inode: string;
}

export interface VideoCorvantaStoredPathIdentity {
  realPath: string;
  type: "file" | "directory";
  device: string;
  inode: string;
  /**
   * Tells a path that was deleted and made again from the earlier one, even if the file system
   * gives it the same inode number.
   */
  birthtimeNs: string;
  contentsSha256: string;
}

/**
 * Hashes the file between two looks at its metadata, so that the digest, size and inode returned
 * belong to one unchanged file.
 */
export async function inspectAttachment(path: string): Promise<VideoCorvantaAttachmentIdentity> {
  const sourcePath = resolve(path);
  await assertNoSymbolicLinks(sourcePath);
  // `mtimeNs` exists only in the bigint form, which also keeps inode numbers above 2^53 exact.
  const before = await lstat(sourcePath, { bigint: true });
  if (!before.isFile()) throw new Error("Video Corvanta attachments must be regular files");

  const realPath = await realpath(sourcePath);
  const { sha256 } = await hashFile(realPath);
  // A write during hashing shows in the size or time, a replacement in the device or inode: a file
  // that grows from 100 to 120 bytes is refused, as 100n isn't 120n.
  const after = await stat(sourcePath, { bigint: true });
  const isSame = (["size", "mtimeNs", "dev", "ino"] as const).every((field) => before[field] === after[field]);
  if (!after.isFile() || !isSame) throw new Error("Video Corvanta attachment changed while it was being inspected");
  return { sourcePath, realPath, sha256, size: Number(after.size), device: `${after.dev}`, inode: `${after.ino}` };
}

export async function inspectStoredPath(path: string): Promise<VideoCorvantaStoredPathIdentity> {
  const resolved = resolve(path);
  await assertNoSymbolicLinks(resolved);
  const stats = await lstat(resolved, { bigint: true });
  // `lstat` describes a link itself, not its target, so a link is neither of the two and is
  // refused here as well.
  if (!stats.isFile() && !stats.isDirectory()) {
    throw new Error("Video Corvanta artifact path is not a file or directory");
  }
  const realPath = await realpath(resolved);
  // The path must already be its own real path. `inspectAttachment` merely records such a
  // difference in `realPath`, whereas here it is an error.
  if (realPath !== resolved) throw new Error("Video Corvanta artifact path contains a symbolic link");
  return {
    realPath,
    type: stats.isFile() ? "file" : "directory",
    device: `${stats.dev}`,
    inode: `${stats.ino}`,
    birthtimeNs: `${stats.birthtimeNs}`,
    contentsSha256: stats.isFile() ? (await hashFile(realPath)).sha256 : await hashDirectory(realPath),
  };
}
