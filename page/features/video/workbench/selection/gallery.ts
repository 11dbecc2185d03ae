/*
 * Draws the searchable gallery and decides which variant of each card is in front. What the user
 * types is kept in queryDraft, while filtering uses query, which is set when a search runs: after
 * a pause in typing, on Enter, on an exact style key or when the filters are reset. A search can
 * also turn cards to another variant by writing to activeVariants, the same map that the variant
 * chips write to. The workbench is then drawn again, and the cards shown follow from the state
 * alone.
 */
import { html, nothing } from "lit-html";
import { live } from "lit-html/directives/live.js";
import { repeat } from "lit-html/directives/repeat.js";
import { motionFamilies } from "../../../../../shared/video/catalog/families.ts";
import { filterChip } from "../../../../controls/content/badges.ts";
import { emptyState } from "../../../../controls/content/empty-state.ts";
import { currentLanguage } from "../../../../texts/texts.ts";
import { synonyms } from "../../recommend/word-tables.ts";
import { enteredText, type PanelState, type Workbench } from "../panel-state.ts";
import { type VideoReelmarkGalleryCard, type VideoReelmarkPanelStyle, worded } from "../panel-styles.ts";
import { t } from "../texts.ts";
import { styleCard } from "./style-card.ts";

const SEARCH_DELAY_MS = 250;

export function gallery(workbench: Workbench): unknown {
  const { state, cards } = workbench;
  // One matching variant is enough to keep the whole card.
  const shown = cards.filter(
    ({ category, variants }) =>
      (!state.category || category === state.category) && variants.some((style) => matches(style, state.query)),
  );
  // The chip for all has no category, so it is the active one while none is set.
  const chip = (label: string, category?: string) =>
    filterChip(label, state.category === category, () => {
      state.category = category;
      workbench.draw();
    });
  function showAll(): void {
    // The category needs no draw of its own, since searchNow draws.
    state.category = undefined;
    searchNow(workbench, "");
  }
  // With live, the draft is compared with what the field holds now and not with the last drawn
  // value, so a reset reaches the field even after typing.
  return html`<section class="reelmark-gallery" aria-label=${t("gallery")}>
    <header>
      <h3>${t("gallery")} <small>${shown.length}</small></h3>
      <input
        type="search"
        class="input"
        aria-label=${t("search")}
        placeholder=${t("search")}
        .value=${live(state.queryDraft)}
        @input=${(event: InputEvent) => type(workbench, event)}
        @compositionend=${(event: Event) => type(workbench, event)}
        @keydown=${(event: KeyboardEvent) => {
          if (event.key !== "Enter" || event.isComposing) return;
          event.preventDefault();
          searchNow(workbench, enteredText(event));
        }}
      />
    </header>
    <div class="filter-chips" role="group" aria-label=${t("categories")}>
      ${chip(t("all"))} ${motionFamilies.map(({ id, name }) => chip(name[currentLanguage()], id))}
    </div>
    <div class="reelmark-grid">
      ${repeat(
        shown,
        (card) => card.id,
        (card) => galleryCard(workbench, card),
      )}
    </div>
    ${shown.length === 0 ? emptyState("ti ti-search", t("noMatch"), { label: t("showAll"), run: showAll }) : nothing}
  </section>`;
}

function matches(style: VideoReelmarkPanelStyle, query: string): boolean {
  // Both the catalog's texts and those in the window's language are searched, so a query in either
  // language can find the style.
  const texts = [style.key, style.name, style.description, style.fit, ...style.tags];
  const shown = (["name", "description", "fit"] as const).map((part) => worded(style, part));
  const text = [...texts, ...shown].join(" ").toLowerCase();
  // All words must be found, in any order. A word with an entry in the synonym table is replaced
  // by that entry's list, so the word itself counts just if the list holds it.
  return query
    .toLowerCase()
    .split(/\s+/)
    .every((word) => (synonyms.get(word) ?? [word]).some((meant) => text.includes(meant)));
}

function activeVariant(state: PanelState, { id, variants }: VideoReelmarkGalleryCard): VideoReelmarkPanelStyle {
  // The variant chosen by chip or search comes first, then the one whose key equals the card's id,
  // then the first. The -1 stands for no choice, as no variant has that index.
  return variants[state.activeVariants.get(id) ?? -1] ?? variants.find(({ key }) => key === id) ?? variants[0]!;
}

function galleryCard(workbench: Workbench, card: VideoReelmarkGalleryCard): unknown {
  const style = activeVariant(workbench.state, card);
  // The card's name is in the catalog's language. The variant it was taken from holds the
  // translation, so that one is looked up, wherever sorting has put it.
  const name = worded(card.variants.find((variant) => variant.name === card.name) ?? style, "name");
  const chips = card.variants.map((variant, index) =>
    filterChip(worded(variant, "name"), variant === style, () => {
      // What is stored is a position, so it holds as long as the card's variants keep their order.
      workbench.state.activeVariants.set(card.id, index);
      workbench.draw();
    }),
  );
  const variants =
    chips.length > 1
      ? html`<div class="filter-chips" role="group" aria-label=${t("variantsOf", { name })}>${chips}</div>`
      : nothing;
  return styleCard(workbench, style, { place: "gallery", text: worded(style, "description"), variants });
}

/**
 * The whole key must match, apart from case and surrounding spaces: " Tilt-Reveal " matches
 * "tilt-reveal", but "tilt" doesn't.
 */
const isExactMatch = ({ key }: VideoReelmarkPanelStyle, text: string) =>
  key.toLowerCase() === text.trim().toLowerCase();

function type(workbench: Workbench, event: Event): void {
  const text = enteredText(event);
  workbench.state.queryDraft = text;
  // Cleared even during composition, so a search for the earlier text can't redraw the field in
  // the middle of it.
  clearTimeout(workbench.gallerySearchTimer);
  // Unfinished composition isn't searched. The compositionend event is no InputEvent, so it passes
  // here and searches the finished text.
  if (event instanceof InputEvent && event.isComposing) return;
  // A complete key leaves nothing to wait for.
  if (workbench.cards.some((card) => card.variants.some((style) => isExactMatch(style, text))))
    searchNow(workbench, text);
  else workbench.gallerySearchTimer = setTimeout(() => searchNow(workbench, text), SEARCH_DELAY_MS);
}

function searchNow(workbench: Workbench, text: string): void {
  // Otherwise a search still waiting could run after this one and bring back older text.
  clearTimeout(workbench.gallerySearchTimer);
  workbench.state.queryDraft = text;
  applyGalleryQuery(workbench, text);
  workbench.draw();
}

/** Each card turns to the variant that the query names, or else to one that it matches. */
function applyGalleryQuery({ state, cards }: Workbench, text: string): void {
  state.query = text;
  for (const card of cards) {
    const named = card.variants.findIndex((style) => isExactMatch(style, text));
    // A card that already shows a match isn't turned, unless the query is the exact key of one of
    // its variants.
    if (named < 0 && matches(activeVariant(state, card), text)) continue;
    const index = named < 0 ? card.variants.findIndex((style) => matches(style, text)) : named;
    // If no variant matches, the card keeps its choice for when it is shown again.
    if (index >= 0) state.activeVariants.set(card.id, index);
  }
}
