// What a user asks of the library, and the view that answers it.
import type { MediaKind } from "../../../../../shared/account/media-models.ts";
import type { PromptLibraryCase } from "../../../../../shared/media/library.ts";

export type LibraryMedia = "all" | MediaKind;
export type ExploreSort = "recommended" | "hot" | "latest";

/** A taxonomy value of each dimension and a canonical model name, or "all". */
export interface LibraryChoices {
  useCase: string;
  style: string;
  subject: string;
  model: string;
}

export interface PromptLibraryFilters extends LibraryChoices {
  query: string;
  category: LibraryMedia;
  sortBy: "heat" | "latest" | "interaction";
  /** From 1. */
  page: number;
  pageSize: number;
}

export interface PromptCorvantaExploreState extends LibraryChoices {
  query: string;
  media: LibraryMedia;
  sort: ExploreSort;
  visibleLimit: number;
  recommendationSeed: number;
  favoritesOnly: boolean;
  favoriteSlugs?: string[];
}

/** Supported cases only. */
export interface LibraryCounts {
  total: number;
  image: number;
  video: number;
}

export interface ModelFacet {
  value: string;
  count: number;
}

export interface PromptCorvantaExploreView {
  counts: LibraryCounts;
  /** Featured videos included. */
  totalFiltered: number;
  featuredVideos: PromptLibraryCase[];
  /** Without the featured videos. */
  feed: PromptLibraryCase[];
  visibleItems: PromptLibraryCase[];
  modelFacets: ModelFacet[];
}

/** What a source answers. Its feed may be too long to hand over, so only the length is sure. */
export type PromptCorvantaLibraryView = Omit<PromptCorvantaExploreView, "feed"> & { feed: { readonly length: number } };

const NO_CHOICES: LibraryChoices = { useCase: "all", style: "all", subject: "all", model: "all" };

export const DEFAULT_PROMPT_LIBRARY_FILTER_STATE: Readonly<PromptLibraryFilters> = {
  ...NO_CHOICES,
  query: "",
  category: "all",
  sortBy: "heat",
  page: 1,
  pageSize: 50,
};

/** A full screen. Fetching so few cards shows a changed filter at once, and the rest of the first step follows. */
const FIRST_SCREEN = 12;
const GROWTH = 40;

/** How many cards the feed shows next: 40, then 40 more with every step. */
export function nextPromptCorvantaVisibleLimit(visibleLimit: number, total: number): number {
  return Math.min(total, (Math.floor(visibleLimit / GROWTH) + 1) * GROWTH);
}

export const DEFAULT_PROMPT_CORVANTA_EXPLORE_STATE: Readonly<PromptCorvantaExploreState> = {
  ...NO_CHOICES,
  query: "",
  media: "all",
  sort: "recommended",
  visibleLimit: FIRST_SCREEN,
  recommendationSeed: 0,
  favoritesOnly: false,
};
