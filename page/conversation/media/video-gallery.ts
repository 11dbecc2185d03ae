/*
 * Draws a video gallery block as one section with a tile for each of its items. What a tile holds
 * follows from the item's status: a line of text or a shimmer while the film is still open, a
 * failure with an adjust button, or a player with its actions. The buttons carry their ids and
 * paths in data attributes, and no click handler is attached here.
 */
import type { GalleryItem } from "../../../shared/session/message-block.ts";
import { button, element } from "../element.ts";
import {
  adjustButton,
  failureLine,
  type GalleryBlock,
  galleryItems,
  isFinished,
  shimmer,
  waitsForItsAccount,
} from "./galleries.ts";
import { hydrateLocalVideoPreview } from "./local-video-preview.ts";
import { t } from "./texts.ts";

export function renderVideoGalleryBlock(container: Element, block: GalleryBlock): void {
  const tiles = galleryItems(block).map((item) =>
    element("div", `video-gallery-tile status-${item.status}`, ...tileContent(block.galleryId, item)),
  );
  const attributes = { class: "message-block block-video-gallery", "data-video-gallery": block.galleryId };
  container.append(element("section", attributes, ...tiles));
}

function tileContent(galleryId: string, item: GalleryItem): (HTMLElement | undefined)[] {
  const { id, path, label, status, error } = item;
  const isOpen = status === "generating" || status === "queued";
  // Comes before the two status checks because it covers both "generating" and "queued". Placed
  // after them, it would never be reached by an open item.
  if (isOpen && waitsForItsAccount(item)) return [element("p", {}, t("otherAccount"))];
  if (status === "generating") return [shimmer(t("generating"))];
  if (status === "queued") return [element("p", {}, t("queued"))];
  const adjust = adjustButton(item, { "data-video-gallery-adjust": id, "data-video-gallery-id": galleryId });
  if (!isFinished(item)) return [error ? failureLine(error) : element("p", {}, t("filmFailed")), adjust];

  const player = element("video", { controls: true, preload: "auto", playsinline: true });
  // Not awaited, so the tile is returned at once and its player is filled in later.
  void hydrateLocalVideoPreview(player, path, (film) => corvantaApi.prepareLocalVideoPreview(film));
  // An empty label falls back too, because of `||`: an item "f7" without a label is suggested as
  // "f7.mp4".
  const save = { "data-video-gallery-save": path, "data-video-gallery-suggested-name": label || `${id}.mp4` };
  const actions = element(
    "div",
    "video-gallery-actions",
    button({ class: "button small", ...save }, t("save")),
    button({ class: "button small", "data-video-gallery-reveal": path }, t("folder")),
    adjust,
  );
  return [player, actions];
}
