import { closeSync, openSync, readFileSync, readSync, type Stats } from "node:fs";
import { open, readFile } from "node:fs/promises";
import { sep } from "node:path";
import { createSerialQueue } from "../../../../shared/serial-queue.ts";
import { mapInSlices } from "../../../core/time-slices.ts";
import { chunkArticle, countSections, type KnowledgeTextChunk } from "../index/chunk-text.ts";
import { articleRefFromPath, type KnowledgeArticle, parseNote } from "./read-article.ts";
import { contentDigest, isSameFile, statIfPresent, unlessMissing, walkMarkdownFiles } from "./vault-files.ts";

/** The agenda keeps its items there, and several records of each change for good: they soon outnumber the articles. */
const AGENDA_FOLDER = "60_Agenda";
/**
 * What stays in memory of all articles takes many times its length there. Beyond this the longest articles, such as logs
 * and tables of a million rows, are only read as far as they get the same share.
 */
const MAX_TEXT_BYTES = 32 * 1024 * 1024;
/** A section becomes a chunk however short it is, and each chunk costs memory and time at every search. */
const MAX_SECTIONS = 50_000;
/** Reading such a file takes less than handing it to the thread pool. */
const SMALL_FILE_BYTES = 64 * 1024;

export interface VaultContents {
  /** In the order of their paths. */
  readonly articles: readonly KnowledgeArticle[];
  /** An article's chunks stand next to each other. */
  readonly chunks: readonly KnowledgeTextChunk[];
  /** The articles of which only the start is in the chunks. */
  readonly cutArticles: readonly KnowledgeArticle[];
}

interface FoundFile {
  path: string;
  stats: Stats;
}

interface ParsedFile {
  stats: Stats;
  readBytes: number;
  article: KnowledgeArticle;
  sections: number;
}

interface ChunkedFile extends ParsedFile {
  chunkedSections: number;
  chunks: KnowledgeTextChunk[];
}

/** The vault as it is on disk at each call. Only files that have changed are read again. */
export class Inventory {
  readonly #vaultDir: string;
  readonly #inTurn = createSerialQueue();
  #files = new Map<string, ChunkedFile>();
  #contents: VaultContents = { articles: [], chunks: [], cutArticles: [] };

  constructor(vaultDir: string) {
    this.#vaultDir = vaultDir;
  }

  /** Another one for any change of the files. */
  async state(): Promise<string> {
    const found = await this.#find();
    return contentDigest(JSON.stringify(found.map(({ path, stats }) => [path, stats.size, stats.mtimeMs, stats.ino])));
  }

  /** Returns the same object for as long as nothing has changed. */
  read(): Promise<VaultContents> {
    return this.#inTurn(async () => {
      // Taken before the texts, so that a change in between is seen the next time.
      const found = await this.#find();
      const mostBytes = shareOfLongest(
        found.map(({ stats }) => stats.size),
        MAX_TEXT_BYTES,
      );
      const unchanged = found.map((file) => this.#unchangedFile(file, mostBytes));
      if (found.length === this.#files.size && unchanged.every(Boolean)) return this.#contents;

      const read = await mapInSlices(found, (file, place) => unchanged[place] ?? this.#parse(file, mostBytes));
      const parsed = read.filter((file) => file !== null);
      const mostSections = shareOfLongest(
        parsed.map(({ sections }) => sections),
        MAX_SECTIONS,
      );
      const files = await mapInSlices(parsed, (file) => chunkFile(file, mostSections));
      const listed = files.filter(({ article }) => !isAgendaItem(article));
      this.#files = new Map(files.map((file) => [file.article.path, file]));
      this.#contents = {
        articles: listed.map(({ article }) => article),
        chunks: listed.flatMap(({ chunks }) => chunks),
        cutArticles: listed.filter(isCut).map(({ article }) => article),
      };
      return this.#contents;
    });
  }

  async #find(): Promise<FoundFile[]> {
    const paths = await walkMarkdownFiles(this.#vaultDir, this.#vaultDir + sep + AGENDA_FOLDER);
    return (await mapInSlices(paths.sort(), findFile)).filter((file) => file !== null);
  }

  #unchangedFile({ path, stats }: FoundFile, mostBytes: number): ChunkedFile | undefined {
    const known = this.#files.get(path);
    const isSame = known && isSameFile(stats, known.stats) && known.readBytes === Math.min(stats.size, mostBytes);
    return isSame ? known : undefined;
  }

  /** Null for a file that was removed after the walk. */
  async #parse({ path, stats }: FoundFile, mostBytes: number): Promise<ParsedFile | null> {
    const readBytes = Math.min(stats.size, mostBytes);
    const text = await unlessMissing(readStart(path, stats.size, readBytes));
    if (text === null) return null;
    const { data, body } = parseNote(text);
    const article = { ...articleRefFromPath(this.#vaultDir, path, data, stats.mtime), frontmatter: data, body };
    return { stats, readBytes, article, sections: countSections(body) };
  }
}

async function chunkFile(file: ParsedFile | ChunkedFile, mostSections: number): Promise<ChunkedFile> {
  const chunkedSections = Math.min(file.sections, mostSections);
  if ("chunks" in file && file.chunkedSections === chunkedSections) return file;
  return { ...file, chunkedSections, chunks: await chunkArticle(file.article, chunkedSections) };
}

const isCut = ({ stats, readBytes, sections, chunkedSections }: ChunkedFile) =>
  readBytes < stats.size || chunkedSections < sections;

function findFile(path: string): FoundFile | null {
  const stats = statIfPresent(path);
  return stats ? { path, stats } : null;
}

/** How much is taken of the files that are too long, in steps, so that few changes of the vault change it. */
function shareOfLongest(sizes: readonly number[], most: number): number {
  let left = most;
  for (const [place, size] of sizes.toSorted((one, other) => one - other).entries()) {
    const share = left / (sizes.length - place);
    if (size > share) {
      // Of many files that are a little too long, no more than an eighth may go unread for it.
      const step = 2 ** (Math.floor(Math.log2(share)) - 3);
      return Math.floor(share / step) * step;
    }
    left -= size;
  }
  return Number.POSITIVE_INFINITY;
}

/** The text as far as it is wanted. A whole note can be one line, so it is cut behind a character. */
async function readStart(path: string, size: number, wanted: number): Promise<string> {
  if (wanted === size) return size < SMALL_FILE_BYTES ? readFileSync(path, "utf8") : readFile(path, "utf8");
  const buffer = Buffer.alloc(wanted);
  const bytesRead = await (wanted < SMALL_FILE_BYTES ? readSmallStart : readLongStart)(path, buffer);
  return new TextDecoder("utf-8", { ignoreBOM: true }).decode(buffer.subarray(0, bytesRead), { stream: true });
}

function readSmallStart(path: string, buffer: Buffer): number {
  const file = openSync(path, "r");
  try {
    return readSync(file, buffer);
  } finally {
    closeSync(file);
  }
}

async function readLongStart(path: string, buffer: Buffer): Promise<number> {
  await using file = await open(path);
  return (await file.read(buffer, 0, buffer.length, 0)).bytesRead;
}

function isAgendaItem({ frontmatter }: KnowledgeArticle): boolean {
  return frontmatter.kind === "agenda" || frontmatter.llm_wiki_role === "agenda_item";
}
