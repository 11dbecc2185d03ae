// The viewer that steps through the finished images of a gallery.

import { render as draw, html, nothing, type TemplateResult } from "lit-html";
import { displayNameForPath } from "../../../shared/paths.ts";
import type { GalleryItem } from "../../../shared/session/message-block.ts";
import { createModal } from "../../controls/floating/modal.ts";
import { showToast } from "../../shell/notices.ts";
import type { ImageLightbox } from "../../shell/state/conversation.ts";
import { state } from "../../shell/state.ts";
import { defineTexts } from "../../texts/texts.ts";
import { element } from "../element.ts";
import { completedGalleryItems, findGalleryBlock } from "./galleries.ts";
import { applyLightboxImageFit } from "./lightbox-fit.ts";
import { hydrateLocalImageElement, isRemoteImagePreviewSource } from "./local-image.ts";

const t = defineTexts({
  preview: { "zh-CN": "图片预览", "en-US": "Image preview" },
  nothingToPreview: { "zh-CN": "暂无可预览的图片", "en-US": "There is no picture to preview yet" },
  download: { "zh-CN": "下载", "en-US": "Download" },
  close: { "zh-CN": "关闭", "en-US": "Close" },
  previous: { "zh-CN": "上一张", "en-US": "Previous image" },
  next: { "zh-CN": "下一张", "en-US": "Next image" },
  zoomOut: { "zh-CN": "缩小", "en-US": "Zoom out" },
  zoomIn: { "zh-CN": "放大", "en-US": "Zoom in" },
});

const ZOOM_STEP = 0.12;
/**
 * The limits are relative to the fitted size, where 1 means the whole picture is visible and no
 * larger than its natural size.
 */
const LEAST_ZOOM = 0.1;
const MOST_ZOOM = 2;

/** Both outlive a render: reading a large picture again would cost tens of megabytes each time. */
let backdrop: HTMLDialogElement | undefined;
/**
 * The path tells which picture the element was made for, and so whether a render can use it again.
 */
let shown: { path: string; image: HTMLImageElement } | undefined;

/**
 * Any zoom that isn't a number, such as "fit", counts as 1, so the first step in from there gives
 * 1.12.
 */
const currentZoom = (): number => (typeof state.imageLightbox?.zoom === "number" ? state.imageLightbox.zoom : 1);

/**
 * Items that the viewer brought along win over a search of the thread. A gallery that can't be
 * found gives an empty list, on which the next render closes the viewer.
 */
export function imageLightboxCompletedItems({ items, galleryId }: ImageLightbox): GalleryItem[] {
  return items ?? completedGalleryItems(findGalleryBlock("image", galleryId) ?? { items: [] });
}

export function showImageLightbox(lightbox: ImageLightbox | null): void {
  state.imageLightbox = lightbox;
  renderImageLightbox();
}

/** Opens the viewer on results that belong to no gallery of the thread, such as those of the image studio. */
export function openPromptCorvantaImagePreview(results: GalleryItem[], initialIndex = 0): void {
  // A deep copy, so that later changes to the caller's results don't reach the open viewer.
  const items = structuredClone(completedGalleryItems({ items: results }));
  if (items.length === 0) {
    showToast(t("nothingToPreview"));
    return;
  }
  // The index is held within the completed results: 5 among three of them becomes 2.
  const index = Math.max(0, Math.min(initialIndex, items.length - 1));
  // The id matches no gallery and needn't, as `items` is set and nothing is looked up.
  showImageLightbox({ galleryId: `prompt-corvanta-preview-${Date.now()}`, index, zoom: "fit", items });
}

export function stepImageLightbox(direction: number): void {
  const lightbox = state.imageLightbox;
  // The index isn't clamped here. One beyond either end finds no item and closes the viewer; the
  // buttons avoid that by being disabled at the first and last picture.
  if (lightbox) showImageLightbox({ ...lightbox, index: lightbox.index + direction });
}

export function updateImageLightboxZoom(zoom: number): void {
  const lightbox = state.imageLightbox;
  // Every change of zoom passes through here: a step in from 1.96 would be 2.08 and becomes 2.
  if (lightbox) showImageLightbox({ ...lightbox, zoom: Math.min(Math.max(LEAST_ZOOM, zoom), MOST_ZOOM) });
}

export const zoomImageLightbox = (direction: number): void =>
  updateImageLightboxZoom(currentZoom() + direction * ZOOM_STEP);

