// Lists a ZIP archive from its central directory. Nothing is unpacked, so its size and its encryption don't matter.
import { type FileHandle, open } from "node:fs/promises";
import { oneLine } from "../../../../shared/text/one-line.ts";
import { decodeText } from "../../../core/decode-text.ts";
import { type Normalize, requireReadableSize } from "../conversion/adapter.ts";
import { needsReview } from "../conversion/source-quality.ts";
import { findEndOfCentralDirectory } from "./zip-end.ts";

const ENTRY_SIGNATURE = 0x02014b50;
/**
 * The fixed part of an entry. The name, the extra field and the comment follow it, each with a
 * length of its own.
 */
const ENTRY_LENGTH = 46;

export const normalize: Normalize = async ({ filePath }) => {
  // The file is closed when the function is left, also by an error.
  await using file = await open(filePath);
  const names = listZipEntries(await readCentralDirectory(file));
  // Names are put on one line each, so that a line break in a name can't add a false item.
  const list = names.map((name) => `- ${oneLine(name)}`).join("\n") || "- (no entries found)";
  return {
    markdownBody: `## Zip Listing\n\n${list}\n\nZip extraction and recursive normalization are not enabled in P0.`,
    quality: needsReview({ code: "archive_listed" }),
  };
};

/** Empty when the file has none. */
async function readCentralDirectory(file: FileHandle): Promise<Buffer> {
  // Without an end record both are 0, which gives an empty buffer and so no names.
  const { directoryStart = 0, directorySize = 0 } = (await findEndOfCentralDirectory(file)) ?? {};
  // The size is the file's own claim, so it is checked before that much memory is taken.
  requireReadableSize(directorySize);
  return (await file.read(Buffer.alloc(directorySize), 0, directorySize, directoryStart)).buffer;
}

function listZipEntries(directory: Buffer): string[] {
  const names: string[] = [];
  let entry = 0;
  // Stops at the first bytes that are no entry and keeps the names found so far.
  while (entry + ENTRY_LENGTH <= directory.length && directory.readUInt32LE(entry) === ENTRY_SIGNATURE) {
    const nameEnd = entry + ENTRY_LENGTH + directory.readUInt16LE(entry + 28);
    if (nameEnd > directory.length) break;
    // Chinese Windows writes names in GBK.
    names.push(decodeText(directory.subarray(entry + ENTRY_LENGTH, nameEnd))?.text ?? "");
    // With a name of 5 bytes, an extra field of 8 and no comment, an entry at 0 is followed by one
    // at 46 + 5 + 8 = 59.
    entry = nameEnd + directory.readUInt16LE(entry + 30) + directory.readUInt16LE(entry + 32);
  }
  return names;
}
