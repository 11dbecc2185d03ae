// The library's screen, drawn from the studio's state.
import { html, nothing, render, type TemplateResult } from "lit-html";
import { repeat } from "lit-html/directives/repeat.js";
import { renderPromptCorvantaCharacterLibrary } from "../../characters/character-grid.ts";
import { readingPlace, studioPlace } from "../../look/places.ts";
import { iconAction } from "../../look/task-card.ts";
import { renderPromptCorvantaDramaMaterialContext } from "../../studio/drama-material.ts";
import { type ImageStudio, updateLibrary } from "../../studio/image-studio.ts";
import { isUnfiltered } from "../model/explore-view.ts";
import { dropVanishedModel } from "../model/filter-controls.ts";
import {
  DEFAULT_PROMPT_CORVANTA_EXPLORE_STATE,
  DEFAULT_PROMPT_LIBRARY_FILTER_STATE,
  type ModelFacet,
  nextPromptCorvantaVisibleLimit,
  type PromptCorvantaLibraryView,
} from "../model/filters.ts";
import { nearEnd } from "../near-end.ts";
import { cleanupPromptCorvantaExploreMedia } from "./card-media.ts";
import { createFromSearch } from "./case-action.ts";
import { createCaseDialog } from "./case-dialog.ts";
import { renderPromptCorvantaExploreCard } from "./explore-card.ts";
import { createPromptCorvantaExploreRenderer } from "./explore-feed.ts";
import { libraryTitle, renderPromptCorvantaLibraryHeader } from "./library-header.ts";
import {
  loadPromptLibraryFavorites,
  progressivePromptLibraryView,
  promptLibraryExploreState,
  retryPromptLibraryQuery,
} from "./library-state.ts";
import { hasGrid, selectPromptCorvantaLibraryTab } from "./library-tabs.ts";
import { libraryPromotion } from "./promotion.ts";
import { t } from "./texts.ts";
import "./library.css";

/**
 * Both may be called repeatedly: render draws whatever the state says now, and hide leaves the
 * state alone, so a later render takes up from there.
 */
export interface LibraryScreen {
  render(): void;
  hide(): void;
}

/**
 * Attaches the scroll listener and the size observer once, for the life of the scroller; hide
 * doesn't remove them. The user's scrolling flows into the state, and a draw brings the state back
 * to the page. The scroll position known here keeps the two from chasing each other.
 */
