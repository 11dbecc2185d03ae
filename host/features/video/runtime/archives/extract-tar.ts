import { once } from "node:events";
import { Parser, type ReadEntry, Unpack } from "tar";
import { isCount } from "../../../../../shared/rules.ts";
import {
  ArchiveListing,
  type Extraction,
  type ExtractionEntry,
  safeVideoCorvantaArchivePath,
} from "./archive-paths.ts";

/** The reader unpacks all that it is given at once, so small slices bound the memory that this takes. */
const SLICE_BYTES = 64 * 1024;

export async function extractTarGzip(archive: Uint8Array, root: string, maxBytes: number): Promise<Extraction> {
  const listing = new ArchiveListing(maxBytes);
  const lister = new Parser({ gzip: true, strict: true });
  function check(stored: ReadEntry): void {
    try {
      const entry = listing.add(stored.path, typeOf(stored));
      if (entry.type === "file") listing.count(entry, stored.size);
      stored.resume();
    } catch (error) {
      lister.emit("error", error);
    }
  }
  // The reader skips types that it doesn't know; they are refused like any other.
  await feed(lister.on("entry", check).on("ignoredEntry", check), archive, "end");

  const filter = (path: string, stored: unknown) =>
    Boolean(safeVideoCorvantaArchivePath(path) && typeOf(stored as ReadEntry));
  const options = { cwd: root, gzip: true, strict: true, unlink: true, preserveOwner: false, filter };
  await feed(new Unpack(options), archive, "close");
  return { entries: listing.entries };
}

function typeOf({ type, size }: ReadEntry): ExtractionEntry["type"] | undefined {
  if (type === "Directory") return "directory";
  return (type === "File" || type === "OldFile") && isCount(size) ? "file" : undefined;
}

async function feed(reader: Parser, archive: Uint8Array, lastEvent: string): Promise<void> {
  const failures: unknown[] = [];
  reader.on("error", (error) => failures.push(error));
  const ended = once(reader, lastEvent).catch(() => {});
  const bytes = Buffer.from(archive.buffer, archive.byteOffset, archive.byteLength);
  for (let at = 0; at < bytes.length && failures.length === 0; at += SLICE_BYTES) {
    const hasRoom = reader.write(bytes.subarray(at, at + SLICE_BYTES));
    if (!hasRoom) await Promise.race([new Promise((resolve) => reader.once("drain", resolve)), ended]);
  }
  if (failures.length === 0) reader.end();
  await ended;
  if (failures.length > 0) throw failures[0];
}
