import type { ImageToUiSelection } from "../../../../shared/image-to-ui/documents.ts";

export interface Point {
  x: number;
  y: number;
}

/** The whole pixels between two corners, which are shares of the picture; undefined if there are none. */
export function regionOf(
  from: Point,
  to: Point,
  { width, height }: { width: number; height: number },
): ImageToUiSelection["rect"] | undefined {
  const rect = {
    x: Math.round(Math.min(from.x, to.x) * width),
    y: Math.round(Math.min(from.y, to.y) * height),
    width: Math.floor(Math.abs(from.x - to.x) * width),
    height: Math.floor(Math.abs(from.y - to.y) * height),
  };
  // Rounding the corner up and the size down could still pass the edge by a pixel.
  rect.width = Math.min(rect.width, width - rect.x);
  rect.height = Math.min(rect.height, height - rect.y);
  return rect.width >= 1 && rect.height >= 1 ? rect : undefined;
}