export function createLibraryScreen(studio: ImageStudio): LibraryScreen {
  const scroller = studio.elements.libraryView;
  const feed = createPromptCorvantaExploreRenderer(studio, scroller);
  const dialog = createCaseDialog(studio, document.body);
  /** What the state said when the user's last scroll was taken into it; another value is a wish to be there. */
  let knownScroll = 0;
  // Kept from the last view, so that the header still has its models while the next view is
  // loading or a grid is shown.
  let facets: readonly ModelFacet[] = [];

  const isGrid = () => hasGrid(studio.panelState.library.activeTab);

  function followScroll(): void {
    // Measures, so it comes before the cards change.
    updatePromptCorvantaExploreScrollControls();
    // A grid has a plain scroll position; the feed does its own bookkeeping.
    if (isGrid()) updateLibrary(studio, { scrollTop: scroller.scrollTop });
    else feed.followScroll();
    // Read back from the state, whichever branch wrote it, so that the next draw doesn't take the
    // user's own scroll for a wish.
    knownScroll = studio.panelState.library.scrollTop;
  }

  function renderPromptCorvantaLibrary(): void {
    let view = isGrid() ? undefined : progressivePromptLibraryView(studio);
    if (view) {
      facets = view.modelFacets;
      // Dropping the model changes the filters, so the view taken before it no longer fits them
      // and is taken again.
      if (dropVanishedModel(studio, facets)) view = progressivePromptLibraryView(studio);
    }
    render(
      html`${renderPromptCorvantaLibraryHeader(studio, facets)} ${renderPromptCorvantaDramaMaterialContext(studio)}
        ${isGrid() ? nothing : libraryPromotion(studio)}
        <div class="library-body">${isGrid() ? characterGrid(studio) : exploreFeed(view)}</div>
        <div class="library-scroll" role="group" aria-label=${t("scrolling")}></div>`,
      scroller,
    );
    // Comes after the template, which puts the feed's element into the page where it can be
    // measured.
    if (view) feed.show(view.visibleItems);
    // Waits until there is content, because the browser clamps a scroll position to the height
    // that exists. While the view is loading, the wish stays open.
    scrollAsTold(view !== undefined || isGrid());
    updatePromptCorvantaExploreScrollControls();
    dialog.render();
  }

  // Without a view it shows a failure of either the query or the library's loading, and otherwise
  // that reading is under way. With one, it shows the feed or the lack of matches.
  function exploreFeed(view: PromptCorvantaLibraryView | undefined): TemplateResult {
    const { promptLibraryQuery: query, promptLibraryLoadStatus } = studio.library;
    if (!view) {
      if (query?.status !== "failed" && promptLibraryLoadStatus !== "failed") return readingPlace(t("reading"));
      const retry = { label: t("retry"), run: () => retryPromptLibraryQuery(studio) };
      return studioPlace({ icon: "cloud-off", title: t("unreadable"), action: retry });
    }
    const { featuredVideos, visibleItems, totalFiltered } = view;
    if (totalFiltered === 0) return noMatch(studio);
    // The featured rail brings its own heading, so it replaces the feed's. The marker at the end
    // exists only while the view holds back items; once all are visible, nothing asks for more.
    return html`${featuredVideos.length > 0 ? renderPromptCorvantaExploreFeatured(studio, view) : feedHead(studio, totalFiltered)} ${feed.element}
    ${visibleItems.length < view.feed.length ? html`<div class="library-end" ${nearEnd(showMore)}></div>` : nothing}`;
  }

  // Raises the limit in the state and draws again; the draw then obtains the larger view.
  function showMore(): void {
    const query = studio.library.promptLibraryQuery;
    // The larger view is still on its way.
    if (!query?.view || query.status === "loading") return;
    const { visibleLimit } = studio.panelState.library;
    updateLibrary(studio, { visibleLimit: nextPromptCorvantaVisibleLimit(visibleLimit, query.view.feed.length) });
    studio.render(false);
  }

  // With 1200 known and 1200 in the state, a background draw leaves the user's place alone. If a
  // reset has put 0 into the state, the view goes to the top.
  function scrollAsTold(isDrawn: boolean): void {
    const { scrollTop } = studio.panelState.library;
    if (!isDrawn || scrollTop === knownScroll) return;
    scroller.scrollTop = scrollTop;
    // Remembers the wish even if the browser clamped it, so that later draws don't repeat it.
    knownScroll = scrollTop;
  }

  // Drawn into a host of its own, so that a scroll event redraws two buttons and not the whole
  // screen.
  function updatePromptCorvantaExploreScrollControls(): void {
    const host = scroller.querySelector<HTMLElement>(".library-scroll");
    if (!host) return;
    const page = scroller.clientHeight;
    // The furthest scroll position. With a page of 600 and a height of 2000 it is 1400: at 1200
    // the way to the top appears, and the next page leads to 1400 instead of 1800.
    const end = Math.max(0, scroller.scrollHeight - page);
    const { scrollTop } = scroller;
    const go = (top: number) => () => scroller.scrollTo({ top: Math.min(top, end), behavior: "smooth" });
    render(
      html`${scrollTop >= 2 * page ? iconAction({ label: t("toTop"), icon: "arrow-up", run: go(0) }) : nothing}
      ${end - scrollTop > 2 ? iconAction({ label: t("nextPage"), icon: "arrow-down", run: go(scrollTop + page) }) : nothing}`,
      host,
    );
  }

  // The observer also reports once when it starts, before a first draw may have made the controls'
  // host.
  new ResizeObserver(() => {
    if (!isGrid()) feed.followWidth();
    updatePromptCorvantaExploreScrollControls();
  }).observe(scroller);
  scroller.addEventListener("scroll", followScroll, { passive: true });
  return {
    render: renderPromptCorvantaLibrary,
    hide() {
      cleanupPromptCorvantaExploreMedia();
      dialog.hide();
    },
  };
}

