/*
 * Builds a card's element and fills it in. Creation sets what belongs to the article for as long
 * as the element lives, while an update writes what depends on its place in the ring and can be
 * repeated on the same element. The deck reads the index written here to tell which card was
 * clicked.
 */
import { html, nothing, render } from "lit-html";
import type { KnowledgeArticleRef } from "../../../../shared/knowledge/articles.ts";
import { icon } from "../../../controls/icon.ts";
import { articleTitle } from "../article-title.ts";
import { formatLlmWikiDisplayDate } from "../dates.ts";
import { fluidSettings, llmWikiFluidPreset } from "../glass/presets.ts";
import type { LlmWikiCardMarker } from "./card-markers.ts";
import { VISIBLE_REACH } from "./card-targets.ts";
import { t } from "./texts.ts";

const guardian = new URL("./doz-ariz-memory-guardian.svg", import.meta.url).href;

export interface CardContent {
  article: KnowledgeArticleRef;
  markers: LlmWikiCardMarker[];
  /**
   * The place in the filtered list, whereas `distance` counts signed steps from the current card,
   * 0 being that card itself.
   */
  index: number;
  distance: number;
}

export function createLlmWikiPopularCard(articleId: string): HTMLElement {
  const card = document.createElement("article");
  card.className = "doz-ariz-popular-card";
  card.dataset.llmWikiArticleId = articleId;
  Object.assign(card.dataset, fluidSettings(articleId, llmWikiFluidPreset(articleId)));
  return card;
}

export function updateLlmWikiPopularCard(card: HTMLElement, { article, markers, index, distance }: CardContent): void {
  const isCurrent = distance === 0;
  // Just the current card is a tab stop; the others stay focusable from code.
  const tabIndex = isCurrent ? 0 : -1;
  card.dataset.llmWikiPopularIndex = String(index);
  // Classes are toggled one by one because a drag puts "is-dragging" on the same element, and
  // assigning `className` would wipe it.
  card.classList.toggle("is-current", isCurrent);
  card.classList.toggle("has-markers", markers.length > 0);
  card.ariaCurrent = String(isCurrent);
  // The deck keeps cards one step past the visible reach; at distance 3 they are hidden from
  // assistive technology.
  card.ariaHidden = String(Math.abs(distance) > VISIBLE_REACH);
  // Nearer cards lie on top: 100 for the current one, 98 two steps away.
  card.style.zIndex = String(100 - Math.abs(distance));
  // The surface's classes are static in the template, so rendering again doesn't undo a switch
  // from "is-fallback" to "is-webgl".
  render(
    html`<div class="doz-ariz-card-surface is-fallback" aria-hidden="true">
        <div class="doz-ariz-fluid-fallback"></div>
        <canvas class="doz-ariz-fluid-canvas"></canvas>
        <div class="doz-ariz-fluid-protection"></div>
        <div class="doz-ariz-fluid-noise"></div>
        <div class="doz-ariz-fluid-edge"></div>
      </div>
      <img class="doz-ariz-memory-guardian" src=${guardian} alt="" draggable="false" />
      <div class="doz-ariz-card-scrim" aria-hidden="true"></div>
      <button
        type="button"
        class="doz-ariz-popular-card-select"
        tabindex=${tabIndex}
        aria-label=${t("viewCard", { title: articleTitle(article) })}
      ></button>
      ${renderLlmWikiCardMarkers(markers, tabIndex)}
      <div class="doz-ariz-card-copy">
        <p>${formatLlmWikiDisplayDate(article.updated)}</p>
        <h5>${articleTitle(article)}</h5>
      </div>`,
    card,
  );
}

function renderLlmWikiCardMarkers(markers: LlmWikiCardMarker[], tabIndex: number) {
  if (markers.length === 0) return nothing;
  return html`<div class="doz-ariz-card-markers" role="group" aria-label=${t("markers")}>
    ${markers.map(
      ({ key, label, icon: glyph }) =>
        html`<span class="doz-ariz-card-marker is-${key}" role="img" tabindex=${tabIndex} aria-label=${label} data-tooltip=${label}>
          ${icon(glyph)}
        </span>`,
    )}
  </div>`;
}
