// What the image studio knows of the prompt library: its loading, the view on screen, and every case it has met.
import type { PromptLibraryCase } from "../../../../../shared/media/library.ts";
import { defineTexts } from "../../../../texts/texts.ts";
import { characterFromFavorite } from "../../characters/character-catalogue.ts";
import { type ImageStudio, notifyPromptCorvanta, updateLibrary } from "../../studio/image-studio.ts";
import type { LibraryCounts, PromptCorvantaExploreState, PromptCorvantaLibraryView } from "../model/filters.ts";
import type { LibrarySource, LibraryStart } from "../source/library-source.ts";

const t = defineTexts({
  failed: {
    "zh-CN": "灵感库载入失败，请重新打开插件。",
    "en-US": "The library couldn't be loaded. Open the studio again.",
  },
  gone: { "zh-CN": "该灵感暂不可用", "en-US": "This idea isn't available" },
  unreadable: {
    "zh-CN": "灵感暂时无法读取，请重试。",
    "en-US": "This idea can't be read right now. Please try again.",
  },
});

/** One question to the library; the next one replaces it, and its answer is then dropped. */
export interface LibraryQuery {
  key: string;
  /** The key without the number of cards. */
  filterKey: string;
  status: "loading" | "ready" | "failed";
  view: PromptCorvantaLibraryView | undefined;
}

interface FavouritesLoad {
  key: string;
  status: "loading" | "ready" | "failed";
}

export interface PromptLibrary {
  source: LibrarySource;
  /** By slug: the first cases, and each that was shown or resolved. */
  promptLibraryCases: Map<string, PromptLibraryCase>;
  promptLibrarySourceCounts: LibraryCounts | undefined;
  promptLibraryLoadStatus: "idle" | "loading" | "ready" | "failed";
  promptLibraryLoadPromise: Promise<void> | undefined;
  promptLibrarySource: LibraryStart["source"];
  promptLibrarySourceReason: string | null;
  promptLibraryQuery: LibraryQuery | undefined;
  promptLibraryFavoriteLoad: FavouritesLoad | undefined;
  isPrefetchScheduled: boolean;
  /** Slugs of the cases whose prompt is being fetched for a studio. */
  casesUnderWay: Set<string>;
  /** Does nothing until the library's tab has been opened. */
  renderScreen(): void;
}

export interface ImageLibraryState {
  library: PromptLibrary;
}

export const createPromptLibrary = (source: LibrarySource): PromptLibrary => ({
  source,
  promptLibraryCases: new Map(),
  promptLibrarySourceCounts: undefined,
  promptLibraryLoadStatus: "idle",
  promptLibraryLoadPromise: undefined,
  promptLibrarySource: "remote",
  promptLibrarySourceReason: null,
  promptLibraryQuery: undefined,
  promptLibraryFavoriteLoad: undefined,
  isPrefetchScheduled: false,
  casesUnderWay: new Set(),
  renderScreen() {},
});

/** For a change of the account: drops the answers under way. */
export function resetImageLibrary({ library }: ImageLibraryState): void {
  library.promptLibraryQuery = undefined;
  library.promptLibraryFavoriteLoad = undefined;
}

/**
 * Resolves when the library is loaded or can't be; never rejects. With `retryOffline` the public library is asked again
 * while the shipped one stays on screen.
 */
export async function ensurePromptCorvantaLibraryLoaded(studio: ImageStudio, retryOffline = false): Promise<void> {
  const { library } = studio;
  const isReady = library.promptLibraryLoadStatus === "ready";
  const isRefresh = retryOffline && isReady && library.promptLibrarySource === "baseline";
  if (isReady && !isRefresh) return;
  library.promptLibraryLoadPromise ??= load(library, isRefresh).finally(() => {
    library.promptLibraryLoadPromise = undefined;
  });
  try {
    await library.promptLibraryLoadPromise;
  } catch (error) {
    console.warn("The prompt library could not be loaded.", error);
    if (!isRefresh) notifyPromptCorvanta(studio, t("failed"));
  }
  studio.render(false);
}

async function load(library: PromptLibrary, isRefresh: boolean): Promise<void> {
  if (!isRefresh) library.promptLibraryLoadStatus = "loading";
  try {
    const { cases, counts, source, sourceReason = null } = await library.source.initialize();
    library.promptLibraryCases = new Map(cases.map((item) => [item.slug, item]));
    library.promptLibrarySourceCounts = counts;
    library.promptLibrarySource = source;
    library.promptLibrarySourceReason = sourceReason;
    library.promptLibraryQuery = undefined;
    library.isPrefetchScheduled = false;
    library.promptLibraryLoadStatus = "ready";
  } catch (error) {
    if (!isRefresh) library.promptLibraryLoadStatus = "failed";
    throw error;
  }
}

export function promptLibraryExploreState({ panelState }: ImageStudio): PromptCorvantaExploreState {
  const {
    filters,
    sortMode: sort,
    visibleLimit,
    recommendationSeed,
    favoritesOnly,
    favoriteSlugs,
  } = panelState.library;
  const { query, category: media, useCase, style, subject, model } = filters;
  const choices = { query, media, useCase, style, subject, model };
  return { ...choices, sort, visibleLimit, recommendationSeed, favoritesOnly, favoriteSlugs };
}

