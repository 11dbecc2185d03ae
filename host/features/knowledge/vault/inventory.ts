import { readFileSync, type Stats } from "node:fs";
import { readFile } from "node:fs/promises";
import { sep } from "node:path";
import { createSerialQueue } from "../../../../shared/serial-queue.ts";
import { mapInSlices } from "../../../core/time-slices.ts";
import { chunkArticle, type KnowledgeTextChunk } from "../index/chunk-text.ts";
import { articleRefFromPath, type KnowledgeArticle, parseNote } from "./read-article.ts";
import { isSameFile, statIfPresent, walkMarkdownFiles } from "./vault-files.ts";

/** The agenda keeps its items there, and several records of each change for good: they soon outnumber the articles. */
const AGENDA_FOLDER = "60_Agenda";
/** Reading such a file takes less than handing it to the thread pool. */
const SMALL_FILE_BYTES = 64 * 1024;

export interface VaultContents {
  /** In the order of their paths. */
  readonly articles: readonly KnowledgeArticle[];
  /** An article's chunks stand next to each other. */
  readonly chunks: readonly KnowledgeTextChunk[];
}

interface ParsedFile {
  stats: Stats;
  article: KnowledgeArticle;
  chunks: KnowledgeTextChunk[];
}

/** The vault as it is on disk at each call. Only files that have changed are read again. */
export class Inventory {
  readonly #vaultDir: string;
  readonly #inTurn = createSerialQueue();
  #files = new Map<string, ParsedFile>();
  #contents: VaultContents = { articles: [], chunks: [] };

  constructor(vaultDir: string) {
    this.#vaultDir = vaultDir;
  }

  /** Returns the same object for as long as nothing has changed. */
  read(): Promise<VaultContents> {
    return this.#inTurn(async () => {
      const paths = await walkMarkdownFiles(this.#vaultDir, this.#vaultDir + sep + AGENDA_FOLDER);
      const unchanged = await mapInSlices(paths, (path) => this.#unchangedFile(path));
      if (paths.length === this.#files.size && unchanged.every(Boolean)) return this.#contents;

      const read = await mapInSlices(paths.sort(), (path) => this.#unchangedFile(path) ?? this.#parse(path));
      const files = read.filter((file) => file !== null);
      const listed = files.filter(({ article }) => !isAgendaItem(article));
      this.#files = new Map(files.map((file) => [file.article.path, file]));
      this.#contents = {
        articles: listed.map(({ article }) => article),
        chunks: listed.flatMap(({ chunks }) => chunks),
      };
      return this.#contents;
    });
  }

  #unchangedFile(path: string): ParsedFile | undefined {
    const known = this.#files.get(path);
    const stats = known && statIfPresent(path);
    return stats && isSameFile(stats, known.stats) ? known : undefined;
  }

  /** Null for a file that was removed after the walk. */
  async #parse(path: string): Promise<ParsedFile | null> {
    // Taken before the text, so that a change in between is seen the next time.
    const stats = statIfPresent(path);
    if (!stats) return null;
    const text = stats.size < SMALL_FILE_BYTES ? readFileSync(path, "utf8") : await readFile(path, "utf8");
    const { data, body } = parseNote(text);
    const article = { ...articleRefFromPath(this.#vaultDir, path, data, stats.mtime), frontmatter: data, body };
    return { stats, article, chunks: await chunkArticle(article) };
  }
}

function isAgendaItem({ frontmatter }: KnowledgeArticle): boolean {
  return frontmatter.kind === "agenda" || frontmatter.llm_wiki_role === "agenda_item";
}
