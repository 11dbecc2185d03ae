/*
 * Draws the row of featured scenes, where a card holds a button for the scene and one for each of
 * its experts found in the catalog. Choosing a scene or an expert only changes the hub's view, and
 * the redraw that follows shows the result. The arrows work on the drawn elements instead and
 * leave the view untouched.
 */
import { html, type TemplateResult } from "lit-html";
import type { ExpertCatalogEntry } from "../../../shared/skills/expert-catalog.ts";
import { icon } from "../../controls/icon.ts";
import { helpButton } from "../../controls/panels/panel-head.ts";
import { expertPortrait } from "../drawings/expert-portrait.ts";
import { capabilityHubScenes, sceneTitle } from "./featured-scenes.ts";
import type { Hub } from "./hub-state.ts";
import { t } from "./texts.ts";

const CARD_GAP = 12;
/**
 * Used when the track has no first card or the card measures 0, as an element without layout does.
 * A step is then 234 + 12 = 246 pixels.
 */
const FALLBACK_CARD_WIDTH = 234;

/** Null when no scene has a member in the catalog. */
export function sceneCarousel(hub: Hub): TemplateResult | null {
  // The index is the scene's place in the full list, not among the cards drawn. If scene 1 has no
  // members, the cards carry 0 and 2, so `expertScene` keeps its meaning when the catalog changes.
  const cards = capabilityHubScenes.flatMap(({ slugs }, index) => {
    // Going through the slugs first gives the members the scene's order rather than the catalog's.
    // Slugs without an expert drop out.
    const members = slugs.flatMap((slug) => hub.catalog.experts.filter(({ sourceSlug }) => sourceSlug === slug));
    return members.length > 0 ? [sceneCard(hub, index, members)] : [];
  });
  if (cards.length === 0) return null;
  return html`<section class="scene-carousel">
    <div class="capability-hub-scene-heading catalog-heading">
      <h2>${t("scenes")}</h2>
      ${helpButton("overview")}
      <span class="end">${arrow("prev")}${arrow("next")}</span>
    </div>
    <div class="scene-track" data-hub-scroll="scenes">${cards}</div>
  </section>`;
}

function sceneCard({ view, change }: Hub, index: number, members: ExpertCatalogEntry[]): TemplateResult {
  const { key, tint, picture } = capabilityHubScenes[index]!;
  return html`<article class="scene-card" data-tint=${tint}>
    <button
      type="button"
      data-hub-expert-scene=${index}
      aria-pressed=${view.expertScene === index}
      @click=${() => change({ expertScene: index, expertCategory: "all" })}
    >
      ${picture}<strong>${sceneTitle(key)}</strong>
    </button>
    ${members.map(
      ({ id, profession }) =>
        html`<button type="button" data-hub-expert=${id} @click=${() => change({ dialogExpertId: id })}>
          ${expertPortrait(id)}<span>${profession}</span>
        </button>`,
    )}
  </article>`;
}

function arrow(direction: "prev" | "next"): TemplateResult {
  const scroll = ({ currentTarget }: Event) => {
    // Starts from the pressed arrow, so it finds the track of its own carousel. Both lookups count
    // on the arrow being drawn inside the section above.
    const track = (currentTarget as Element).closest(".scene-carousel")!.querySelector(".scene-track")!;
    const step = (track.firstElementChild?.getBoundingClientRect().width || FALLBACK_CARD_WIDTH) + CARD_GAP;
    // The style sheet decides whether it glides, since it knows of reduced motion.
    track.scrollBy({ left: direction === "next" ? step : -step });
  };
  const label = t(`scenes.${direction}`);
  return html`<button type="button" class="icon-button small" data-hub-carousel=${direction} aria-label=${label} data-tooltip=${label} @click=${scroll}>
    ${icon(direction === "next" ? "chevron-right" : "chevron-left")}
  </button>`;
}