/** Tells one feed from another, however many of its cards are shown. */
export function promptCorvantaExploreRendererKey({ panelState }: ImageStudio): string {
  const { filters, sortMode: sort, recommendationSeed: seed, favoritesOnly, favoriteSlugs } = panelState.library;
  const { query, category, useCase, style, subject, model } = filters;
  const favorites = favoritesOnly ? favoriteSlugs : null;
  return JSON.stringify({ seed, query, category, useCase, style, subject, model, sort, favorites });
}

/**
 * Returns the view to show now, and asks for the next one when the filters have changed. Undefined while the first view of
 * the current filters is being read.
 */
export function progressivePromptLibraryView(studio: ImageStudio): PromptCorvantaLibraryView | undefined {
  const { library, imageAccountGeneration, panelState } = studio;
  const filterKey = promptCorvantaExploreRendererKey(studio);
  const key = `${imageAccountGeneration}:${filterKey}:${panelState.library.visibleLimit}`;
  const previous = library.promptLibraryQuery;
  if (previous?.key === key) return previous.view;
  const view = previous?.filterKey === filterKey ? previous.view : undefined;
  const query: LibraryQuery = { key, filterKey, status: "loading", view };
  library.promptLibraryQuery = query;
  void answer(studio, query);
  return view;
}

async function answer(studio: ImageStudio, query: LibraryQuery): Promise<void> {
  const { library } = studio;
  const isCurrent = () => library.promptLibraryQuery === query;
  try {
    const view = await library.source.query(promptLibraryExploreState(studio));
    if (!isCurrent()) return;
    rememberPromptLibraryCases(studio, [...view.visibleItems, ...view.featuredVideos]);
    query.view = view;
    query.status = "ready";
    schedulePrefetch(library);
  } catch (error) {
    if (!isCurrent()) return;
    console.warn("The prompt library could not be searched.", error);
    query.status = "failed";
  }
  studio.render(false);
}

/** The first view is on screen before the whole index is fetched. */
function schedulePrefetch(library: PromptLibrary): void {
  if (library.isPrefetchScheduled) return;
  library.isPrefetchScheduled = true;
  requestAnimationFrame(() => setTimeout(() => library.source.prefetchIndex()));
}

/** Asks the same question once more. */
export function retryPromptLibraryQuery(studio: ImageStudio): void {
  studio.library.promptLibraryQuery = undefined;
  studio.render(false);
}

export function rememberPromptLibraryCases({ library }: ImageStudio, cases: readonly PromptLibraryCase[]): void {
  for (const item of cases) library.promptLibraryCases.set(item.slug, item);
}

/**
 * Afterwards every case that the library still has is among the known ones, and returned. One that was withdrawn must not
 * take the others with it.
 */
export async function resolvePromptLibraryCases(
  studio: ImageStudio,
  slugs: readonly string[],
): Promise<PromptLibraryCase[]> {
  const { source } = studio.library;
  const cases = await source.resolve([...slugs]).catch(async (error: unknown) => {
    if (!isIncomplete(error)) throw error;
    return (await Promise.all(slugs.map((slug) => resolveOne(source, slug)))).flat();
  });
  rememberPromptLibraryCases(studio, cases);
  return cases;
}

const resolveOne = (source: LibrarySource, slug: string): Promise<PromptLibraryCase[]> =>
  source.resolve([slug]).catch((error: unknown) => {
    if (isIncomplete(error)) return [];
    throw error;
  });

const isIncomplete = (error: unknown): boolean =>
  error instanceof Error && error.message.includes("灵感数据不完整，请重试。");

/** Makes sure that the favourite cases are known, and draws the favourites once they are. */
export async function loadPromptLibraryFavorites(studio: ImageStudio): Promise<void> {
  const { library, imageAccountGeneration, panelState } = studio;
  const slugs = panelState.library.favoriteSlugs.filter((slug) => !characterFromFavorite(slug));
  const key = `${imageAccountGeneration}:${JSON.stringify(slugs)}`;
  if (library.promptLibraryFavoriteLoad?.key === key) return;
  const isKnown = slugs.every((slug) => library.promptLibraryCases.has(slug));
  const loading: FavouritesLoad = { key, status: isKnown ? "ready" : "loading" };
  library.promptLibraryFavoriteLoad = loading;
  if (isKnown) return;
  try {
    await resolvePromptLibraryCases(studio, slugs);
    loading.status = "ready";
  } catch {
    loading.status = "failed";
  }
  if (library.promptLibraryFavoriteLoad === loading) studio.render(false);
}

/** Shows the library with a case open. */
export async function openPromptCorvantaLibraryAtCase(studio: ImageStudio, slug: string): Promise<void> {
  updateLibrary(studio, { expandedSlug: slug });
  studio.panelState = { ...studio.panelState, activeView: "library" };
  studio.render();
  if (studio.library.promptLibraryCases.has(slug)) return;
  const account = studio.imageAccountGeneration;
  const isCurrent = () =>
    account === studio.imageAccountGeneration &&
    studio.panelState.activeView === "library" &&
    studio.panelState.library.expandedSlug === slug;
  try {
    await resolvePromptLibraryCases(studio, [slug]);
    if (!isCurrent()) return;
    if (studio.library.promptLibraryCases.has(slug)) studio.render(false);
    else notifyPromptCorvanta(studio, t("gone"));
  } catch {
    if (isCurrent()) notifyPromptCorvanta(studio, t("unreadable"));
  }
}
