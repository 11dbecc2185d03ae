import type { PromptLibraryCase } from "../../../../../shared/media/library.ts";
import {
  DEFAULT_PROMPT_LIBRARY_FILTER_STATE,
  type LibraryCounts,
  type PromptCorvantaExploreState,
  type PromptCorvantaExploreView,
} from "./filters.ts";
import {
  countModels,
  filterPromptLibraryCases,
  inOrder,
  isSupportedCase,
  matchesOfAnyModel,
  ofModel,
} from "./match-cases.ts";
import {
  buildSeededPromptCorvantaFeed,
  normalizedPromptCorvantaSeed,
  seededShufflePromptCorvantaCases,
} from "./seeded-order.ts";
import type { TaxonomyChoices } from "./taxonomy.ts";

/** Shown first among the featured videos; they ship with the application. */
export const PROMPT_CORVANTA_FIXED_FEATURED_VIDEO_SLUGS: readonly string[] = [
  "neon-city-film",
  "whale-depths-film",
  "coast-roadster-film",
  "rooftop-stargazer-film",
  "synthwave-drive-film",
  "aurora-camp-film",
  "seaside-couple-film",
  "lakeside-house-film",
];

const FEATURED_SEED = 0x9e3779b9;

type SortBy = "heat" | "latest";

/** A library as its views need it, made once for all of them. */
export interface ExploreLibrary {
  counts: LibraryCounts;
  /** In order, the supported cases with one of the chosen taxonomy values: far fewer to look through than all. */
  candidates(sortBy: SortBy, choices: TaxonomyChoices): readonly PromptLibraryCase[];
}

export function prepareExploreLibrary(cases: readonly PromptLibraryCase[]): ExploreLibrary {
  const supported = cases.filter(isSupportedCase);
  const image = supported.filter(({ category }) => category === "image").length;
  const ordered = new Map<SortBy, Shelves>();
  return {
    counts: { total: supported.length, image, video: supported.length - image },
    candidates(sortBy, { useCase, style, subject }) {
      const shelves = ordered.get(sortBy) ?? shelve(inOrder(supported, sortBy));
      ordered.set(sortBy, shelves);
      const [first = [], ...others] = [useCase, style, subject].map((value) => shelves.get(value) ?? []);
      return others.reduce((shortest, shelf) => (shelf.length < shortest.length ? shelf : shortest), first);
    },
  };
}

/** By taxonomy value; "all" has every case. */
type Shelves = Map<string, PromptLibraryCase[]>;

function shelve(cases: PromptLibraryCase[]): Shelves {
  const shelves: Shelves = new Map([["all", cases]]);
  for (const item of cases) {
    for (const value of new Set(Object.values(item.taxonomy ?? {}).flat())) {
      const shelf = shelves.get(value);
      if (shelf) shelf.push(item);
      else shelves.set(value, [item]);
    }
  }
  return shelves;
}

export const buildPromptCorvantaExploreView = (
  cases: readonly PromptLibraryCase[],
  state: PromptCorvantaExploreState,
): PromptCorvantaExploreView => exploreLibrary(prepareExploreLibrary(cases), state);

/** The same library, state and seed always give the same view. */
export function exploreLibrary(library: ExploreLibrary, state: PromptCorvantaExploreState): PromptCorvantaExploreView {
  const { media, sort, model, recommendationSeed, visibleLimit } = state;
  const ordered = library.candidates(sort === "latest" ? "latest" : "heat", state);
  const favourites = new Set(state.favoriteSlugs);
  const collection = state.favoritesOnly ? ordered.filter(({ slug }) => favourites.has(slug)) : ordered;
  // Leaving cases out keeps the order of the others.
  const ofAnyModel = matchesOfAnyModel(collection, { ...state, category: media });
  const matches = ofModel(ofAnyModel, model);
  const featuredVideos = showsFeaturedVideos(state)
    ? resolvePromptCorvantaFeaturedVideos(matches, recommendationSeed)
    : [];
  const featured = new Set(featuredVideos.map(({ slug }) => slug));
  const remaining = featured.size ? matches.filter(({ slug }) => !featured.has(slug)) : matches;
  const feed = sort === "recommended" ? buildSeededPromptCorvantaFeed(remaining, media, recommendationSeed) : remaining;
  return {
    counts: library.counts,
    totalFiltered: matches.length,
    featuredVideos,
    feed,
    visibleItems: feed.slice(0, Math.max(0, Math.floor(visibleLimit))),
    modelFacets: countModels(ofAnyModel),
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
