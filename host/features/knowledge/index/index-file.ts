// The file of chunks and their vectors. It can reach 100 MB, so it is read and written entry by entry.
import type { Stats } from "node:fs";
import { readFile, rename, stat } from "node:fs/promises";
import { join } from "node:path";
import { z } from "zod";
import type { KnowledgeIndexProblem } from "../../../../shared/knowledge/questions.ts";
import { isRecord, isText } from "../../../../shared/rules.ts";
import { createSerialQueue } from "../../../../shared/serial-queue.ts";
import { writeFileBeside } from "../../../core/storage/atomic-file.ts";
import { untilFree } from "../../../core/storage/until-free.ts";
import { mapInSlices } from "../../../core/time-slices.ts";
import { isSameFile } from "../vault/vault-files.ts";

export interface IndexEntry {
  chunkId: string;
  articleId: string;
  title: string;
  path: string;
  text: string;
  hash: string;
  /** Empty for a chunk without an embedding. */
  vector: Float32Array;
}

export interface KnowledgeVectorIndex {
  /** By chunk id; empty whenever there is a reason. */
  entries: ReadonlyMap<string, IndexEntry>;
  reason: KnowledgeIndexProblem | null;
}

const PIECE_BYTES = 64 * 1024;

/** No index of ours gets so long any more; reading an older one would take all memory. */
const MAX_FILE_BYTES = 1024 ** 3;

const textFields = ["chunkId", "articleId", "title", "path", "text", "hash"];

export class IndexFile {
  readonly path: string;
  readonly #inTurn = createSerialQueue();
  #known: { stats: Stats; index: KnowledgeVectorIndex } | null = null;

  constructor(vaultDir: string) {
    this.path = join(vaultDir, ".index", "vectors.json");
  }

  /** Parses the file only when it has changed. */
  read(): Promise<KnowledgeVectorIndex> {
    return this.#inTurn(async () => {
      try {
        const stats = await stat(this.path);
        if (stats.size > MAX_FILE_BYTES) return absent("index_invalid");
        if (!this.#known || !isSameFile(stats, this.#known.stats)) {
          this.#known = { stats, index: await parseIndex(await readFile(this.path)) };
        }
        return this.#known.index;
      } catch (error) {
        return absent((error as NodeJS.ErrnoException).code === "ENOENT" ? "index_missing" : "index_unreadable");
      }
    });
  }

  /** Others may read the file until the new one takes its place. */
  async write(entries: readonly IndexEntry[]): Promise<void> {
    await writeFileBeside(this.path, encode(textOf(entries)), (written) =>
      this.#inTurn(async () => {
        await untilFree(() => rename(written, this.path));
        this.#known = { stats: await stat(this.path), index: indexOf(entries) };
      }),
    );
  }
}

const absent = (reason: KnowledgeIndexProblem): KnowledgeVectorIndex => ({ entries: new Map(), reason });

function indexOf(entries: readonly IndexEntry[]): KnowledgeVectorIndex {
  return { entries: new Map(entries.map((entry) => [entry.chunkId, entry])), reason: null };
}

function* textOf(entries: readonly IndexEntry[]): Generator<string> {
  yield "[";
  for (const [index, entry] of entries.entries()) yield `${index === 0 ? "" : ","}\n${serialize(entry)}`;
  yield "\n]\n";
}

/**
 * Gives all pieces in the same memory: fresh memory for each would call for full garbage collections, which hold the
 * host. Other work runs while a piece is written, so the pieces are small.
 */
async function* encode(texts: Iterable<string>): AsyncGenerator<Uint8Array> {
  const encoder = new TextEncoder();
  const piece = new Uint8Array(PIECE_BYTES);
  let filled = 0;
  for (let text of texts) {
    for (;;) {
      const { read, written } = encoder.encodeInto(text, piece.subarray(filled));
      filled += written;
      text = text.slice(read);
      if (!text) break;
      yield piece.subarray(0, filled);
      filled = 0;
    }
  }
  yield piece.subarray(0, filled);
}

/** The entry as an element of an array that is indented by two spaces. */
function serialize(entry: IndexEntry): string {
  const vector = Array.from(entry.vector, (value) => Number(value.toPrecision(6)));
  return JSON.stringify([{ ...entry, vector }], null, 2).slice(2, -2);
}

async function parseIndex(bytes: Buffer): Promise<KnowledgeVectorIndex> {
  try {
    return indexOf(await mapInSlices(elementsOf(bytes), parseEntry));
  } catch {
    // The next reindex replaces it.
    return absent("index_invalid");
  }
}

/** In our own layout an element ends at a line "  }", which no JSON string can hold. Any other is parsed whole. */
function* elementsOf(bytes: Buffer): Generator<unknown> {
  const elementEnd = "\n  }";
  if (bytes.toString("utf8", 0, 6) !== "[\n  {\n")
    return yield* z.array(z.unknown()).parse(JSON.parse(bytes.toString()));
  let position = 0;
  do {
    const end = bytes.indexOf(elementEnd, position) + elementEnd.length;
    yield JSON.parse(bytes.toString("utf8", position + 1, end));
    position = end;
  } while (bytes.toString("utf8", position, position + 1) === ",");
  if (bytes.toString("utf8", position).trim() !== "]") throw new SyntaxError("The index is cut off.");
}

function parseEntry(value: unknown): IndexEntry {
  if (!isRecord(value) || !textFields.every((field) => isText(value[field])))
    throw new TypeError("Not an index entry.");
  if (!Array.isArray(value.vector) || !value.vector.every(Number.isFinite)) throw new TypeError("Not a vector.");
  return { ...value, vector: new Float32Array(value.vector) } as IndexEntry;
}
