/*
 * Turns gallery and image blocks into elements appended to the message's container. A gallery
 * draws only a window of its items, whose start is kept in the shared state by gallery id, so it
 * survives a new render. Paging merely changes that start, and the next render clamps it and
 * writes it back. Pictures are put in place at once and get their content later.
 */
import type { GalleryItem, MessageBlock } from "../../../shared/session/message-block.ts";
import { state } from "../../shell/state.ts";
import { button, element } from "../element.ts";
import { adjustButton, failureLine, type GalleryBlock, galleryItems, isFinished, shimmer } from "./galleries.ts";
import { hydrateLocalImageElement } from "./local-image.ts";
import { t } from "./texts.ts";

const WINDOW_SIZE = 4;

/** Shows four items at a time, however many the gallery has. */
export function renderImageGalleryBlock(container: Element, block: GalleryBlock): void {
  const { galleryId } = block;
  const items = galleryItems(block);
  // The last window is always full when there are enough items: with 10, the start goes no further
  // than 6. Paging forward from 4 asks for 8 and gets 6, while fewer than five items always give
  // 0.
  const lastStart = Math.max(0, items.length - WINDOW_SIZE);
  const startIndex = Math.max(0, Math.min(lastStart, state.imageGalleryView[galleryId]?.startIndex ?? 0));
  state.imageGalleryView[galleryId] = { startIndex };

  // The viewer steps through finished items only, so a thumbnail carries its index among those,
  // not its place in the gallery. With completed, failed, completed, the third tile gets index 1.
  // `indexOf` compares by identity, which works because both lists hold the same objects.
  const finished = items.filter(isFinished);
  const tiles = items
    .slice(startIndex, startIndex + WINDOW_SIZE)
    .map((item) =>
      element(
        "div",
        `image-gallery-tile status-${item.status}`,
        isFinished(item) ? thumbnail(galleryId, item, finished.indexOf(item)) : placeholder(item),
        adjustButton(item, { "data-image-gallery-adjust": item.id, "data-image-gallery-id": galleryId }),
      ),
    );
  // A start above 0 is possible only with more than four items, so there is a last tile to carry
  // the pager.
  if (lastStart > 0) tiles.at(-1)?.append(paging(galleryId, startIndex, lastStart));
  const attributes = { class: "message-block block-image-gallery", "data-image-gallery": galleryId };
  // A gallery of the agent's is told in words above it; a studio's stands alone.
  const failures = items.flatMap(({ status, error, promptCorvanta }) =>
    status === "failed" && error && promptCorvanta ? failureLine(error) : [],
  );
  // The failure lines are taken from all items, also from those outside the window.
  container.append(element("section", attributes, element("div", "image-gallery-grid", ...tiles), ...failures));
}

/** Moves a gallery by one window; its next render keeps it within its items. */
export function pageImageGallery(galleryId: string, direction: number): void {
  const startIndex = (state.imageGalleryView[galleryId]?.startIndex ?? 0) + direction * WINDOW_SIZE;
  state.imageGalleryView[galleryId] = { startIndex };
}

export function renderImageBlock(container: Element, { path, label }: Extract<MessageBlock, { kind: "image" }>): void {
  container.append(button({ class: "message-block block-image", "data-message-image": path }, picture(path, label)));
}

function picture(path: string, label: string | undefined): HTMLImageElement {
  // An empty label falls back to the path as well, hence `||`.
  const image = element("img", { alt: label || path, draggable: "false" });
  void hydrateLocalImageElement(image, path);
  return image;
}

function thumbnail(galleryId: string, { path, label }: GalleryItem, index: number): HTMLElement {
  const attributes = { "data-image-gallery-open": galleryId, "data-image-gallery-index": String(index) };
  return button({ class: "image-gallery-thumbnail", ...attributes }, picture(path, label));
}

/**
 * Whatever is neither generating nor queued reads as failed, including a completed item that has
 * no path.
 */
function placeholder({ status }: GalleryItem): HTMLElement {
  if (status === "generating") return shimmer(t("generating"));
  return element("p", {}, t(status === "queued" ? "queued" : "failed"));
}

function paging(galleryId: string, start: number, lastStart: number): HTMLElement {
  const pager = (direction: string, label: string, disabled: boolean, sign: string) => {
    const marks = { "data-image-gallery-nav": galleryId, "data-image-gallery-direction": direction };
    return button({ class: "icon-button small", ...marks, "aria-label": label, disabled }, sign);
  };
  // The number counts the items after the window: with 10 items and a start of 4, it is 6 - 4 = 2.
  return element(
    "div",
    "image-gallery-paging",
    element("span", { "aria-hidden": "true" }, `▧ ${lastStart - start}`),
    pager("-1", t("earlier"), start === 0, "‹"),
    pager("1", t("later"), start >= lastStart, "›"),
  );
}
