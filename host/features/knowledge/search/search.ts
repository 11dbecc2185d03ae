/*
 * Searches one reading of the vault and reports how the search was done. The contents are read
 * first, then ranked, and the counts, the outcome and the warning are drawn from that same
 * reading, which also goes back to the caller. Ranking prefers vectors combined with words and
 * falls back to words alone, with a reason, wherever the vectors or the query's own vector can't
 * be had.
 */
import type {
  KnowledgeRetrieval,
  KnowledgeRetrievalReason,
  KnowledgeSearchHit,
  KnowledgeSearchResult,
} from "../../../../shared/knowledge/questions.ts";
import type { Language } from "../../../../shared/preferences/desktop-preferences.ts";
import { mapInSlices } from "../../../core/time-slices.ts";
import type { IndexView } from "../index/chunk-index.ts";
import { type Embedder, noVector } from "../index/embedding-run.ts";
import { classifyKnowledgeBaseFailure } from "../index/failure-category.ts";
import { leftOutNote } from "../index/search-health.ts";
import type { VaultContents } from "../vault/inventory.ts";
import { type RankingOptions, searchHybrid, searchLocalText } from "./ranking.ts";

export interface SearchOptions extends Partial<RankingOptions> {
  /** Asks neither the index nor the embedder. */
  localOnly?: boolean;
}

export interface SearchableVault {
  /** Fails when the vault is not a readable folder. */
  readContents(): Promise<VaultContents>;
  /**
   * The search doesn't catch a rejection here, so an implementation has to report trouble through
   * the view's `reason`.
   */
  readIndex(): Promise<IndexView>;
  /**
   * May fail: the search catches that and goes on by words.
   */
  embedder: Embedder;
  /** Of whoever asks. */
  language(): Language;
}

export interface SnapshotSearchResult extends KnowledgeSearchResult {
  /** What was searched. */
  contents: VaultContents;
}

interface Ranking extends Pick<KnowledgeRetrieval, "mode" | "reason"> {
  hits: KnowledgeSearchHit[];
  warning: string | null;
}

/**
 * The outcome "failed" keeps an unreadable vault apart from an empty one, although the counts are
 * 0 in both.
 */
export function inventoryFailure(): Omit<KnowledgeSearchResult, "hits"> {
  return {
    retrieval: {
      mode: "none",
      outcome: "failed",
      reason: "inventory_failed",
      articleCount: 0,
      chunkCount: 0,
      hitCount: 0,
    },
    warning: "暂时无法读取知识库资料，请检查本地 Markdown 文件。",
  };
}

export function retrievalOf(
  { articles, chunks, cutArticles }: VaultContents,
  { mode, reason }: Pick<KnowledgeRetrieval, "mode" | "reason">,
  hitCount: number,
): KnowledgeRetrieval {
  // An empty vault is reported as such before hits are looked at, so "no-match" implies that there
  // were articles to search.
  const outcome = articles.length === 0 ? "empty" : hitCount > 0 ? "matched" : "no-match";
  // Undefined when no article was cut; the spread below then adds no `cutArticles` key at all.
  const [first] = cutArticles;
  return {
    mode,
    outcome,
    reason,
    articleCount: articles.length,
    chunkCount: chunks.length,
    hitCount,
    ...(first && { cutArticles: { count: cutArticles.length, first: first.title } }),
  };
}

export function searchLimit(limit: number | undefined): number {
  // Missing, 0, NaN and infinite limits give 8. Others are rounded down and raised to at least 1:
  // 2.9 gives 2, while 0.5 and -3 give 1.
  return limit && Number.isFinite(limit) ? Math.max(1, Math.floor(limit)) : 8;
}

/** Never fails: the retrieval says what could not be done. */
export async function searchCurrentSnapshot(
  vault: SearchableVault,
  query: string,
  options: SearchOptions = {},
): Promise<SnapshotSearchResult> {
  const contents = await vault.readContents().catch(() => null);
  if (!contents) return { hits: [], ...inventoryFailure(), contents: { articles: [], chunks: [], cutArticles: [] } };
  const ranking = await rank(vault, contents, query, options);
  const { hits } = ranking;
  // The notes are joined without a blank, and null stands for no note at all.
  const warning = [ranking.warning, leftOutNote(contents)].filter(Boolean).join("") || null;
  return { hits, retrieval: retrievalOf(contents, ranking, hits.length), warning, contents };
}

async function rank(
  vault: SearchableVault,
  { articles, chunks }: VaultContents,
  query: string,
  options: SearchOptions,
): Promise<Ranking> {
  // The threshold bears on hits by meaning only; the search by words takes nothing but the limit
  // from these bounds.
  const bounds = { limit: searchLimit(options.limit), threshold: options.threshold ?? 0 };
  const byWords = async (reason: KnowledgeRetrievalReason): Promise<Ranking> => ({
    hits: await searchLocalText(chunks, query, bounds),
    mode: "local-text",
    reason,
    warning: `已使用本地文字检索，语义检索未启用或暂不可用（${reason}）。`,
  });
  // Comes before the other cases, so an empty vault asks neither index nor embedder, and its null
  // reason shows that nothing went wrong.
  if (articles.length === 0) return { hits: [], mode: "none", reason: null, warning: null };
  if (options.localOnly) return byWords("local_requested");

  const index = await vault.readIndex();
  // Chunks without a current entry keep their place with an empty vector, because the hybrid
  // search pairs chunks and vectors by position.
  const vectors = await mapInSlices(chunks, (chunk) => index.currentEntry(chunk)?.vector ?? noVector);
  // A single vector is enough to go on; chunks without one then count with a cosine of 0 and can
  // still be found by their words. Articles that yield no chunks end up here too, as `every` is
  // true for an empty list.
  if (vectors.every(({ length }) => length === 0)) return byWords(index.reason ?? "vectors_unavailable");

  let queryVector: number[] | undefined;
  try {
    [queryVector] = await vault.embedder([query]);
  } catch (error) {
    return byWords(classifyKnowledgeBaseFailure(error));
  }
  // Without this check an empty query vector would make each cosine 0, and a search by words would
  // pass for a hybrid one.
  if (!queryVector?.length) return byWords("invalid_response");
  const hits = await searchHybrid(chunks, vectors, new Float32Array(queryVector), query, bounds);
  return { hits, mode: "hybrid", reason: null, warning: "已使用语义与本地文字混合检索。" };
}
