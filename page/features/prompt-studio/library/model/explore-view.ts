import type { PromptLibraryCase } from "../../../../../shared/media/library.ts";
import {
  DEFAULT_PROMPT_LIBRARY_FILTER_STATE,
  type PromptCorvantaExploreState,
  type PromptCorvantaExploreView,
  type PromptLibraryFilters,
} from "./filters.ts";
import { filterPromptLibraryCases, isSupportedCase, promptLibraryModelFacets } from "./match-cases.ts";
import {
  buildSeededPromptCorvantaFeed,
  normalizedPromptCorvantaSeed,
  seededShufflePromptCorvantaCases,
} from "./seeded-order.ts";

/** Shown first among the featured videos; they ship with the application. */
export const PROMPT_CORVANTA_FIXED_FEATURED_VIDEO_SLUGS: readonly string[] = [];

const FEATURED_SEED = 0x9e3779b9;

/** The same cases, state and seed always give the same view. */
export function buildPromptCorvantaExploreView(
  cases: readonly PromptLibraryCase[],
  state: PromptCorvantaExploreState,
): PromptCorvantaExploreView {
  const { query, media, useCase, style, subject, model, sort, visibleLimit, recommendationSeed } = state;
  const supported = cases.filter(isSupportedCase);
  const images = supported.filter(({ category }) => category === "image").length;
  const filters: PromptLibraryFilters = {
    ...{ query, category: media, useCase, style, subject, model },
    sortBy: sort === "latest" ? "latest" : "heat",
    page: 1,
    pageSize: Math.max(1, cases.length),
  };
  const favourites = new Set(state.favoriteSlugs);
  const collection = state.favoritesOnly ? supported.filter(({ slug }) => favourites.has(slug)) : supported;
  const matches = filterPromptLibraryCases(collection, filters);
  const featuredVideos = showsFeaturedVideos(state)
    ? resolvePromptCorvantaFeaturedVideos(matches.items, recommendationSeed)
    : [];
  const featured = new Set(featuredVideos.map(({ slug }) => slug));
  const remaining = matches.items.filter(({ slug }) => !featured.has(slug));
  const feed = sort === "recommended" ? buildSeededPromptCorvantaFeed(remaining, media, recommendationSeed) : remaining;
  return {
    counts: { total: supported.length, image: images, video: supported.length - images },
    totalFiltered: matches.total,
    featuredVideos,
    feed,
    visibleItems: feed.slice(0, Math.max(0, Math.floor(visibleLimit))),
    modelFacets: promptLibraryModelFacets(collection, filters),
  };
}

function showsFeaturedVideos(state: PromptCorvantaExploreState): boolean {
  return !state.favoritesOnly && state.sort === "recommended" && state.media !== "image" && isUnfiltered(state);
}

/** True if neither a query nor a taxonomy value nor a model narrows the feed. */
export function isUnfiltered({ query, useCase, style, subject, model }: PromptCorvantaExploreState): boolean {
  return query.trim() === "" && [useCase, style, subject, model].every((choice) => choice === "all");
}

export function resolvePromptCorvantaFeaturedVideos(
  cases: readonly PromptLibraryCase[],
  seed = 0,
  preferred: readonly string[] = PROMPT_CORVANTA_FIXED_FEATURED_VIDEO_SLUGS,
  limit = 8,
): PromptLibraryCase[] {
  const filters = { ...DEFAULT_PROMPT_LIBRARY_FILTER_STATE, category: "video" as const };
  const eligible = filterPromptLibraryCases(cases, { ...filters, pageSize: Math.max(1, cases.length) }).items;
  const bySlug = new Map(eligible.map((item) => [item.slug, item]));
  const chosen = [...new Set(preferred)].flatMap((slug) => bySlug.get(slug) ?? []).slice(0, limit);
  const others = eligible.filter((item) => !chosen.includes(item));
  const drawn = seededShufflePromptCorvantaCases(others, normalizedPromptCorvantaSeed(seed) ^ FEATURED_SEED);
  return [...chosen.map(featuredVideoPreview), ...drawn.slice(0, limit - chosen.length)];
}

/** The form in which the rail shows a featured video: so far the case as it is. */
export const featuredVideoPreview = (item: PromptLibraryCase): PromptLibraryCase => ({ ...item });
