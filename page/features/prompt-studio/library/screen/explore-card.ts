/*
 * Draws one case as a card of the feed, and the remix button that the card shares with the case's
 * dialog. The card keeps no state: it is built from the case, the studio's state and the current
 * language. A click goes back through the studio, either to open the case, to open its source page
 * or to start the remix.
 */
import { html, nothing, type TemplateResult } from "lit-html";
import type { PromptLibraryCase } from "../../../../../shared/media/library.ts";
import { icon } from "../../../../controls/icon.ts";
import { pictureCard } from "../../look/picture-card.ts";
import type { ImageStudio } from "../../studio/image-studio.ts";
import { favouriteButton } from "../favourite-button.ts";
import { promptLibraryTaxonomyLabels } from "../model/taxonomy.ts";
import { cardMedia, cleanupPromptCorvantaExploreMedia, playPromptCorvantaExploreVideo } from "./card-media.ts";
import { handlePromptCorvantaCaseAction } from "./case-action.ts";
import { authorLabel, interactionCount, openSourcePage, sourceAddress } from "./case-facts.ts";
import { openPromptCorvantaExploreCase } from "./expanded-case.ts";
import { t } from "./texts.ts";

/** `style` places the card in the feed. */
export function renderPromptCorvantaExploreCard(
  studio: ImageStudio,
  item: PromptLibraryCase,
  style?: string,
): TemplateResult {
  // The feed wraps this call in a `guard` on the item, its style, the favourite and busy flags and
  // the language. A card that comes to read other state needs that state added there, or it would
  // keep its old drawing.
  const { slug, title, mediaType, categoryLabel, recommendedModels } = item;
  const open = () => openPromptCorvantaExploreCase(studio, item);
  // The first taxonomy label, or the category if there is none. The kicker below drops empty
  // parts: kind "A" with model "M" gives "A / M", and without a model just "A".
  const kind = promptLibraryTaxonomyLabels(item)[0] ?? categoryLabel;
  const author = authorLabel(item);
  const interactions = interactionCount(item);
  // The title opens the case as the picture does, so it is taken out of the tab order. The count
  // is an empty string when nobody has reacted, which leaves its whole element out.
  return html`<article
    class="picture-card"
    style=${style ?? nothing}
    data-media=${mediaType}
    data-slug=${slug}
    @pointerenter=${playPromptCorvantaExploreVideo}
    @pointerleave=${cleanupPromptCorvantaExploreMedia}
  >
    ${pictureCard({
      media: cardMedia(studio, item),
      openLabel: t("view", { title }),
      open,
      ...(mediaType === "video" && { cue: "player-play" }),
      actions: html`${remixButton(studio, item)} ${favouriteButton(studio, slug)}`,
      kicker: [kind, recommendedModels[0]].filter(Boolean).join(" / "),
      title: html`<button type="button" tabindex="-1" @click=${open}>${title}</button>`,
      foot: html`${
        sourceAddress(item)
          ? html`<button type="button" data-tooltip=${t("openSource")} @click=${() => openSourcePage(studio, item)}>
              ${author}
            </button>`
          : html`<span>${author}</span>`
      }
        ${interactions ? html`<span aria-label=${t("interactions", { count: interactions })}>${interactions}</span>` : nothing}`,
    })}
  </article>`;
}

/** With `isWorded` it is the accent button of the case's dialog. */
export function remixButton(studio: ImageStudio, item: PromptLibraryCase, isWorded = false): TemplateResult {
  // Read anew at each drawing: the label changes only once something draws the button again after
  // the set has changed.
  const isBusy = studio.library.casesUnderWay.has(item.slug);
  const label = t(isBusy ? "readingPrompt" : "remix");
  // The worded form shows its label as text and so needs no tooltip; the icon form has only the
  // tooltip and the `aria-label` to explain it.
  return html`<button
    type="button"
    class=${isWorded ? "button primary" : "icon-button small"}
    aria-label=${label}
    aria-busy=${isBusy}
    data-tooltip=${isWorded ? nothing : label}
    @click=${() => void handlePromptCorvantaCaseAction(studio, item)}
  >
    ${icon(isWorded ? "sparkles" : "wand")}${isWorded ? label : nothing}
  </button>`;
}
