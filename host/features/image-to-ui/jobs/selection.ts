/*
 * Validates a rectangle that was drawn on a page's capture and returns it together with a hash of
 * the page's HTML. The numbers of viewport and rectangle are read first, then compared with the
 * known capture sizes and with each other; any failure is the same invalid_request. A later
 * comparison of hashes can tell whether the HTML is still the one that was drawn on.
 */
import { createHash } from "node:crypto";
import type { ImageToUiSelection } from "../../../../shared/image-to-ui/documents.ts";
import { IMAGE_TO_UI_VIEWPORTS } from "../../../../shared/image-to-ui/limits.ts";
import { isRecord } from "../../../../shared/rules.ts";
import { ImageToUiError } from "../failure.ts";

/** The same for a page's capture and for what is drawn on it. */
export const imageToUiContentHash = (html: string): string => createHash("sha256").update(html).digest("hex");

/** Ties a rectangle that was drawn on a capture to the page that it shows. */
export function bindImageToUiSelection(
  request: Omit<ImageToUiSelection, "contentHash">,
  html: string,
): ImageToUiSelection {
  const { documentId, revisionId, viewport, rect } = request;
  const { width, height } = numbers(viewport, ["width", "height"]);
  const area = numbers(rect, ["x", "y", "width", "height"]);
  // Width and height must match one listed size together; a mix of two sizes is refused.
  const isCaptured = IMAGE_TO_UI_VIEWPORTS.some((size) => size.width === width && size.height === height);
  const isInside =
    area.x >= 0 &&
    area.y >= 0 &&
    area.width >= 1 &&
    area.height >= 1 &&
    area.x + area.width <= width &&
    area.y + area.height <= height;
  if (!isCaptured || !isInside) throw new ImageToUiError("invalid_request", "Invalid selection");
  // Viewport and rectangle are built anew from the checked numbers, so extra properties of the
  // request don't travel on.
  return { documentId, revisionId, viewport: { width, height }, rect: area, contentHash: imageToUiContentHash(html) };
}

function numbers<Key extends string>(value: unknown, keys: readonly Key[]): Record<Key, number> {
  const read = (key: Key) => {
    const number = isRecord(value) ? value[key] : undefined;
    // Number.isFinite doesn't convert, so the text "300" is refused just like NaN, Infinity or a
    // missing key.
    if (!Number.isFinite(number)) throw new ImageToUiError("invalid_request", "Invalid selection");
    return [key, number as number];
  };
  return Object.fromEntries(keys.map(read)) as Record<Key, number>;
}
