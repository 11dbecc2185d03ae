/*
 * Draws the card of one style for both the recommendations and the gallery, with a lazy preview
 * and buttons to enlarge it, read its recipe or select it. Selecting writes to the workbench's
 * shared state and draws again, which marks the card wherever the same style appears.
 */
import { html, nothing, type TemplateResult } from "lit-html";
import { statusBadge } from "../../../../controls/content/badges.ts";
import type { Workbench } from "../panel-state.ts";
import { type VideoReelmarkPanelStyle, worded } from "../panel-styles.ts";
import { preview } from "../previews.ts";
import { iconButton } from "../small-button.ts";
import { t } from "../texts.ts";
import { openFullscreen, openRecipe } from "./closer-look.ts";

interface CardContent {
  place: "gallery" | "recommendations";
  /**
   * The caller decides what speaks for the style: the gallery passes its description, the
   * recommendations their reason for the fit.
   */
  text: string;
  variants?: unknown;
}

export function styleCard(workbench: Workbench, style: VideoReelmarkPanelStyle, card: CardContent): TemplateResult {
  const { state } = workbench;
  const name = worded(style, "name");
  const isSelected = state.selectedKey === style.key;
  function select(): void {
    state.selectedKey = style.key;
    // The next batch of recommendations keeps the chosen style.
    state.pinnedKey = style.key;
    // The default recommendations count as the gallery, since they weren't made for this
    // objective. The confirmation bar then leaves out its reminder to reconfirm.
    state.selectedFromGallery = card.place === "gallery" || state.recommendationsAreDefault;
    workbench.draw();
  }
  return html`<article class="reelmark-card" aria-label=${name} data-style-key=${style.key} ?data-selected=${isSelected}>
    ${preview(style, "lazy")}
    <h4>${name} ${style.isNew ? statusBadge(t("new"), "accent") : nothing}</h4>
    <p>${card.text}</p>
    ${card.variants}
    <footer>
      ${iconButton("arrows-maximize", t("enlarge", { name }), () => openFullscreen(workbench, style), t("enlargeTitle"))}
      ${iconButton("info-circle", t("recipeOf", { name }), () => openRecipe(workbench, style), t("recipe"))}
      <button type="button" class="button small ${isSelected ? "primary" : ""}" @click=${select}>
        ${t(isSelected ? "selected" : "select")}
      </button>
    </footer>
  </article>`;
}
