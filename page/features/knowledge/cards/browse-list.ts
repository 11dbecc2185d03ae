// Which articles the deck shows, in which order, and what its two filters offer.
import type { KnowledgeArticleRef } from "../../../../shared/knowledge/articles.ts";
import type { LlmWikiSourceEntry } from "../../../../shared/knowledge/sources.ts";
import { llmWikiPopularDateKey, sortTime } from "../dates.ts";
import { allMarkers, deriveLlmWikiCardMarkers } from "./card-markers.ts";
import { t } from "./texts.ts";

type Articles = readonly KnowledgeArticleRef[];
type Sources = readonly LlmWikiSourceEntry[];

export interface LlmWikiPopularFilterOption {
  key: string;
  label: string;
  /** What the filter's button reads, where that is less than `label`. */
  shortLabel?: string;
  count: number;
  icon: string;
}

export interface Browse {
  articles: Articles;
  /** The keys that hold: one that no option carries has become "all". */
  filterKey: string;
  dateKey: string;
  filterOptions: LlmWikiPopularFilterOption[];
  dateOptions: LlmWikiPopularFilterOption[];
}

/** Each filter counts among what the other one lets through. */
export function currentLlmWikiPopularBrowse(
  all: Articles,
  sources: Sources,
  chosenKind: string,
  chosenDay: string,
): Browse {
  // The kind is checked against the whole vault before any day narrows it, so when the two choices
  // share no article the kind holds and the day gives way. "marker:file" with "2026-03-07", where
  // the file article is dated the 8th, keeps the kind and turns the day into "all".
  const filterKey = offered(chosenKind, deriveLlmWikiPopularFilterOptions(all, sources));
  const ofKind = filterLlmWikiPopularArticles(all, filterKey, sources);
  const dateOptions = deriveLlmWikiPopularDateFilterOptions(ofKind);
  const dateKey = offered(chosenDay, dateOptions);
  // Counted with the checked day, not the chosen one. As that day was offered among the articles
  // of the kind, the kind in force still has an article here, and both returned keys can be found
  // in their options.
  const filterOptions = deriveLlmWikiPopularFilterOptions(filterLlmWikiPopularArticlesByDate(all, dateKey), sources);
  const articles = sortLlmWikiPopularArticlesByUpdated(filterLlmWikiPopularArticlesByDate(ofKind, dateKey));
  return { articles, filterKey, dateKey, filterOptions, dateOptions };
}

const offered = (chosen: string, options: LlmWikiPopularFilterOption[]) =>
  options.some(({ key }) => key === chosen) ? chosen : "all";

/**
 * An article with two markers yields two keys, so the counts of the kinds can add up to more than
 * "all". The prefix keeps marker keys apart from the plain "all" and "unmarked".
 */
function kindKeys({ articleId }: KnowledgeArticleRef, sources: Sources): string[] {
  const markers = deriveLlmWikiCardMarkers(articleId, sources);
  return markers.length > 0 ? markers.map(({ key }) => `marker:${key}`) : ["unmarked"];
}

function filterLlmWikiPopularArticles(articles: Articles, key: string, sources: Sources): Articles {
  return key === "all" ? articles : articles.filter((article) => kindKeys(article, sources).includes(key));
}

function filterLlmWikiPopularArticlesByDate(articles: Articles, key: string): Articles {
  return key === "all" ? articles : articles.filter(({ updated }) => llmWikiPopularDateKey(updated) === key);
}

function deriveLlmWikiPopularFilterOptions(articles: Articles, sources: Sources): LlmWikiPopularFilterOption[] {
  const counts = countEach(articles.flatMap((article) => kindKeys(article, sources)));
  const kinds = [
    ...allMarkers().map((marker) => ({ ...marker, key: `marker:${marker.key}` })),
    { key: "unmarked", label: t("unmarked"), icon: "file-description" },
  ];
  // "all" comes first even for an empty vault, so the list has at least one entry, which the
  // filter button relies on. Kinds without an article are left out, and that is what makes
  // `offered` drop them.
  return [
    { key: "all", label: t("allKinds"), count: articles.length, icon: "list-check" },
    ...kinds.filter(({ key }) => counts.has(key)).map((kind) => ({ ...kind, count: counts.get(kind.key)! })),
  ];
}

function deriveLlmWikiPopularDateFilterOptions(articles: Articles): LlmWikiPopularFilterOption[] {
  const counts = countEach(articles.map(({ updated }) => llmWikiPopularDateKey(updated)));
  // "unknown" is taken out before sorting, since reversed string order would put it ahead of the
  // dates; it is added again at the end. A key such as "2026-03-08" reads "03-08" on the button.
  const days = [...counts.keys()]
    .filter((key) => key !== "unknown")
    .sort()
    .reverse();
  const icon = "calendar-event";
  const undated = counts.get("unknown");
  return [
    { key: "all", label: t("allDays"), count: articles.length, icon: "calendar-stats" },
    ...days.map((key) => ({ key, label: key, shortLabel: key.slice(5), count: counts.get(key)!, icon })),
    ...(undated ? [{ key: "unknown", label: t("unknownDay"), count: undated, icon }] : []),
  ];
}

function countEach(keys: string[]): Map<string, number> {
  const counts = new Map<string, number>();
  for (const key of keys) counts.set(key, (counts.get(key) ?? 0) + 1);
  return counts;
}

/**
 * High ranks 0, so the fallback needs `??`; with `||` it would fall to 3, the rank of an article
 * without confidence.
 */
const confidenceRank = ({ confidence }: KnowledgeArticleRef) =>
  (confidence && { high: 0, medium: 1, low: 2 }[confidence]) ?? 3;

/**
 * Time and rank are worked out once per article instead of in every comparison. The mapping also
 * makes a new array, so sorting leaves the caller's list alone. The id settles what is still
 * equal.
 */
function sortLlmWikiPopularArticlesByUpdated(articles: Articles): Articles {
  return articles
    .map((article) => ({ article, time: sortTime(article.updated), rank: confidenceRank(article) }))
    .sort((a, b) => b.time - a.time || a.rank - b.rank || a.article.articleId.localeCompare(b.article.articleId))
    .map(({ article }) => article);
}
