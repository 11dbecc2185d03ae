// An Office file is a ZIP archive of XML parts.
import { createReadStream, read } from "node:fs";
import { type FileHandle, open } from "node:fs/promises";
import { posix } from "node:path";
import type { Readable } from "node:stream";
import { buffer } from "node:stream/consumers";
import yauzl, { type Entry, type ZipFile } from "yauzl";
import { decodeText } from "../../../core/decode-text.ts";
import { type Normalize, requireReadableSize } from "../conversion/adapter.ts";
import { needsReview, ready, SourceFailure } from "../conversion/source-quality.ts";
import { visitXml } from "./visit-xml.ts";
import { findEndOfCentralDirectory } from "./zip-end.ts";

/** The parts whose lower-case path matches, in natural order, so that slide 2 comes before slide 10. */
export type ListZipXml = (pattern: RegExp) => Promise<string[]>;

const naturalOrder = new Intl.Collator("en", { numeric: true });
const compoundFileSignature = "d0cf11e0";

/** `placeholder` is the body of a file without sections. */
export function officeAdapter(
  kind: string,
  placeholder: string,
  sectionsOf: (listZipXml: ListZipXml) => Promise<string[]>,
): Normalize {
  return async ({ filePath }) => {
    await using file = await open(filePath);
    const sections = await openParts(filePath, file)
      .then(sectionsOf)
      .catch((error: unknown) => {
        // What the ZIP and XML parsers say means nothing to the user.
        throw error instanceof SourceFailure ? error : new SourceFailure({ code: "office_damaged" });
      });
    if (sections.length === 0)
      return { markdownBody: placeholder, quality: needsReview({ code: "office_empty", values: { kind } }) };
    return { markdownBody: sections.join("\n\n"), quality: ready({ code: "office_extracted", values: { kind } }) };
  };
}

async function openParts(filePath: string, file: FileHandle): Promise<ListZipXml> {
  const { buffer: start } = await file.read(Buffer.alloc(4), 0, 4, 0);
  if (start.toString("hex") === compoundFileSignature) throw new SourceFailure({ code: "office_locked" });
  const end = await findEndOfCentralDirectory(file);
  if (!end) throw new SourceFailure({ code: "office_damaged" });
  // Names are not checked as paths, since nothing is unpacked to the disk.
  const options = { autoClose: false, lazyEntries: true, decodeStrings: false };
  const zip = await yauzl.fromRandomAccessReaderPromise(new RangeReader(filePath, file), end.archiveSize, options);
  const entries: Entry[] = [];
  for await (const entry of zip.eachEntry()) entries.push(entry);
  entries.sort((one, other) => naturalOrder.compare(pathOf(one), pathOf(other)));
  return (pattern) =>
    readParts(
      zip,
      entries.filter((entry) => pattern.test(pathOf(entry))),
    );
}

/** The parts that an index names, in its order, as a workbook names its sheets: each by an id that stands for its path. */
export async function partsInOrder(listZipXml: ListZipXml, index: string, element: string) {
  const [indexXml] = await listZipXml(exactly(index));
  const targets = new Map((await relatedParts(listZipXml, index)).map(({ id, path }) => [id, path]));
  const parts: { name: string; path: string; xml: string }[] = [];
  const named: Record<string, string>[] = [];
  if (indexXml) visitXml(indexXml, { open: (tag, attributes) => void (tag === element && named.push(attributes)) });
  for (const { name = "", "r:id": id = "" } of named) {
    const path = targets.get(id);
    const [xml] = path ? await listZipXml(exactly(path)) : [];
    if (path && xml) parts.push({ name, path, xml });
  }
  return parts;
}

/** The parts to which a part refers. */
export async function relatedParts(listZipXml: ListZipXml, part: string): Promise<{ id: string; path: string }[]> {
  const { dir, base } = posix.parse(part);
  const [links] = await listZipXml(exactly(`${dir}/_rels/${base}.rels`));
  const related: { id: string; path: string }[] = [];
  if (!links) return related;
  visitXml(links, {
    open(_tag, { Id: id, Target: target }) {
      if (id && target) related.push({ id, path: posix.resolve("/", dir, target).slice(1) });
    },
  });
  return related;
}

export const exactly = (path: string): RegExp => new RegExp(`^${RegExp.escape(path.toLowerCase())}$`);

const pathOf = ({ fileName }: Entry) => `${fileName}`.toLowerCase().replaceAll("\\", "/").replace(/^\//, "");

async function readParts(zip: ZipFile, entries: readonly Entry[]): Promise<string[]> {
  // The reader checks these sizes as it unpacks, so an archive can't understate them.
  requireReadableSize(entries.reduce((sum, { uncompressedSize }) => sum + uncompressedSize, 0));
  const parts: string[] = [];
  for (const entry of entries) parts.push(decodeText(await buffer(await zip.openReadStreamPromise(entry)))?.text ?? "");
  return parts;
}

/** Lets the ZIP reader be told where the archive ends: given the whole file, it refuses stray bytes after that. */
class RangeReader extends yauzl.RandomAccessReader {
  readonly #filePath: string;
  readonly #file: FileHandle;

  constructor(filePath: string, file: FileHandle) {
    super();
    this.#filePath = filePath;
    this.#file = file;
  }

  override _readStreamForRange(start: number, end: number): Readable {
    return createReadStream(this.#filePath, { start, end: end - 1 });
  }

  override read(into: Buffer, offset: number, length: number, position: number, done: (error: Error | null) => void) {
    read(this.#file.fd, into, offset, length, position, done);
  }
}
