import { html, type TemplateResult } from "lit-html";
import {
  type PromptCorvantaCharacter,
  promptCorvantaCharacterThumbnailUrl,
} from "../../../../shared/media/characters/catalog.ts";
import { favouriteButton } from "../library/favourite-button.ts";
import { thumbnail } from "../references/picker/thumbnail-queue.ts";
import type { ImageStudio } from "../studio/image-studio.ts";
import { openPromptCorvantaCharacterDetail } from "./character-detail.ts";
import { t } from "./texts.ts";

export function createCharacterLibraryCard(studio: ImageStudio, character: PromptCorvantaCharacter): TemplateResult {
  const { id, slug, name, gender, age, occupation } = character;
  const facts = [gender, age === null ? "" : t("age", { age }), occupation].filter(Boolean).join(" · ");
  return html`<article class="character-card">
    <button
      type="button"
      aria-label=${t("view", { name })}
      @click=${() => openPromptCorvantaCharacterDetail(studio, character)}
    >
      <span class="character-portrait">
        <img
          alt=${name}
          decoding="async"
          referrerpolicy="no-referrer"
          ${thumbnail(promptCorvantaCharacterThumbnailUrl(id))}
        />
        <span>${t("noPreview")}</span>
      </span>
      <strong>${name}</strong>
      <span>${facts}</span>
    </button>
    ${favouriteButton(studio, slug)}
  </article>`;
}
