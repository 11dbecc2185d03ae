/*
 * Builds articles, imported files and the two snapshots that hold them, so that a test states only
 * the fields it is about. In the first three builders the changes are spread last and win over the
 * defaults. By default an article is dated six days after a source, which decides their order in a
 * list sorted by time.
 */
import type { KnowledgeArticleRef, LlmWikiSnapshot } from "../../../shared/knowledge/articles.ts";
import type { LlmWikiSourceEntry, LlmWikiSourceNormalizerSnapshot } from "../../../shared/knowledge/sources.ts";

export const article = (articleId: string, changes: Partial<KnowledgeArticleRef> = {}): KnowledgeArticleRef => ({
  articleId,
  title: articleId,
  path: `/vault/${articleId}.md`,
  tags: [],
  confidence: "medium",
  updated: "2026-03-07T12:00:00",
  ...changes,
});

/**
 * The name serves as the id too, so two sources need different names or an explicit sourceId.
 * "a.docx" gets the extension ".docx", and "notes" an empty one.
 */
export const source = (name: string, changes: Partial<LlmWikiSourceEntry> = {}): LlmWikiSourceEntry => ({
  sourceId: name,
  originalPath: `/files/${name}`,
  originalName: name,
  extension: /\.\w+$/.exec(name)?.[0] ?? "",
  sha256: "",
  sizeBytes: 1,
  status: "ready",
  converter: null,
  converterVersion: null,
  normalizedPath: null,
  assetDir: null,
  quality: { status: "ready", warnings: [] },
  createdAt: "2026-03-01T12:00:00",
  updatedAt: "2026-03-01T12:00:00",
  promotedArticleId: null,
  suggestedArticleId: null,
  previousArticleId: null,
  ...changes,
});

export const vault = (articles: KnowledgeArticleRef[], changes: Partial<LlmWikiSnapshot> = {}): LlmWikiSnapshot => ({
  vaultPath: "/vault",
  articleCount: articles.length,
  indexedChunkCount: 0,
  searchHealth: { mode: "local-text", indexedChunks: 0, vectorizedChunks: 0, providerLabel: null, message: "" },
  articles,
  recentCommits: [],
  ...changes,
});

/**
 * The totals are counted from the given sources, so they can't disagree with the list.
 */
export function imported(sources: LlmWikiSourceEntry[]): LlmWikiSourceNormalizerSnapshot {
  const count = (wanted: LlmWikiSourceEntry["status"]) => sources.filter(({ status }) => status === wanted).length;
  return {
    sourcesPath: "/vault/.sources",
    total: sources.length,
    sources,
    ready: count("ready"),
    unchanged: count("unchanged"),
    changed: count("changed"),
    unsupported: count("unsupported"),
    failed: count("failed"),
    needsReview: count("needs-review"),
  };
}
