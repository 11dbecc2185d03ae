/*
 * Draws the heart button of a library case or character. The state comes from the favourites in
 * the panel state, and a click hands the slug to the toggle, which saves the change and renders
 * the studio again.
 */
import { html, type TemplateResult } from "lit-html";
import { defineTexts } from "../../../texts/texts.ts";
import type { ImageStudio } from "../studio/image-studio.ts";
import { isPromptCorvantaFavorite, togglePromptCorvantaFavorite } from "./favourites.ts";

const t = defineTexts({
  add: { "zh-CN": "收藏", "en-US": "Favorite" },
  remove: { "zh-CN": "取消收藏", "en-US": "Unfavorite" },
});

/** The heart of a case or character. With `isWorded` it is an ordinary button with a text. */
export function favouriteButton(studio: ImageStudio, slug: string, isWorded = false): TemplateResult {
  const isFavorite = isPromptCorvantaFavorite(studio, slug);
  const label = t(isFavorite ? "remove" : "add");
  // The attribute `aria-pressed` is written as "true" or "false"; a boolean attribute binding
  // would drop it when false, and it would no longer read as a toggle.
  return html`<button
    type="button"
    class=${isWorded ? "button" : "icon-button small"}
    aria-label=${label}
    aria-pressed=${isFavorite}
    data-tooltip=${label}
    data-prompt-favorite=${slug}
    @click=${() => void togglePromptCorvantaFavorite(studio, slug)}
  >
    <i class=${isFavorite ? "ri-heart-fill" : "ri-heart-line"} aria-hidden="true"></i>${isWorded ? label : null}
  </button>`;
}
