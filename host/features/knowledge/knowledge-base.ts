/*
 * Gives the host one object for reading, searching and answering from a vault, on top of the
 * writing it inherits. One inventory feeds the listing, the chunk index, the health reports and
 * the search. Questions go through a small searchable view that fetches contents and index on
 * demand. The combined overview is kept in a file of its own under a key made from the state of
 * the inventory and of the index file.
 */
import type {
  KnowledgeArticleRef,
  KnowledgeHealthReport,
  KnowledgeSearchHealth,
} from "../../../shared/knowledge/articles.ts";
import type { KnowledgeAnswer, KnowledgeSearchResult } from "../../../shared/knowledge/questions.ts";
import type { Language } from "../../../shared/preferences/desktop-preferences.ts";
import { answerLocalText, answerQuestion, type Synthesizer } from "./answers/answer.ts";
import { ChunkIndex, type ChunkIndexOptions, type ReindexResult } from "./index/chunk-index.ts";
import { OverviewFile, type VaultOverview } from "./index/kept-overview.ts";
import { searchHealthOf } from "./index/search-health.ts";
import { checkVaultHealth } from "./index/vault-health.ts";
import { type SearchableVault, type SearchOptions, searchCurrentSnapshot } from "./search/search.ts";
import { pathForArticle } from "./vault/article-id.ts";
import { Inventory } from "./vault/inventory.ts";
import { type KnowledgeArticle, readArticle } from "./vault/read-article.ts";
import { requireFolder, statIfPresent } from "./vault/vault-files.ts";
import { VaultWriter } from "./writes/vault-writer.ts";

export interface KnowledgeBaseOptions extends ChunkIndexOptions {
  /** Without one, answers are excerpts. */
  synthesizer?: Synthesizer;
  /** Of the answers and the starter templates. */
  language?(): Language;
}

/** The user's vault: a folder of Markdown articles under git. A write leaves the index alone; callers reindex. */
export class KnowledgeBase extends VaultWriter {
  readonly #options: KnowledgeBaseOptions;
  readonly #inventory: Inventory;
  readonly #index: ChunkIndex;
  readonly #overview: OverviewFile;
  readonly #searchable: SearchableVault;

  constructor(options: KnowledgeBaseOptions) {
    // The writer and the search share this one function, so both follow the same default.
    const { vaultDir, embedder, language = () => "zh-CN" } = options;
    super(vaultDir, language);
    this.#options = options;
    this.#inventory = new Inventory(vaultDir);
    this.#index = new ChunkIndex(this.#inventory, options);
    this.#overview = new OverviewFile(vaultDir);
    this.#searchable = {
      // The folder check must resolve before the inventory is read; if it rejects, the search
      // fails instead of running on whatever the inventory would give. Being functions, both
      // readers are called when a search needs them and not at construction.
      readContents: () => requireFolder(vaultDir).then(() => this.#inventory.read()),
      readIndex: () => this.#index.view(),
      embedder,
      language,
    };
  }

  /**
   * The call reaches the imported function of the same name, not this method, which needs `this`.
   * The same holds for readArticle and answerLocalText below.
   */
  pathForArticle(articleId: string): string {
    return pathForArticle(this.#options.vaultDir, articleId);
  }

  /** In the order of their paths, without the agenda's items. */
  async listArticles(): Promise<KnowledgeArticleRef[]> {
    const { articles } = await this.#inventory.read();
    // Fields are picked by name, so whatever else the inventory holds about an article stays out
    // of the list.
    return articles.map(({ articleId, title, path, tags, confidence, updated }) => ({
      articleId,
      title,
      path,
      tags,
      confidence,
      updated,
    }));
  }

  readArticle(articleId: string): Promise<KnowledgeArticle | null> {
    return readArticle(this.#options.vaultDir, articleId);
  }

  reindex(): Promise<ReindexResult> {
    return this.#index.reindex();
  }

  async getSearchHealth(): Promise<KnowledgeSearchHealth> {
    return searchHealthOf(await this.#index.file.read(), await this.#inventory.read());
  }

  /** The articles and the search health. A start reads neither texts nor vectors for it while they are as it left them. */
  async getOverview(): Promise<VaultOverview> {
    const index = statIfPresent(this.#index.file.path);
    // The key is taken before the contents are read. An edit in between leaves the newer overview
    // under the older key, and the next call comes with a different one. Without an index file the
    // key ends in "undefined undefined", so the first index changes it too.
    const state = `${await this.#inventory.state()} ${index?.size} ${index?.mtimeMs}`;
    return this.#overview.read(state, async () => {
      const [articles, searchHealth] = await Promise.all([this.listArticles(), this.getSearchHealth()]);
      return { articles, searchHealth };
    });
  }

  async healthCheck(): Promise<KnowledgeHealthReport> {
    return checkVaultHealth(await this.#inventory.read(), await this.#index.view(), this.#index.file.path);
  }

  async searchWithMetadata(query: string, options?: SearchOptions): Promise<KnowledgeSearchResult> {
    const { hits, retrieval, warning } = await searchCurrentSnapshot(this.#searchable, query, options);
    return { hits, retrieval, warning };
  }

  answer(question: string): Promise<KnowledgeAnswer> {
    return answerQuestion(this.#searchable, question, this.#options.synthesizer);
  }

  /**
   * Passes no synthesizer, even where one is configured, unlike `answer`.
   */
  answerLocalText(question: string): Promise<KnowledgeAnswer> {
    return answerLocalText(this.#searchable, question);
  }
}
