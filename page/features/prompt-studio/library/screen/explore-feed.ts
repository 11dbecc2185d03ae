// The feed of cases. However long it is, only the cards near the view are in the page.
import { render } from "lit-html";
import { guard } from "lit-html/directives/guard.js";
import { repeat } from "lit-html/directives/repeat.js";
import type { PromptLibraryCase } from "../../../../../shared/media/library.ts";
import { currentLanguage } from "../../../../texts/texts.ts";
import { type ImageStudio, updateLibrary } from "../../studio/image-studio.ts";
import { isPromptCorvantaFavorite } from "../favourites.ts";
import {
  capturePromptCorvantaMasonryAnchor,
  layoutPromptCorvantaMasonry,
  type MasonryPlacement,
  PROMPT_CORVANTA_EXPLORE_COPY_HEIGHT,
  PROMPT_CORVANTA_EXPLORE_GAP,
  promptCorvantaMasonryWindow,
  restorePromptCorvantaMasonryAnchor,
} from "../model/masonry.ts";
import { promptCorvantaMediaRatios } from "../model/media-ratios.ts";
import { renderPromptCorvantaExploreCard } from "./explore-card.ts";

const ASSUMED_WIDTH = 1200;

export interface ExploreFeed {
  /** Put it into the page, in the element that scrolls. */
  readonly element: HTMLElement;
  /** Draws the cards for the current scroll position. */
  show(items: readonly PromptLibraryCase[]): void;
  /** For a scroll: draws the cards that have come near, and remembers where the user is. */
  followScroll(): void;
  /** For another width: lays the cards out anew, and keeps the one that the user is looking at in place. */
  followWidth(): void;
}

export function createPromptCorvantaExploreRenderer(studio: ImageStudio, scroller: HTMLElement): ExploreFeed {
  const element = Object.assign(document.createElement("div"), { className: "explore-feed" });
  element.style.setProperty("--copy-height", `${PROMPT_CORVANTA_EXPLORE_COPY_HEIGHT}px`);
  let items: readonly PromptLibraryCase[] = [];
  let placements: MasonryPlacement[] = [];
  let laidOutWidth = 0;
  let drawn = "";
  /** Where the feed began in the last drawing: in another width, what is above it has another height. */
  let start = 0;

  scroller.addEventListener("scrollend", () => element.classList.remove("passing"));

  const position = () => scroller.scrollTop - start;

  function layOut(): void {
    laidOutWidth = element.clientWidth || ASSUMED_WIDTH;
    const layout = layoutPromptCorvantaMasonry(items, {
      containerWidth: laidOutWidth,
      gap: PROMPT_CORVANTA_EXPLORE_GAP,
      copyHeight: PROMPT_CORVANTA_EXPLORE_COPY_HEIGHT,
      ratios: promptCorvantaMediaRatios,
    });
    placements = layout.placements;
    element.style.height = `${Math.ceil(layout.height)}px`;
    // The featured cards stand above the columns.
    if (placements[0]) scroller.style.setProperty("--feed-column", `${placements[0].width}px`);
    element.dataset.promptExploreLogicalCount = String(items.length);
  }

  function nearby(): MasonryPlacement[] {
    const { clientHeight } = scroller;
    if (clientHeight === 0) return placements;
    // Moved in steps, so that most frames of scrolling draw no card.
    const step = clientHeight / 2;
    return promptCorvantaMasonryWindow(placements, Math.round(position() / step) * step, clientHeight);
  }

  function draw(): void {
    start = element.offsetTop;
    drawNear(nearby());
  }

  function drawNear(near: readonly MasonryPlacement[]): void {
    drawn = identityOf(near);
    render(
      repeat(
        near,
        ({ slug }) => slug,
        (placement) => {
          const item = items[placement.index]!;
          const style = styleOf(placement);
          // While the user scrolls, only the new cards are drawn.
          const isFavorite = isPromptCorvantaFavorite(studio, item.slug);
          const isUnderWay = studio.library.casesUnderWay.has(item.slug);
          return guard([item, style, isFavorite, isUnderWay, currentLanguage()], () =>
            renderPromptCorvantaExploreCard(studio, item, style),
          );
        },
      ),
      element,
    );
  }

  return {
    element,
    show(shown) {
      if (shown !== items || element.clientWidth !== laidOutWidth) {
        items = shown;
        layOut();
      }
      draw();
    },
    followScroll() {
      element.classList.add("passing");
      const anchor = capturePromptCorvantaMasonryAnchor(placements, position());
      updateLibrary(studio, { scrollTop: scroller.scrollTop, anchor });
      const near = nearby();
      if (identityOf(near) !== drawn) drawNear(near);
    },
    followWidth() {
      if (items.length === 0 || element.clientWidth === 0 || element.clientWidth === laidOutWidth) return;
      const anchor = capturePromptCorvantaMasonryAnchor(placements, position());
      const wasInFeed = position() > 0;
      layOut();
      const restored = anchor && restorePromptCorvantaMasonryAnchor(placements, anchor);
      if (restored !== null && wasInFeed) {
        scroller.scrollTop = Math.max(0, element.offsetTop + restored);
        updateLibrary(studio, { scrollTop: scroller.scrollTop, anchor });
      }
      draw();
    },
  };
}

const identityOf = (near: readonly MasonryPlacement[]): string => near.map(({ index }) => index).join();

const styleOf = ({ left, top, width, height }: MasonryPlacement): string =>
  `width: ${width}px; height: ${height}px; transform: translate(${left}px, ${top}px)`;
