/*
 * Unpacks a gzipped tar in two passes over the same bytes. The first only lists the entries and
 * puts them through `ArchiveListing`; the second writes them, and starts only if the first found
 * nothing to refuse.
 */
import { Parser, type ReadEntry, Unpack } from "tar";
import { isCount } from "../../../../../shared/rules.ts";
import { feedArchive } from "../../../../core/storage/feed-archive.ts";
import {
  ArchiveListing,
  type Extraction,
  type ExtractionEntry,
  safeVideoCorvantaArchivePath,
} from "./archive-paths.ts";

export async function extractTarGzip(archive: Uint8Array, root: string, maxBytes: number): Promise<Extraction> {
  const listing = new ArchiveListing(maxBytes);
  const lister = new Parser({ gzip: true, strict: true });
  function check(stored: ReadEntry): void {
    try {
      const entry = listing.add(stored.path, typeOf(stored));
      // A tar header states the size of its file, so the limit can be applied without reading the
      // content.
      if (entry.type === "file") listing.count(entry, stored.size);
      // The parser does not go on to the next entry until this one's data has been consumed.
      stored.resume();
    } catch (error) {
      // Thrown errors would not reach `feedArchive` from an event handler, so they are raised on
      // the stream itself.
      lister.emit("error", error);
    }
  }
  // The reader skips types that it doesn't know; they are refused like any other.
  await feedArchive(lister.on("entry", check).on("ignoredEntry", check), archive, "end");

  // Applies the same rules to path and type again in the writing pass.
  const filter = (path: string, stored: unknown) =>
    Boolean(safeVideoCorvantaArchivePath(path) && typeOf(stored as ReadEntry));
  const options = { cwd: root, gzip: true, strict: true, unlink: true, preserveOwner: false, filter };
  await feedArchive(new Unpack(options), archive, "close");
  return { entries: listing.entries };
}

function typeOf({ type, size }: ReadEntry): ExtractionEntry["type"] | undefined {
  if (type === "Directory") return "directory";
  return (type === "File" || type === "OldFile") && isCount(size) ? "file" : undefined;
}
