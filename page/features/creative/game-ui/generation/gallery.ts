/*
 * Renders the drop zone for the reference picture and the grid of results. Both are drawn afresh
 * from the GameUi state and lead back into it: files dropped or a result chosen become the
 * reference, and a picture can be opened in the slicer. Each gallery item takes one of three
 * forms, failed, generating or completed, and only a completed one with a path offers actions.
 */
import { html, type TemplateResult } from "lit-html";
import { repeat } from "lit-html/directives/repeat.js";
import { displayNameForPath } from "../../../../../shared/paths.ts";
import type { GalleryItem } from "../../../../../shared/session/message-block.ts";
import { errorReason } from "../../../../../shared/text/error-message.ts";
import { icon } from "../../../../controls/icon.ts";
import { resultFrame, resultFrameStyle } from "../../../prompt-studio/look/result-frame.ts";
import { iconAction } from "../../../prompt-studio/look/task-card.ts";
import { localPicture } from "../../../prompt-studio/results/local-picture.ts";
import { downloadDataUrl } from "../../pictures/download.ts";
import { dropZone } from "../../pictures/drop-zone.ts";
import type { GameUi } from "../game-ui.ts";
import { t } from "../texts.ts";
import { selectReferenceFromFiles, setReferenceImage } from "./reference.ts";

/** As large as a tile gets. */
const TILE_EDGE = 1_024;

/**
 * An empty source means no reference. The zone then shows the hint, otherwise the thumbnail with a
 * button for slicing, and the mode decides whether the caption says it is the reference or becomes
 * one.
 */
export function referenceDrop(gameUi: GameUi, pick: () => void): TemplateResult {
  const { source, form } = gameUi;
  const name = displayNameForPath(source);
  const cut = (event: Event) => {
    // The zone itself would open the file picker.
    event.stopPropagation();
    void gameUi.openSliceCanvas(source);
  };
  return dropZone({
    id: "game-ui-drop-zone",
    label: t("pickReference"),
    hasSource: source !== "",
    take: (files) => void selectReferenceFromFiles(gameUi, files),
    pick,
    content: source
      ? html`<span class="picture">${localPicture(gameUi.page.thumbnailAddress, source, name)}</span>
          <p><b>${name}</b><span>${t(form.mode === "edit" ? "isReference" : "becomesReference")}</span></p>
          <button type="button" class="button" @click=${cut}>${icon("slice")} ${t("sliceThis")}</button>`
      : html`${icon("photo-plus")}
          <p><b>${t("dropHere")}</b><span>${t("dropHint")}</span></p>`,
  });
}

export function renderGameUiGallery(gameUi: GameUi): TemplateResult {
  if (gameUi.gallery.length === 0) return html`<p class="gallery-empty">${t("noResults")}</p>`;
  // Keyed by id, so a tile's elements stay with their item when the list changes.
  return html`<div class="result-grid">
    ${repeat(
      gameUi.gallery,
      ({ id }) => id,
      (item) =>
        html`<article class="result-frame status-${item.status}" style=${resultFrameStyle(gameUi.orderedSize)}>
          ${tile(gameUi, item)}
        </article>`,
    )}
  </div>`;
}

function tile(gameUi: GameUi, item: GalleryItem): TemplateResult {
  const { status, path, label = "", error } = item;
  // The size of the order shown, not the one in the form: choosing another size afterwards must
  // not reshape these tiles.
  const ratio = gameUi.orderedSize;
  if (status === "failed") {
    // An empty error text also falls back to the general wording.
    return resultFrame({ state: "failed", ratio, text: t("failedItem", { reason: error || t("unknownError") }) });
  }
  // Pending items carry an empty path. The check also narrows path to a string for the code below.
  if (status !== "completed" || !path) {
    return resultFrame({ state: "generating", ratio, text: t("generating"), since: gameUi.orderedAt });
  }
  // The thumbnail is asked for at tile size, while download fetches the address of the picture
  // itself.
  return resultFrame({
    state: "completed",
    ratio,
    text: label || displayNameForPath(path),
    media: localPicture((file) => gameUi.page.thumbnailAddress(file, TILE_EDGE), path, label || "generated"),
    actions: [
      iconAction({ label: t("download"), icon: "download", run: () => void download(gameUi, path, label) }),
      iconAction({ label: t("asReference"), icon: "photo-plus", run: () => setReferenceImage(gameUi, path) }),
      html`<button type="button" class="button quiet small" @click=${() => void gameUi.openSliceCanvas(path)}>
        ${icon("slice")} ${t("slice")}
      </button>`,
    ],
  });
}

/**
 * fail can be taken out of the object because it is an arrow function and keeps its this; a plain
 * method such as tell could not. Errors are caught here since the click handler drops the promise.
 */
async function download({ page, fail }: GameUi, path: string, label: string): Promise<void> {
  try {
    downloadDataUrl(await page.pictureAddress(path), label || "image.png");
  } catch (error) {
    fail("downloadFailed", { reason: errorReason(error) });
  }
}
