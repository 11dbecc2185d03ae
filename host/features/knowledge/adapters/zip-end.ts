import type { FileHandle } from "node:fs/promises";

const END_SIGNATURE = Buffer.from("PK\x05\x06", "latin1");
const END_LENGTH = 22;
/** The record is followed by its comment, and at times by stray bytes that a download or a mail program has added. */
const SEARCHED_BYTES = 256 * 1024;

export interface ZipEnd {
  directoryStart: number;
  directorySize: number;
  /** Where the archive ends in its file. */
  archiveSize: number;
}

/** Reads a ZIP archive's end record; null when the file has none. */
export async function findEndOfCentralDirectory(file: FileHandle): Promise<ZipEnd | null> {
  const { size } = await file.stat();
  const start = Math.max(0, size - SEARCHED_BYTES);
  const { buffer: tail } = await file.read(Buffer.alloc(size - start), 0, size - start, start);
  const end = tail.length < END_LENGTH ? -1 : tail.lastIndexOf(END_SIGNATURE, tail.length - END_LENGTH);
  if (end < 0) return null;
  const directoryStart = tail.readUInt32LE(end + 16);
  return {
    directoryStart,
    directorySize: Math.max(0, Math.min(tail.readUInt32LE(end + 12), size - directoryStart)),
    archiveSize: start + end + END_LENGTH + tail.readUInt16LE(end + 20),
  };
}
