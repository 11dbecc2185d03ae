/*
 * Checks downloaded files in a staging folder, hands each to a delivery and puts the receipts into
 * the returned data. Reads go through a path walk that refuses symbolic links, then a size-limited
 * read that requires the file to lie inside a given folder. The size and digest are taken before
 * delivery, so that a delivery can compare its copy with them. `copyToPrivateCache` delivers into
 * a new cache folder and removes it again on failure.
 */
import { randomUUID } from "node:crypto";
import { lstat, mkdir, readFile, realpath, rm, writeFile } from "node:fs/promises";
import { basename, isAbsolute, join, parse, resolve, sep } from "node:path";
import { isNameEverywhere } from "../../../../shared/paths.ts";
import { isInside } from "../../../core/path-identity.ts";
import type { WecomCall } from "../connector/invoke.ts";
import { replaceFilePaths, TEXT_FILE } from "../connector/materialize.ts";
import { ensure } from "../errors.ts";
import { digestOf } from "../json.ts";

const WECOM_DOWNLOAD_LIMIT = 100 * 1024 * 1024;
export const UNSAFE = "WECOM_UNSAFE_RESULT";

interface DownloadedFile {
  path: string;
  filename: string;
  sizeBytes: number;
  sha256: string;
  representation: "original";
}

export interface WecomDownloadSource extends DownloadedFile {
  stagingRoot: string;
  bindingFingerprint: string;
}

export interface WecomDownloadReceipt extends DownloadedFile {
  exists: true;
  delivery: "task_workspace" | "private_cache";
}

/** Returns the real path of an absolute one that leads through no symbolic link. */
export async function wecomDownloadPath(path: string): Promise<string> {
  ensure(isAbsolute(path), UNSAFE);
  let reached = parse(path).root;
  const segments = path.slice(reached.length).replaceAll(sep, "/").split("/").filter(Boolean);
  ensure(segments.every(isNameEverywhere), UNSAFE);
  // A link may sit at any level, so for `/a/b/c.txt` this looks at `/a`, `/a/b` and the file. A
  // missing segment makes `lstat` reject, hence the path must already exist.
  for (const segment of segments) {
    reached = join(reached, segment);
    ensure(!(await lstat(reached)).isSymbolicLink(), UNSAFE);
  }
  return realpath(path);
}

/** Returns the bytes of a regular file inside the folder. */
export async function readWecomDownloadSource(path: string, folder: string): Promise<Buffer> {
  const real = await wecomDownloadPath(path);
  const file = await lstat(real);
  ensure(isInside(real, await wecomDownloadPath(folder)) && file.isFile() && file.size <= WECOM_DOWNLOAD_LIMIT, UNSAFE);
  const bytes = await readFile(real);
  // A different length means that the file changed between `lstat` and the read.
  ensure(bytes.length === file.size, UNSAFE);
  return bytes;
}

/**
 * Reads the whole file again, since a change that keeps the size shows only in the digest.
 */
export async function assertUnchanged({ path, sizeBytes, sha256 }: DownloadedFile, folder: string): Promise<void> {
  const bytes = await readWecomDownloadSource(path, folder);
  ensure(bytes.length === sizeBytes && digestOf(bytes) === sha256, UNSAFE);
}

export function receiptOf(
  { filename, sizeBytes, sha256, representation }: WecomDownloadSource,
  path: string,
  delivery: WecomDownloadReceipt["delivery"],
): WecomDownloadReceipt {
  return { path, filename, sizeBytes, sha256, representation, exists: true, delivery };
}

/** Delivers each file of a download and puts its receipt in place of its path. */
export async function materializeDownload(
  data: unknown,
  { staging, binding, signal }: WecomCall,
  deliver: (source: WecomDownloadSource) => Promise<WecomDownloadReceipt>,
): Promise<unknown> {
  // A receipt or a text that the client itself supplies proves nothing.
  const isClaimed = (key: string) => ["download", "file_content", "fileContent"].includes(key);
  // A replacer that returns undefined drops the member at any depth. The null stands in for
  // undefined, which has no JSON text to parse back.
  const unclaimed = JSON.parse(JSON.stringify(data ?? null, (key, value) => (isClaimed(key) ? undefined : value)));
  let delivered = 0;
  const result = await replaceFilePaths(unclaimed, async (given, others) => {
    signal?.throwIfAborted();
    // An absolute path replaces the staging folder here, so it is the containment check in the
    // next call that refuses one from outside.
    const path = resolve(staging, given);
    const bytes = await readWecomDownloadSource(path, staging);
    const download = await deliver({
      path,
      stagingRoot: staging,
      filename: basename(path),
      sizeBytes: bytes.length,
      sha256: digestOf(bytes),
      representation: "original",
      bindingFingerprint: binding,
    });
    delivered += 1;
    // UTF-8 needs at most three bytes for each UTF-16 unit, so 16,000 bytes hold more than 4,000
    // units and a character cut at the end of them falls outside the slice.
    const beginning = TEXT_FILE.test(path) && { fileContent: bytes.toString("utf8", 0, 16_000).slice(0, 4000) };
    return { ...others, download, ...beginning };
  });
  // Data that names no file is a failure, not an empty download.
  ensure(delivered > 0, "WECOM_INCOMPLETE_CONTENT");
  return result;
}

export async function copyToPrivateCache(
  source: WecomDownloadSource,
  cacheRoot: string,
): Promise<WecomDownloadReceipt> {
  const folder = join(cacheRoot, randomUUID());
  await mkdir(folder, { recursive: true, mode: 0o700 });
  try {
    // The folder has to exist by now, because the path walk inspects every segment.
    const receipt = receiptOf(source, join(await wecomDownloadPath(folder), source.filename), "private_cache");
    const bytes = await readWecomDownloadSource(source.path, source.stagingRoot);
    await writeFile(receipt.path, bytes, { flag: "wx", mode: 0o600 });
    // The source was read anew for this copy, so its bytes may differ from those that were hashed;
    // comparing the copy with the receipt reveals that.
    await assertUnchanged(receipt, folder);
    return receipt;
  } catch (error) {
    await rm(folder, { recursive: true, force: true });
    throw error;
  }
}
