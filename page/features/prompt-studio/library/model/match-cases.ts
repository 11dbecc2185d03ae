/*
 * Narrows the library's cases to those that fit a user's filters, sorts them and cuts out one
 * page, and counts how many cases each model would give. Matching has two stages, first by
 * everything but the model and then by the model, so that the counts can be taken between them.
 * For sorting, each case is paired with one number, its rank, and unwrapped afterwards. The arrays
 * passed in are never reordered.
 */
import type { PromptLibraryCase } from "../../../../../shared/media/library.ts";
import type { ModelFacet, PromptLibraryFilters } from "./filters.ts";
import { canonicalModelsOf, pinnedFacetRank } from "./model-names.ts";
import { normalizeSearchText, promptLibrarySearchText } from "./search-text.ts";
import { matchesPromptLibraryTaxonomy } from "./taxonomy.ts";

/** Cases that describe a way of working can't be turned into a picture or a video. */
export const isSupportedCase = ({ tags }: PromptLibraryCase): boolean => !tags.includes("workflow-method");

type SortBy = PromptLibraryFilters["sortBy"];

export interface PromptLibraryPage {
  /** Number of matches. */
  total: number;
  items: PromptLibraryCase[];
  page: number;
  pageCount: number;
  pageSize: number;
}

export function filterPromptLibraryCases(
  cases: readonly PromptLibraryCase[],
  filters: PromptLibraryFilters,
): PromptLibraryPage {
  const matches = inOrder(ofModel(matchesOfAnyModel(cases, filters), filters.model), filters.sortBy);
  // At least 1, or the division below could be by zero.
  const pageSize = Math.max(1, Math.floor(filters.pageSize));
  const pageCount = Math.max(1, Math.ceil(matches.length / pageSize));
  // Clamped only now that the number of pages is known. With 120 matches and 50 to a page there
  // are 3 pages, so a wish for page 9 gives page 3 with the last 20. Without matches it is page 1
  // of 1, and empty.
  const page = Math.min(Math.max(1, Math.floor(filters.page)), pageCount);
  const items = matches.slice((page - 1) * pageSize, page * pageSize);
  return { total: matches.length, items, page, pageCount, pageSize };
}

/** How many cases choosing each model would give: all filters apply but the one for models. */
export const promptLibraryModelFacets = (
  cases: readonly PromptLibraryCase[],
  filters: PromptLibraryFilters,
): ModelFacet[] => countModels(matchesOfAnyModel(cases, filters));

/**
 * The model must be a canonical name, since it is compared with canonical names only. For "all"
 * the caller gets the very array it passed in, not a copy.
 */
export function ofModel(cases: PromptLibraryCase[], model: string): PromptLibraryCase[] {
  if (model === "all") return cases;
  return cases.filter(({ category, recommendedModels }) =>
    canonicalModelsOf(category, recommendedModels).includes(model),
  );
}

export function countModels(cases: readonly PromptLibraryCase[]): ModelFacet[] {
  // Many cases share a list, so the lists are counted first.
  const lists = { image: new Map<readonly string[], number>(), video: new Map<readonly string[], number>() };
  for (const { category, recommendedModels } of cases) {
    // The key is the array itself, not its content. Media are kept apart because the same list can
    // give other names for images than for videos.
    lists[category].set(recommendedModels, (lists[category].get(recommendedModels) ?? 0) + 1);
  }
  const counts = new Map<string, number>();
  for (const category of ["image", "video"] as const) {
    for (const [models, uses] of lists[category]) {
      // A list yields each name once, so a case that spells one model in two ways still counts
      // once. Lists used by 30 and by 5 cases that both yield a name add up to 35.
      for (const name of canonicalModelsOf(category, models)) counts.set(name, (counts.get(name) ?? 0) + uses);
    }
  }
  // Pinned models keep their fixed order whatever their counts. All others share one rank, so the
  // count decides among them, and then the name.
  return [...counts]
    .map(([value, count]) => ({ value, count }))
    .sort(
      (left, right) =>
        pinnedFacetRank(left.value) - pinnedFacetRank(right.value) ||
        right.count - left.count ||
        left.value.localeCompare(right.value),
    );
}

export function matchesOfAnyModel(
  cases: readonly PromptLibraryCase[],
  filters: Pick<PromptLibraryFilters, "query" | "category" | "useCase" | "style" | "subject">,
): PromptLibraryCase[] {
  const { category } = filters;
  // A query of nothing but white space becomes empty here and so excludes no case.
  const query = normalizeSearchText(filters.query);
  return cases.filter(
    (item) =>
      (category === "all" || item.category === category) &&
      isSupportedCase(item) &&
      matchesPromptLibraryTaxonomy(item, filters) &&
      (query === "" || promptLibrarySearchText(item).includes(query)),
  );
}

export function comparePromptCases(left: PromptLibraryCase, right: PromptLibraryCase, sortBy: SortBy): number {
  return compareRanked(ranked(left, sortBy), ranked(right, sortBy));
}

/** Reads each case's rank once, as parsing dates in every comparison would take most of the time. */
export function inOrder(cases: readonly PromptLibraryCase[], sortBy: SortBy): PromptLibraryCase[] {
  return cases
    .map((item) => ranked(item, sortBy))
    .sort(compareRanked)
    .map(({ item }) => item);
}

interface Ranked {
  item: PromptLibraryCase;
  rank: number;
}

const ranked = (item: PromptLibraryCase, sortBy: SortBy): Ranked => ({ item, rank: rankOf(item, sortBy) });

function rankOf(item: PromptLibraryCase, sortBy: SortBy): number {
  if (sortBy === "interaction") return item.sourceInteractionCount ?? 0;
  return sortBy === "latest" ? publishedTimestamp(item) : promptCaseHeat(item);
}

const promptCaseHeat = ({ sourceHeatScore }: PromptLibraryCase): number => sourceHeatScore ?? 0;

/** A case without a date comes after all others. */
function publishedTimestamp({ sourcePublishedAt }: PromptLibraryCase): number {
  const time = sourcePublishedAt ? Date.parse(sourcePublishedAt) : Number.NaN;
  // NaN must not reach the comparison: it differs even from itself, and the order would depend on
  // which case stands left.
  return Number.isNaN(time) ? -Number.MAX_VALUE : time;
}

/**
 * Higher ranks come first. Equal ranks fall back to the slug, so cases with distinct slugs have
 * one fixed order and don't wander between pages.
 */
function compareRanked(left: Ranked, right: Ranked): number {
  if (left.rank !== right.rank) return left.rank > right.rank ? -1 : 1;
  if (left.item.slug === right.item.slug) return 0;
  return left.item.slug < right.item.slug ? -1 : 1;
}
