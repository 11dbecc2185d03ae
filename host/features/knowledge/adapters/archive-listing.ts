// Lists a ZIP archive from its central directory. Nothing is unpacked, so its size and its encryption don't matter.
import { type FileHandle, open } from "node:fs/promises";
import { oneLine } from "../../../../shared/text/one-line.ts";
import { decodeText } from "../../../core/decode-text.ts";
import { type Normalize, needsReview, requireReadableSize } from "../conversion/adapter.ts";

const END_SIGNATURE = Buffer.from("PK\x05\x06", "latin1");
const END_LENGTH = 22;
const LONGEST_COMMENT = 0xffff;
const ENTRY_SIGNATURE = 0x02014b50;
const ENTRY_LENGTH = 46;

export const normalize: Normalize = async ({ filePath }) => {
  await using file = await open(filePath);
  const names = listZipEntries(await readCentralDirectory(file));
  const list = names.map((name) => `- ${oneLine(name)}`).join("\n") || "- (no entries found)";
  return {
    markdownBody: `## Zip Listing\n\n${list}\n\nZip extraction and recursive normalization are not enabled in P0.`,
    quality: needsReview("zip extraction is not enabled in P0"),
  };
};

/** Empty when the file has none. */
async function readCentralDirectory(file: FileHandle): Promise<Buffer> {
  const { size } = await file.stat();
  const read = async (position: number, wanted: number) => {
    const length = Math.max(0, Math.min(wanted, size - position));
    requireReadableSize(length);
    return (await file.read(Buffer.alloc(length), 0, length, position)).buffer;
  };
  const tail = await read(Math.max(0, size - END_LENGTH - LONGEST_COMMENT), size);
  const end = tail.length < END_LENGTH ? -1 : tail.lastIndexOf(END_SIGNATURE, tail.length - END_LENGTH);
  return end < 0 ? Buffer.alloc(0) : read(tail.readUInt32LE(end + 16), tail.readUInt32LE(end + 12));
}

function listZipEntries(directory: Buffer): string[] {
  const names: string[] = [];
  let entry = 0;
  while (entry + ENTRY_LENGTH <= directory.length && directory.readUInt32LE(entry) === ENTRY_SIGNATURE) {
    const nameEnd = entry + ENTRY_LENGTH + directory.readUInt16LE(entry + 28);
    if (nameEnd > directory.length) break;
    // Chinese Windows writes names in GBK.
    names.push(decodeText(directory.subarray(entry + ENTRY_LENGTH, nameEnd))?.text ?? "");
    entry = nameEnd + directory.readUInt16LE(entry + 30) + directory.readUInt16LE(entry + 32);
  }
  return names;
}