function characterGrid(studio: ImageStudio): TemplateResult {
  // Started by the draw itself and so called again at each draw of this tab; it has to bear
  // repetition.
  if (studio.panelState.library.activeTab === "favorites") void loadPromptLibraryFavorites(studio);
  return renderPromptCorvantaCharacterLibrary(studio, {
    status: studio.library.promptLibraryFavoriteLoad?.status ?? "loading",
    find: (slug) => studio.library.promptLibraryCases.get(slug),
    card: (item) => renderPromptCorvantaExploreCard(studio, item),
    retry() {
      // Forgetting the failed load turns the status back to loading, and the draw that follows
      // starts a new one.
      studio.library.promptLibraryFavoriteLoad = undefined;
      studio.render(false);
    },
    showImages: () => selectPromptCorvantaLibraryTab(studio, "image"),
  });
}

function renderPromptCorvantaExploreFeatured(
  studio: ImageStudio,
  { featuredVideos }: PromptCorvantaLibraryView,
): TemplateResult {
  // Keyed by slug, so that a card's element stays with its case when the order changes.
  return html`<section class="featured" aria-label=${t("featured")}>
    <h3>${libraryTitle(studio)}</h3>
    <div class="featured-rail">
      ${repeat(
        featuredVideos,
        ({ slug }) => slug,
        (item) => renderPromptCorvantaExploreCard(studio, item),
      )}
    </div>
  </section>`;
}

/** What is shown, and what can be done with a search. */
function feedHead(studio: ImageStudio, total: number): TemplateResult {
  const state = promptLibraryExploreState(studio);
  return html`<header class="feed-head">
    <h3>${libraryTitle(studio)}</h3>
    ${isUnfiltered(state) ? nothing : html`<small>${t("matches", { count: total })}</small>${searchActions(studio)}`}
  </header>`;
}

function searchActions(studio: ImageStudio): TemplateResult {
  // A query of blanks counts as none and can't be made into an image.
  const hasQuery = studio.panelState.library.filters.query.trim() !== "";
  const useQuery = html`<button type="button" class="button small" @click=${() => createFromSearch(studio)}>
    ${t("useQuery")}
  </button>`;
  return html`${hasQuery ? useQuery : nothing}
    <button type="button" class="button small quiet" @click=${() => resetPromptCorvantaExploreFilters(studio)}>
      ${t("reset")}
    </button>`;
}

function noMatch(studio: ImageStudio): TemplateResult {
  return html`<div class="no-match">
    ${studioPlace({ icon: "search-off", title: t("noMatch"), text: t("noMatch.text") })}
    <div>${searchActions(studio)}</div>
  </div>`;
}

/**
 * Goes further than the filters: it also leaves the current tab, closes the open case and returns
 * to the top. The default filters are copied, so that the state never shares that object.
 */
export function resetPromptCorvantaExploreFilters(studio: ImageStudio): void {
  const { sort: sortMode, visibleLimit } = DEFAULT_PROMPT_CORVANTA_EXPLORE_STATE;
  const start = { expandedSlug: null, scrollTop: 0, anchor: null, favoritesOnly: false, activeTab: "all" };
  updateLibrary(studio, { ...start, sortMode, visibleLimit, filters: { ...DEFAULT_PROMPT_LIBRARY_FILTER_STATE } });
  studio.render(false);
}
