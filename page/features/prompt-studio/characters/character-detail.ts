// A character's portrait and story, and the ways to use it.
import { html, render } from "lit-html";
import {
  type PromptCorvantaCharacter,
  promptCorvantaCharacterThumbnailUrl,
} from "../../../../shared/media/characters/catalog.ts";
import { isConfigured } from "../../../../shared/media/origins.ts";
import { createModal, showModalOnce } from "../../../controls/floating/modal.ts";
import { closeButton } from "../../../controls/panels/panel-head.ts";
import { favouriteButton } from "../library/favourite-button.ts";
import { type ImageStudio, updateLibrary } from "../studio/image-studio.ts";
import { characterInUserLanguage } from "./character-catalogue.ts";
import { t } from "./texts.ts";
import { usePromptCorvantaCharacterImage, usePromptCorvantaCharacterVideo } from "./use-character.ts";
import "./characters.css";

/**
 * What `studio.characterDetail` holds while a detail is open, so that other code can redraw or
 * close it.
 */
export interface CharacterDetail {
  render(): void;
  close(): void;
}

type Media = "image" | "video";

/**
 * Both resolve to whether the character was added; a rejection is shown as `unreadable`.
 */
const use = { image: usePromptCorvantaCharacterImage, video: usePromptCorvantaCharacterVideo };

/** Also says in `expandedSlug` whose detail is open. */
export function openPromptCorvantaCharacterDetail(studio: ImageStudio, character: PromptCorvantaCharacter): void {
  // An older detail is closed first. Its close event fires only later, when the new detail is
  // already registered.
  studio.characterDetail?.close();
  const { id, slug, name, gender, age, nationality, occupation, bio, appearance, imageUrl } =
    characterInUserLanguage(character);
  // Remembered before the dialog takes the focus. If this element has left the page by the time
  // the dialog closes, the selected tab gets the focus instead.
  const opener = document.activeElement;
  const drawing = promptCorvantaCharacterThumbnailUrl(id);
  const facts = [gender, age === null ? "" : t("age", { age }), nationality, occupation];
  let busy: Media | undefined;
  let status = "";

  const dialog = createModal("dialog character-detail", () => dialog.close());
  dialog.ariaLabel = name;

  // Marks the dialog busy before waiting, so no second use can start. Closing the dialog doesn't
  // stop the use; its result is then just not drawn.
  async function add(media: Media): Promise<void> {
    busy = media;
    status = t("preparing");
    draw();
    status = await use[media](studio, character).then(
      (isAdded) => t(isAdded ? "added" : "refused"),
      () => t("unreadable"),
    );
    busy = undefined;
    if (dialog.open) draw();
  }

  // The pressed button stays enabled but ignores clicks while busy; only the other one is
  // disabled.
  const useButton = (media: Media) =>
    html`<button
      type="button"
      class=${media === "image" ? "button primary" : "button"}
      aria-busy=${busy === media}
      ?disabled=${busy !== undefined && busy !== media}
      @click=${() => void (busy ?? add(media))}
    >
      ${t(media === "image" ? "useImage" : "useVideo")}
    </button>`;

  function draw(): void {
    dialog.ariaBusy = String(busy !== undefined);
    render(
      html`<img
          src=${isConfigured("portraits") ? imageUrl : drawing}
          alt=${name}
          referrerpolicy="no-referrer"
          @error=${showDrawing}
        />
        <div class="character-detail-text">
          <header>
            <h2>${name}</h2>
            ${closeButton(t("close"), () => dialog.close())}
          </header>
          <p class="character-facts">${facts.filter(Boolean).join(" · ")}</p>
          <p>${bio}</p>
          <p>${appearance}</p>
          <p class="character-note">${t("note")}</p>
          <div class="character-actions">
            ${favouriteButton(studio, slug, true)} ${useButton("video")} ${useButton("image")}
          </div>
          <p role="status">${status}</p>
        </div>`,
      dialog,
    );
  }

  // Replaces a portrait that fails to load with the drawing. The comparison ends it there: if the
  // drawing fails too, setting it again would repeat the error. Later draws keep the drawing, as
  // lit-html leaves an attribute alone while its bound value is the same.
  function showDrawing({ target }: Event): void {
    const image = target as HTMLImageElement;
    if (image.getAttribute("src") !== drawing) image.src = drawing;
  }

  const detail: CharacterDetail = { render: draw, close: () => dialog.close() };
  dialog.addEventListener("close", () => {
    // When another detail has replaced this one, `expandedSlug` already names the new character
    // and must not be reset.
    if (studio.characterDetail !== detail) return;
    studio.characterDetail = undefined;
    updateLibrary(studio, { expandedSlug: null });
    // Its card may have left the favourites meanwhile.
    if (!opener?.isConnected)
      studio.elements.libraryView.querySelector<HTMLElement>('[role="tab"][aria-selected="true"]')?.focus();
  });
  studio.characterDetail = detail;
  updateLibrary(studio, { expandedSlug: slug });
  // Drawn before it is shown, since the close button that takes the focus exists only after the
  // draw.
  draw();
  showModalOnce(dialog);
  dialog.querySelector<HTMLElement>(".close")?.focus({ preventScroll: true });
}
