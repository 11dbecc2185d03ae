/*
 * Keeps a small set of card elements in step with the current index and turns pointer and focus
 * events into calls to its handlers. An update drops the cards that left the neighbourhood, adds
 * or refills the rest, sends them to their places by spring and then lets the glass catch up. The
 * deck doesn't change the index itself: a click or drag is reported, and the owner answers with
 * another update.
 */
import type { KnowledgeArticleRef } from "../../../../shared/knowledge/articles.ts";
import type { LlmWikiSourceEntry } from "../../../../shared/knowledge/sources.ts";
import { LlmWikiFluidGlassManager } from "../glass/glass-manager.ts";
import { narrowWindow } from "../narrow-window.ts";
import { createLlmWikiPopularCard, updateLlmWikiPopularCard } from "./card.ts";
import { deriveLlmWikiCardMarkers } from "./card-markers.ts";
import { cardTarget, VISIBLE_REACH } from "./card-targets.ts";
import { bindCardDrag } from "./drag.ts";
import { indexesAround, llmWikiPopularCardDistance } from "./ring.ts";
import { createSpring } from "./spring.ts";

export interface DeckHandlers {
  choose(index: number): void;
  /** A drag has ended; 0 lets the card spring back. */
  step(by: number): void;
  /** A card has come under the mouse or the focus, or the last one was let go. */
  heldChanged(): void;
}

/**
 * The fan of cards. Only the visible ones and one more on each side exist, so a vault of thousands costs what a vault of
 * seven does.
 */
export function createDeck(handlers: DeckHandlers) {
  const dom = document.createElement("div");
  dom.id = "doz-ariz-popular-cards";
  dom.role = "group";
  // Keyed by article, not by index, so a card keeps its element and its motion when the ring turns
  // or the list shifts.
  const cards = new Map<string, HTMLElement>();
  const spring = createSpring();
  const glass = new LlmWikiFluidGlassManager();
  let hovered: Element | null = null;

  function update(articles: readonly KnowledgeArticleRef[], current: number, sources: readonly LlmWikiSourceEntry[]) {
    // Asked before cards are removed, because removing the focused card would lose the focus and
    // the answer with it.
    const heldFocus = dom.contains(document.activeElement);
    // With a reach of 2 this asks for three cards on each side, seven in a long list. The
    // outermost are transparent, so a card is already in place before it turns into view.
    const near = indexesAround(current, VISIBLE_REACH + 1, articles.length);
    keepOnly(new Set(near.map((index) => articles[index]!.articleId)));
    for (const index of near) {
      const article = articles[index]!;
      const card = cards.get(article.articleId) ?? add(article.articleId);
      const distance = llmWikiPopularCardDistance(index, current, articles.length);
      const markers = deriveLlmWikiCardMarkers(article.articleId, sources);
      updateLlmWikiPopularCard(card, { article, markers, index, distance });
      // A card under the pointer follows the drag; a spring target would pull it away.
      if (!card.matches(".is-dragging")) spring.moveTo(card, targetOf(card, distance));
    }
    glass.sync(dom);
    if (heldFocus) focus();
  }

  function add(articleId: string): HTMLElement {
    const card = dom.appendChild(createLlmWikiPopularCard(articleId));
    cards.set(articleId, card);
    return card;
  }

  function keepOnly(articleIds: Set<string>): void {
    // Deleting the entry being visited doesn't disturb a loop over a Map.
    for (const [articleId, card] of cards) {
      if (articleIds.has(articleId)) continue;
      cards.delete(articleId);
      spring.forget(card);
      card.remove();
    }
  }

  function focus(): void {
    // The focus may be on a marker of the current card, where it should stay.
    if (dom.querySelector(".is-current:focus-within")) return;
    dom.querySelector<HTMLElement>(".is-current > .doz-ariz-popular-card-select")?.focus({ preventScroll: true });
  }

  function hover(card: Element | null): void {
    // `pointerover` also fires between the parts of one card; without this check each of them
    // would restart the countdown.
    if (card === hovered) return;
    hovered = card;
    handlers.heldChanged();
  }

  bindCardDrag(dom, {
    move: (card, offset) => spring.jumpTo(card, targetOf(card, 0, offset)),
    finish: handlers.step,
  });
  // The click that ends a real drag doesn't arrive here, as the drag code stops it in the capture
  // phase.
  dom.addEventListener("click", (event) => {
    const card = cardAt(event);
    if (card) handlers.choose(Number(card.dataset.llmWikiPopularIndex));
  });
  dom.addEventListener("pointerover", (event) => event.pointerType === "mouse" && hover(cardAt(event)));
  dom.addEventListener("pointerleave", () => hover(null));
  dom.addEventListener("focusin", handlers.heldChanged);
  dom.addEventListener("focusout", handlers.heldChanged);

  // A dragged card holds the focus too.
  const isHeld = () => hovered?.isConnected === true || dom.contains(document.activeElement);
  return { dom, update, focus, isHeld };
}

const cardAt = ({ target }: Event) => (target as Element).closest<HTMLElement>(".doz-ariz-popular-card");

/**
 * `offsetWidth` ignores transforms, so a card's scale doesn't feed back into the spacing. It is 0
 * while the deck is hidden, and `cardTarget` then falls back to a fixed width.
 */
const targetOf = (card: HTMLElement, distance: number, dragOffset = 0) =>
  cardTarget({ distance, dragOffset, width: card.offsetWidth, narrow: narrowWindow.matches });
