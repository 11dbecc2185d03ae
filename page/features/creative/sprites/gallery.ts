/*
 * Shows a card for each item in `sprites.gallery`, which the code that orders sheets fills. A card
 * gives the reason of a failure, the progress of a sheet that is on its way, or the finished
 * picture with buttons to preview and download it.
 */
import { html, type TemplateResult } from "lit-html";
import { displayNameForPath } from "../../../../shared/paths.ts";
import type { GalleryItem } from "../../../../shared/session/message-block.ts";
import { errorReason } from "../../../../shared/text/error-message.ts";
import { progressBar } from "../../../controls/content/progress.ts";
import { icon } from "../../../controls/icon.ts";
import { localPicture } from "../../prompt-studio/results/local-picture.ts";
import { downloadDataUrl } from "../pictures/download.ts";
import type { Sprites } from "./sprites.ts";
import { t } from "./texts.ts";

/** The sheet of the last run. */
export function renderGallery(sprites: Sprites): TemplateResult {
  return html`<div id="sprite-animate-gallery">
    ${sprites.gallery.map(
      (item) => html`<article class="sprite-result-card status-${item.status}">${card(sprites, item)}</article>`,
    )}
  </div>`;
}

/**
 * The failure has to be looked for first: a failed item may have an empty path, and the next check
 * would show it as still running.
 */
function card(sprites: Sprites, { status, path, label = "", error }: GalleryItem): TemplateResult {
  if (status === "failed") {
    return html`${icon("alert-circle")}<p>${t("tileFailed", { reason: error || t("unknownReason") })}</p>`;
  }
  // A completed item without a path also counts as running, since there is no picture to show or
  // download yet.
  if (status !== "completed" || !path) {
    const title = label ? t("tileRunning", { name: label }) : t("tileRunningUnnamed");
    return html`<p><b>${title}</b><span>${t("tileNote")}</span>${progressBar(title)}</p>`;
  }
  // The preview gets this name as its label, from which the names of its exported files are made.
  const name = label || displayNameForPath(path);
  return html`<span class="picture">${localPicture(sprites.page.thumbnailAddress, path, label || t("sheet"))}</span>
    <p><b>${name}</b></p>
    <button type="button" class="button small" @click=${() => void sprites.openPreview(path, name)}>
      ${icon("player-play")} ${t("preview")}
    </button>
    <button type="button" class="button small" @click=${() => void download(sprites, path, label)}>
      ${icon("download")} PNG
    </button>`;
}

/**
 * `fail` is taken off the instance and called by itself, so it mustn't depend on a `this` from the
 * call.
 */
async function download({ page, fail }: Sprites, path: string, label: string): Promise<void> {
  try {
    downloadDataUrl(await page.pictureAddress(path), label || "sprite-sheet.png");
  } catch (error) {
    fail("downloadFailed", { reason: errorReason(error) });
  }
}