/**
 * Brings the dialog in line with the state, and may run at any time. Without a lightbox, or with
 * an index that has no item, it closes; otherwise it opens the dialog or updates the one that is
 * open.
 */
export function renderImageLightbox(): void {
  const lightbox = state.imageLightbox;
  const items = lightbox ? imageLightboxCompletedItems(lightbox) : [];
  const item = lightbox && items[lightbox.index];
  if (!item) {
    closeLightbox();
    return;
  }

  // A change of zoom keeps the path and thus the loaded element. Another path gets an element of
  // its own, so a slow load of the previous picture can't end up in the new one.
  if (shown?.path !== item.path) {
    shown = { path: item.path, image: element("img", { alt: item.label || item.path, draggable: "false" }) };
    // Until the picture has loaded it has no natural size, and fitting does nothing.
    shown.image.addEventListener("load", fitShownImage);
    void hydrateLocalImageElement(shown.image, item.path);
  }
  backdrop ??= createBackdrop();
  draw(viewer(item, shown.image, lightbox.index, items.length), backdrop);
  // The content is drawn first because `showModal` looks for the `autofocus` button when it opens.
  // Fitting comes last, since the stage of a closed dialog has no size to measure.
  if (!backdrop.open) backdrop.showModal();
  fitShownImage();
}

function createBackdrop(): HTMLDialogElement {
  const dialog = createModal("image-lightbox-backdrop", closeLightbox);
  dialog.ariaLabel = t("preview");
  new ResizeObserver(fitShownImage).observe(dialog);
  // `showModal` throws for a dialog outside the document, so it is attached before it is returned.
  return document.body.appendChild(dialog);
}

function closeLightbox(): void {
  // Clearing the state keeps the next render from opening the viewer again. This also runs when
  // nothing is open, as each render without an item ends here.
  state.imageLightbox = null;
  // Closing gives the focus back to where it was.
  backdrop?.close();
  backdrop?.remove();
  // The next opening builds a new dialog and loads its picture anew; letting go of both frees the
  // picture in the meantime.
  backdrop = undefined;
  shown = undefined;
}

/** Reads the zoom anew, which may have changed while the picture loaded. */
function fitShownImage(): void {
  // The parent is the stage, which the picture has only once it is drawn. A late load of an
  // earlier picture merely fits the present one again.
  if (shown?.image.parentElement) applyLightboxImageFit(shown.image.parentElement, shown.image, currentZoom());
}

/**
 * The picture is passed in as a node, and lit-html leaves it in place as long as the same one
 * comes again, so a new zoom updates only the label and the attributes around it.
 */
function viewer(item: GalleryItem, image: HTMLImageElement, index: number, count: number): TemplateResult {
  return html`<div class="image-lightbox">
    <header>
      <strong>${item.label || displayNameForPath(item.path)}</strong>
      ${downloadButton(item)}
      <button type="button" class="button quiet" data-image-lightbox-close="true" autofocus>${t("close")}</button>
    </header>
    <button type="button" class="icon-button" data-image-lightbox-step="-1" aria-label=${t("previous")} ?disabled=${index <= 0}>‹</button>
    <div class="image-lightbox-stage">${image}</div>
    <button type="button" class="icon-button" data-image-lightbox-step="1" aria-label=${t("next")} ?disabled=${index >= count - 1}>›</button>
    <footer>
      <button type="button" class="icon-button" data-image-lightbox-zoom="-1" aria-label=${t("zoomOut")}>−</button>
      <output data-image-lightbox-zoom-label="true">${Math.round(currentZoom() * 100)}%</output>
      <button type="button" class="icon-button" data-image-lightbox-zoom="1" aria-label=${t("zoomIn")}>+</button>
    </footer>
  </div>`;
}

/**
 * A studio's result is saved under a suggested name, from its task id or else its own id: without
 * a task, item "a1" becomes "a1.png". This is decided first, so such a result has its button even
 * when its path is remote.
 */
function downloadButton({ id, path, promptCorvanta }: GalleryItem): TemplateResult | typeof nothing {
  if (promptCorvanta) {
    return html`<button
      type="button"
      class="button"
      data-image-lightbox-save=${path}
      data-image-lightbox-suggested-name="${promptCorvanta.taskId ?? id}.png"
    >${t("download")}</button>`;
  }
  if (isRemoteImagePreviewSource(path)) return nothing;
  return html`<button type="button" class="button" data-image-lightbox-download=${path}>${t("download")}</button>`;
}
