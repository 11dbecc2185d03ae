/*
 * Unpacks a zip in two passes. The first decompresses every file just to count its bytes, and
 * checks names and types; the second decompresses again and writes. The listing is therefore
 * complete before the root folder is touched.
 */
import { constants, createWriteStream } from "node:fs";
import { mkdir } from "node:fs/promises";
import { dirname, resolve } from "node:path";
import { pipeline } from "node:stream/promises";
import { type Entry, fromBufferPromise } from "yauzl";
import { isWithin } from "../../files/link-free-path.ts";
import { ArchiveListing, type Extraction, type ExtractionEntry } from "./archive-paths.ts";

export async function extractZip(archive: Uint8Array, root: string, maxBytes: number): Promise<Extraction> {
  // A view of the same memory, not a copy. The offset and length matter because the array may be a
  // part of a larger buffer.
  const bytes = Buffer.from(archive.buffer, archive.byteOffset, archive.byteLength);
  // Names are judged as they are stored, not as the reader would clean them.
  const zip = await fromBufferPromise(bytes, { decodeStrings: false });
  const listing = new ArchiveListing(maxBytes);
  const checked = new Map<Entry, ExtractionEntry>();
  for await (const stored of zip.eachEntry()) {
    const name = stored.fileNameRaw.toString();
    const entry = listing.add(name, typeOf(name, stored));
    checked.set(stored, entry);
    if (entry.type === "directory") continue;
    // Counts the bytes that really come out, so a small archive that swells is stopped at the
    // limit, whatever size it states.
    for await (const chunk of await zip.openReadStreamPromise(stored)) listing.count(entry, chunk.length);
  }

  for (const [stored, { relativePath, type }] of checked) {
    const target = resolve(root, relativePath);
    if (!isWithin(root, target)) throw new Error("Video Corvanta runtime archive contains unsafe path");
    await mkdir(type === "directory" ? target : dirname(target), { recursive: true });
    if (type === "directory") continue;
    // `wx` fails if the file is already there, so nothing is overwritten or written through an
    // existing link.
    await pipeline(await zip.openReadStreamPromise(stored), createWriteStream(target, { flags: "wx", mode: 0o600 }));
  }
  return { entries: listing.entries };
}

function typeOf(name: string, { externalFileAttributes }: Entry): ExtractionEntry["type"] | undefined {
  // The upper 16 bits hold the Unix mode. For a link with mode `0o120777` the mask leaves
  // `0o120000`, which is not in the list below, so the entry is refused.
  const recorded = (externalFileAttributes >>> 16) & constants.S_IFMT;
  if (![0, constants.S_IFREG, constants.S_IFDIR].includes(recorded)) return undefined;
  return recorded === constants.S_IFDIR || /[\\/]$/.test(name) ? "directory" : "file";
}
