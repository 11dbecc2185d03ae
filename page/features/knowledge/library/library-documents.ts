// The library lists the vault's articles and the imported files as one kind of thing.

import type { KnowledgeArticleRef, LlmWikiSnapshot } from "../../../../shared/knowledge/articles.ts";
import { distinctName } from "../../../../shared/knowledge/distinct-name.ts";
import {
  isPromotable,
  type LlmWikiSourceEntry,
  type LlmWikiSourceNormalizerSnapshot,
} from "../../../../shared/knowledge/sources.ts";
import { articleTitle } from "../article-title.ts";
import { sortTime } from "../dates.ts";
import { sourceWarnings } from "./source-warnings.ts";
import { t } from "./texts.ts";

export type DocumentStatus = "promotable" | "needs-review" | "promoted";
/**
 * "all" exists only as a filter; no document has it as its status.
 */
export type LibraryFilter = "all" | DocumentStatus;

export interface LlmWikiLibraryDocument {
  id: string;
  title: string;
  typeLabel: string;
  status: DocumentStatus;
  summary: string;
  /** Why the file could not be read, or what to check in it. */
  warnings: readonly string[];
  tags: readonly string[];
  locationLabel: string;
  updated: string;
  sourceId: string | null;
  openPath: string;
}

/** Newest first. An article that came from sources is listed as those, once for each. */
export function deriveLlmWikiLibraryDocuments(
  snapshot: LlmWikiSnapshot | null,
  sourceSnapshot: LlmWikiSourceNormalizerSnapshot | null,
): LlmWikiLibraryDocument[] {
  const articles = snapshot?.articles ?? [];
  const sources = sourceSnapshot?.sources ?? [];
  // The key type admits null because the lookup below passes promotedArticleId as it is. No
  // article is stored under null, so an unpromoted source finds none.
  const articlesById = new Map<string | null, KnowledgeArticleRef>(
    articles.map((article) => [article.articleId, article]),
  );
  // Every source is in the group of its own name, so the lookup below finds at least that source.
  const byName = Map.groupBy(sources, ({ originalName }) => originalName);
  // The set may hold null and ids of deleted articles. Neither matches an article in the snapshot,
  // so they hide nothing.
  const promotedIds = new Set(sources.map(({ promotedArticleId }) => promotedArticleId));
  // An article with two sources gives two rows and no row of its own; an article without sources
  // gives one.
  const documents = [
    ...articles.filter(({ articleId }) => !promotedIds.has(articleId)).map(articleDocument),
    ...sources.map((source) => {
      const article = articlesById.get(source.promotedArticleId);
      const { sourceId } = source;
      const document = article ? articleDocument(article) : fileDocument(source, byName.get(source.originalName)!);
      // The id must come after the spread. Rows of one article would otherwise share its
      // "article:" id, by which the list tells rows apart and remembers the selection.
      return { ...document, id: `source:${sourceId}`, sourceId };
    }),
  ];
  // Equal times fall back to the title, which keeps files of one import in a steady order.
  return documents.sort((a, b) => sortTime(b.updated) - sortTime(a.updated) || a.title.localeCompare(b.title));
}

/**
 * Serves both an article of its own and one listed for a source; in the second case the caller
 * replaces id and sourceId.
 */
function articleDocument(article: KnowledgeArticleRef): LlmWikiLibraryDocument {
  const { articleId, tags, updated, path } = article;
  return {
    id: `article:${articleId}`,
    title: articleTitle(article),
    typeLabel: t("article"),
    status: "promoted",
    summary: t("promoted.summary"),
    warnings: [],
    tags,
    locationLabel: t("inVault", { name: articleId }),
    updated,
    sourceId: null,
    openPath: path,
  };
}

/**
 * Also describes a promoted source whose article is gone: it keeps the status "promoted" and the
 * article's id as its location, but takes title and path from the file. The type label is the
 * extension, so ".docx" becomes "DOCX", and a file without one gets a general word.
 */
function fileDocument(
  source: LlmWikiSourceEntry,
  namesakes: readonly LlmWikiSourceEntry[],
): Omit<LlmWikiLibraryDocument, "id" | "sourceId"> {
  const { originalName, extension, promotedArticleId } = source;
  const status = statusOf(source);
  // Matters only when the status is needs-review. A failed file then gets the "failed" summary,
  // and one that is neither failed nor unsupported the general one.
  const problem = source.status === "unsupported" || source.status === "failed" ? source.status : "needs-review";
  return {
    title: distinctName(source, namesakes),
    typeLabel: extension.replace(/^\./, "").toUpperCase() || t("file"),
    status,
    summary: t(`${status === "needs-review" ? problem : status}.summary`),
    warnings: sourceWarnings(source.quality),
    tags: [],
    locationLabel: promotedArticleId ? t("inVault", { name: promotedArticleId }) : t("staged", { name: originalName }),
    updated: source.updatedAt,
    openPath: source.originalPath,
  };
}

function statusOf(source: LlmWikiSourceEntry): DocumentStatus {
  // Promotion outranks the file's own state, so a promoted source that later fails to be read
  // still counts as promoted.
  if (source.promotedArticleId) return "promoted";
  return isPromotable(source) ? "promotable" : "needs-review";
}

export function filterLlmWikiLibraryDocuments(
  documents: readonly LlmWikiLibraryDocument[],
  filter: LibraryFilter,
  query = "",
): LlmWikiLibraryDocument[] {
  const wanted = query.trim().toLocaleLowerCase();
  // The query must occur as a whole within one field; its words aren't looked up separately.
  // Status and labels are compared as translated, so results depend on the reader's language.
  const mentions = ({ title, typeLabel, status, summary, locationLabel, tags }: LlmWikiLibraryDocument) =>
    [title, typeLabel, t(status), summary, locationLabel, ...tags].some((text) =>
      text.toLocaleLowerCase().includes(wanted),
    );
  return documents.filter((one) => (filter === "all" || one.status === filter) && (wanted === "" || mentions(one)));
}
