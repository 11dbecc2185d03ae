/*
 * Draws one character as a library card with picture, name, a line of facts and a favourite
 * button; opening it leads to the detail dialog.
 */
import { html, type TemplateResult } from "lit-html";
import {
  type PromptCorvantaCharacter,
  promptCorvantaCharacterThumbnailUrl,
} from "../../../../shared/media/characters/catalog.ts";
import { favouriteButton } from "../library/favourite-button.ts";
import { pictureCard } from "../look/picture-card.ts";
import { thumbnailImage } from "../references/picker/thumbnail-image.ts";
import type { ImageStudio } from "../studio/image-studio.ts";
import { characterInUserLanguage } from "./character-catalogue.ts";
import { openPromptCorvantaCharacterDetail } from "./character-detail.ts";
import { t } from "./texts.ts";

/**
 * Shows the texts in the user's language but hands the untranslated character to the detail, which
 * translates for itself. An unknown age gives an empty text, which is filtered out, so no stray
 * separator appears.
 */
export function createCharacterLibraryCard(studio: ImageStudio, character: PromptCorvantaCharacter): TemplateResult {
  const { id, slug, name, gender, age, occupation } = characterInUserLanguage(character);
  const facts = [gender, age === null ? "" : t("age", { age }), occupation];
  return html`<article class="picture-card">
    ${pictureCard({
      media: thumbnailImage(promptCorvantaCharacterThumbnailUrl(id), name),
      openLabel: t("view", { name }),
      open: () => openPromptCorvantaCharacterDetail(studio, character),
      actions: favouriteButton(studio, slug),
      title: name,
      foot: html`<span>${facts.filter(Boolean).join(" · ")}</span>`,
    })}
  </article>`;
}
