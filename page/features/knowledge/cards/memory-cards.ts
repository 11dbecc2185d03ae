/*
 * Holds the state of the deck, namely the chosen card, both filters and the pause, and renders
 * stage, cards and reader from it. Keys, clicks, drags, filters and the autoplay timer all go
 * through `change`, which stores the new values and renders. Rendering first corrects the stored
 * choice against the current articles, then draws if shown, and finally starts the countdown anew.
 * The owner supplies articles, sources and visibility through `update`.
 */
import { html, nothing, render } from "lit-html";
import type { KnowledgeArticleRef } from "../../../../shared/knowledge/articles.ts";
import type { LlmWikiSourceEntry } from "../../../../shared/knowledge/sources.ts";
import { attendance } from "../../../controls/attendance.ts";
import { emptyState } from "../../../controls/content/empty-state.ts";
import { icon } from "../../../controls/icon.ts";
import { motionReduced } from "../../../conversation/text/streaming/reduced-motion.ts";
import { rememberLast } from "../remember-last.ts";
import { currentLlmWikiPopularBrowse } from "./browse-list.ts";
import { createDeck } from "./deck.ts";
import { filterButton } from "./filter-button.ts";
import { memoryReader } from "./reader.ts";
import { normalizeLlmWikiPopularIndex } from "./ring.ts";
import { t } from "./texts.ts";
import "./cards.css";

export const AUTOPLAY_MS = 4_800;

export interface MemoryCards {
  dom: HTMLElement;
  /** Does nothing while its arguments, the language and the wish for less motion stay the same. */
  update(articles: readonly KnowledgeArticleRef[], sources: readonly LlmWikiSourceEntry[], isShown: boolean): void;
}

/** The vault's articles as a deck that turns by itself, with its filters and the reader. */
export function createMemoryCards(reveal: (path: string) => void): MemoryCards {
  const dom = document.createElement("div");
  dom.className = "memory-cards";
  // `createDeck` calls none of these while it builds the deck, which matters because `choice` is
  // declared after it.
  const deck = createDeck({
    choose: selectLlmWikiPopular,
    // May go below 0 or past the end; rendering brings the index back into the ring.
    step: (by) => selectLlmWikiPopular(choice.index + by),
    heldChanged: restartLlmWikiPopularAutoplay,
  });
  const choice = { index: 0, filterKey: "all", dateKey: "all", isPaused: false };
  let vault = { articles: [] as readonly KnowledgeArticleRef[], sources: [] as readonly LlmWikiSourceEntry[] };
  let isShown = false;
  let autoplay: ReturnType<typeof setTimeout> | undefined;

  // Rendering, the stage, the keys and the autoplay check all ask for the list, so its last result
  // is kept.
  const browseOf = rememberLast(currentLlmWikiPopularBrowse);
  const browse = () => browseOf(vault.articles, vault.sources, choice.filterKey, choice.dateKey);

  function change(changes: Partial<typeof choice>): void {
    Object.assign(choice, changes);
    renderLlmWikiPopular();
  }

  function selectLlmWikiPopular(index: number): void {
    change({ index });
    // After the render, because the card to focus may not exist before it. Autoplay calls `change`
    // directly and so doesn't pull the focus into the deck.
    deck.focus();
  }

  function renderLlmWikiPopular(): void {
    const { articles, filterKey, dateKey } = browse();
    // Written back so that a filter that lost its articles stays at "all" instead of returning
    // later. With 5,000 articles an index of -1 becomes 4999.
    Object.assign(choice, { filterKey, dateKey, index: normalizeLlmWikiPopularIndex(choice.index, articles.length) });
    if (isShown) {
      // The stage comes before the deck's update, since it puts the deck into the page and the
      // update measures the cards' width.
      render([stage(), memoryReader(articles[choice.index], vault.sources, reveal)], dom);
      deck.dom.ariaLabel = t("deck");
      deck.update(articles, choice.index, vault.sources);
    }
    restartLlmWikiPopularAutoplay();
  }

  function shouldAutoplayLlmWikiPopular(): boolean {
    const isStopped = choice.isPaused || deck.isHeld() || motionReduced() || !attendance.isSomebodyThere;
    // The list must have a second card to turn to.
    return isShown && !document.hidden && !isStopped && browse().articles.length > 1;
  }

  function restartLlmWikiPopularAutoplay(): void {
    // Clearing first leaves at most one countdown. When it fires, the change renders and that
    // render starts the next, which keeps the deck turning.
    clearTimeout(autoplay);
    if (shouldAutoplayLlmWikiPopular()) autoplay = setTimeout(() => change({ index: choice.index + 1 }), AUTOPLAY_MS);
  }

  function turnByKey(event: KeyboardEvent): void {
    // End uses -1, which wraps to the last card. Home gives 0, so the check below compares with
    // `undefined` instead of testing for a falsy value.
    const index = { ArrowLeft: choice.index - 1, ArrowRight: choice.index + 1, Home: 0, End: -1 }[event.key];
    if (index === undefined || event.isComposing || browse().articles.length === 0) return;
    event.preventDefault();
    selectLlmWikiPopular(index);
  }

  // Choosing a filter also sets the index to 0, as the old position means nothing in another list.
  // The deck's element is the same one in each render, so its cards survive.
  function stage() {
    const { articles, filterOptions, dateOptions } = browse();
    const playLabel = t(choice.isPaused ? "resume" : "pause");
    return html`<section id="doz-ariz-popular-stage" tabindex="0" aria-label=${t("title")} @keydown=${turnByKey}>
      <div class="knowledge-row">
        <h3>${t("title")}</h3>
        <span id="doz-ariz-popular-state" class="knowledge-note" aria-live="polite">${t("count", { count: articles.length })}</span>
        ${filterButton({
          id: "doz-ariz-popular-date-filter",
          name: t("dayFilter"),
          options: dateOptions,
          chosenKey: choice.dateKey,
          choose: (dateKey) => change({ dateKey, index: 0 }),
        })}
        ${filterButton({
          id: "doz-ariz-popular-filter",
          name: t("kindFilter"),
          options: filterOptions,
          chosenKey: choice.filterKey,
          choose: (filterKey) => change({ filterKey, index: 0 }),
        })}
        <button
          type="button"
          id="doz-ariz-popular-play"
          class="icon-button small"
          aria-label=${playLabel}
          aria-pressed=${choice.isPaused}
          data-tooltip=${playLabel}
          ?disabled=${articles.length < 2}
          @click=${() => change({ isPaused: !choice.isPaused })}
        >
          ${icon(choice.isPaused ? "player-play" : "player-pause")}
        </button>
      </div>
      ${deck.dom} ${articles.length === 0 ? emptyState("ti ti-cards", t("empty")) : nothing}
    </section>`;
  }

  // The cards' width, and so their spacing, follows the stage's.
  new ResizeObserver(renderLlmWikiPopular).observe(deck.dom);
  // Visibility and attendance can change without a render, so they have to restart or stop the
  // countdown themselves.
  document.addEventListener("visibilitychange", restartLlmWikiPopularAutoplay);
  attendance.changed.on(restartLlmWikiPopularAutoplay);

  // The window renders far more often than these change, and each render of the deck restarts its countdown.
  const show = rememberLast(
    (articles: typeof vault.articles, sources: typeof vault.sources, shown: boolean, _still: boolean) => {
      // `_still` isn't read: it is a parameter so that a changed wish for less motion counts as a
      // new argument and renders again.
      vault = { articles, sources };
      isShown = shown;
      renderLlmWikiPopular();
    },
  );
  return { dom, update: (articles, sources, shown) => show(articles, sources, shown, motionReduced()) };
}
