/*
 * Computes the SHA-256 and the byte count together in one pass, block by block, so a file needn't
 * fit in memory. hashFile goes through hashStream, while hashFileSync has its own loop and holds
 * the thread until the file's end.
 */
import { createHash } from "node:crypto";
import { closeSync, createReadStream, openSync, readSync } from "node:fs";

export interface FileDigest {
  /** Lower-case hex. */
  sha256: string;
  size: number;
}

export const sameDigest = (one: FileDigest, other: FileDigest): boolean =>
  one.size === other.size && one.sha256 === other.sha256;

/**
 * Upper-case hex passes here, but sameDigest compares the strings exactly.
 */
export const isSha256 = (value: unknown): value is string => typeof value === "string" && /^[0-9a-f]{64}$/i.test(value);

/** Reads in blocks, and stops one byte past `mostBytes`, so the size tells whether the file is longer. */
export const hashFile = (path: string, mostBytes = Number.POSITIVE_INFINITY): Promise<FileDigest> =>
  hashStream(createReadStream(path, { end: mostBytes }));

export async function hashStream(blocks: AsyncIterable<Uint8Array>): Promise<FileDigest> {
  const hash = createHash("sha256");
  let size = 0;
  for await (const block of blocks) {
    size += block.length;
    hash.update(block);
  }
  return { sha256: hash.digest("hex"), size };
}

export function hashFileSync(path: string): FileDigest {
  const hash = createHash("sha256");
  const block = Buffer.allocUnsafe(64 * 1024);
  const file = openSync(path, "r");
  try {
    let size = 0;
    for (let read = readSync(file, block); read > 0; read = readSync(file, block)) {
      // The block is reused, so only the bytes just read count: of 70,000, the second read brings
      // 4,464.
      hash.update(block.subarray(0, read));
      size += read;
    }
    return { sha256: hash.digest("hex"), size };
  } finally {
    closeSync(file);
  }
}
