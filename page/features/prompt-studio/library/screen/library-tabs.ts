/*
 * Draws the library's tabs with their counts and carries out the change from one to another. The
 * chosen tab lives in the studio's state, and a change writes the tab, its filters, its page and
 * its scroll position in a single update before the studio draws. The image and video tabs share
 * one feed and differ by the category filter; the other two have grids.
 */
import type { TemplateResult } from "lit-html";
import { tabList } from "../../../../controls/panels/tabs.ts";
import { PROMPT_CORVANTA_BROWSABLE_CHARACTERS } from "../../characters/character-catalogue.ts";
import { normalizePromptCorvantaCharacterFavorites } from "../../characters/character-favourites.ts";
import { type ImageStudio, updateLibrary } from "../../studio/image-studio.ts";
import type { LibraryCounts } from "../model/filters.ts";
import { isSupportedCase } from "../model/match-cases.ts";
import { resolvePromptCorvantaTaxonomyFilters } from "../model/taxonomy.ts";
import { t } from "./texts.ts";

/**
 * The order is that of the tabs on screen. Each name is also the key of its label's text and of
 * its saved scroll position, so a rename has to reach those too.
 */
export const LIBRARY_TABS = ["image", "video", "characters", "favorites"] as const;
export type LibraryTabName = (typeof LIBRARY_TABS)[number];

/** The tabs with a grid in place of the feed. */
export const hasGrid = (tab: string): boolean => tab === "characters" || tab === "favorites";

export function libraryTabs(studio: ImageStudio): TemplateResult {
  const { activeTab, favoriteSlugs } = studio.panelState.library;
  const { image, video } = promptCorvantaLibraryHeaderCounts(studio);
  // The record's type demands a count for each tab, so a new tab without one doesn't compile.
  // Favourites are counted after normalizing, which may differ from the length of the stored list.
  const counts: Record<LibraryTabName, number> = {
    image,
    video,
    characters: PROMPT_CORVANTA_BROWSABLE_CHARACTERS.length,
    favorites: normalizePromptCorvantaCharacterFavorites(favoriteSlugs).length,
  };
  return tabList<string>({
    name: "prompt-library",
    label: t("tabs"),
    value: activeTab,
    options: LIBRARY_TABS.map((value) => ({ value, label: `${t(value)} (${counts[value]})` })),
    // The cast holds because the options are built from `LIBRARY_TABS`.
    choose: (tab) => selectPromptCorvantaLibraryTab(studio, tab as LibraryTabName),
  });
}

/** Of the whole library, or as long as the source tells none, of the cases that are known. */
export function promptCorvantaLibraryHeaderCounts({ library }: ImageStudio): LibraryCounts {
  if (library.promptLibrarySourceCounts) return library.promptLibrarySourceCounts;
  const supported = [...library.promptLibraryCases.values()].filter(isSupportedCase);
  const image = supported.filter(({ category }) => category === "image").length;
  // What isn't an image counts as video: of 10 supported cases with 6 images, 4 are videos.
  return { total: supported.length, image, video: supported.length - image };
}

/** Each tab keeps its scroll position, and the grids the pages that were drawn. */
export function selectPromptCorvantaLibraryTab(studio: ImageStudio, tab: LibraryTabName): void {
  const { library } = studio.panelState;
  const { activeTab, filters, tabScroll, characterPage, characterPages } = library;
  const isFeed = tab === "image" || tab === "video";
  // The scroll position is read before the drawing, while the old tab is still on screen. Going
  // from page 3 of the characters to favourites not yet visited stores 3 for the characters and
  // starts at page 1, scrolled to 0. A feed tab leaves `characterPage` as it is and puts its own
  // name into the category filter; a grid leaves the filters alone, so they still hold on the way
  // back.
  updateLibrary(studio, {
    activeTab: tab,
    favoritesOnly: tab === "favorites",
    tabScroll: new Map(tabScroll).set(activeTab, studio.elements.libraryView.scrollTop),
    characterPages: hasGrid(activeTab) ? { ...characterPages, [activeTab]: characterPage } : characterPages,
    characterPage: hasGrid(tab) ? (characterPages[tab] ?? 1) : characterPage,
    scrollTop: tabScroll.get(tab) ?? 0,
    expandedSlug: null,
    anchor: null,
    filters: isFeed ? resolvePromptCorvantaTaxonomyFilters({ ...filters, category: tab }) : filters,
  });
  studio.render(false);
}
