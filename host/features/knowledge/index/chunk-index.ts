import type { KnowledgeIndexProgress } from "../../../../shared/knowledge/articles.ts";
import type { KnowledgeFailureCategory } from "../../../../shared/knowledge/questions.ts";
import { SingleFlight } from "../../../core/single-flight.ts";
import { mapInSlices } from "../../../core/time-slices.ts";
import type { Inventory, VaultContents } from "../vault/inventory.ts";
import type { KnowledgeTextChunk } from "./chunk-text.ts";
import { type Embedder, EmbeddingRun, noVector } from "./embedding-run.ts";
import { type IndexEntry, IndexFile, type KnowledgeVectorIndex } from "./index-file.ts";

const DEFAULT_EMBEDDING_BATCH_SIZE = 20;
/** Bounds the file and the bill; later chunks are found by their words. */
const MAX_VECTORS = 10_000;

export interface ChunkIndexOptions {
  vaultDir: string;
  embedder: Embedder;
  /** Vectors of another model are not used, since they can't be compared with this one's. */
  embeddingModel?(): string;
  embeddingBatchSize?: number;
  onIndexProgress?(progress: KnowledgeIndexProgress): void;
}

export interface ReindexResult {
  indexed: number;
  /** Of the last failed call of the embedder. */
  failureCategory?: KnowledgeFailureCategory;
}

/** The stored index as it bears on the present chunks and the present model. */
export interface IndexView extends KnowledgeVectorIndex {
  contentHash(chunk: KnowledgeTextChunk): string;
  /** The entry of the chunk, if it is of the chunk's present text. */
  currentEntry(chunk: KnowledgeTextChunk): IndexEntry | undefined;
}

/** Keeps a vector for each chunk of the vault. */
export class ChunkIndex {
  readonly file: IndexFile;
  readonly #options: ChunkIndexOptions;
  readonly #inventory: Inventory;
  readonly #flight = new SingleFlight<{ contents: VaultContents; result: ReindexResult }>();

  constructor(inventory: Inventory, options: ChunkIndexOptions) {
    this.file = new IndexFile(options.vaultDir);
    this.#inventory = inventory;
    this.#options = options;
  }

  async view(): Promise<IndexView> {
    const index = await this.file.read();
    const model = this.#options.embeddingModel?.() ?? "";
    const contentHash = ({ digest }: KnowledgeTextChunk) => digest + model;
    const currentEntry = (chunk: KnowledgeTextChunk) => {
      const entry = index.entries.get(chunk.chunkId);
      return entry?.hash === contentHash(chunk) ? entry : undefined;
    };
    return { ...index, contentHash, currentEntry };
  }

  /** A call during a run shares it, and starts another only if the vault has changed since that one began. */
  async reindex(): Promise<ReindexResult> {
    for (let shared = this.#flight.running(); shared; shared = this.#flight.running()) {
      const { contents, result } = await shared;
      if (contents === (await this.#inventory.read())) return result;
    }
    const { result } = await this.#flight.run(undefined, async () => {
      const contents = await this.#inventory.read();
      return { contents, result: await this.#update(contents.chunks) };
    });
    return result;
  }

  async #update(chunks: readonly KnowledgeTextChunk[]): Promise<ReindexResult> {
    const stored = await this.view();
    const entries = await mapInSlices(chunks, (chunk, position): IndexEntry => {
      const { chunkId, articleId, title, path, text } = chunk;
      const vector = (position < MAX_VECTORS && stored.currentEntry(chunk)?.vector) || noVector;
      return { chunkId, articleId, title, path, text, hash: stored.contentHash(chunk), vector };
    });
    const stale = entries.slice(0, MAX_VECTORS).filter(({ vector }) => vector.length === 0);
    const failureCategory = await this.#embed(stale, entries.length);

    const isAsStored = await mapInSlices(entries, (entry) => isSameEntry(entry, stored.entries.get(entry.chunkId)));
    if (stored.reason || stored.entries.size !== entries.length || isAsStored.includes(false))
      await this.file.write(entries);
    const indexed = entries.length;
    this.#options.onIndexProgress?.({ indexed, total: indexed, changed: stale.length, stage: "done" });
    return { indexed, ...(failureCategory && { failureCategory }) };
  }

  /** Fills in the vectors of the entries, as far as the embedder gives them. */
  async #embed(stale: readonly IndexEntry[], total: number): Promise<KnowledgeFailureCategory | null> {
    if (stale.length === 0) return null;
    const { embedder, embeddingBatchSize = DEFAULT_EMBEDDING_BATCH_SIZE, onIndexProgress } = this.#options;
    const batchSize = Math.max(1, Math.floor(embeddingBatchSize));
    const changed = stale.length;
    const report = (settled: number) =>
      onIndexProgress?.({ indexed: total - changed + settled, total, changed, stage: "embedding" });

    const run = new EmbeddingRun(embedder);
    report(0);
    for (let start = 0; start < changed && !run.hasGivenUp; start += batchSize) {
      const batch = stale.slice(start, start + batchSize);
      const vectors = await run.embed(batch.map(({ text }) => text));
      for (const [index, entry] of batch.entries()) entry.vector = vectors[index] ?? noVector;
      report(run.hasGivenUp ? changed : start + batch.length);
    }
    const left = stale.filter(({ vector }) => vector.length === 0).length;
    if (run.failure && left > 0)
      console.warn(`[doz-ariz] embedding unavailable (${run.failure}); ${left} chunks use local text search.`);
    return run.failure;
  }
}

function isSameEntry(entry: IndexEntry, stored: IndexEntry | undefined): boolean {
  return (
    entry.hash === stored?.hash &&
    entry.title === stored.title &&
    entry.path === stored.path &&
    entry.vector.length === stored.vector.length
  );
}
