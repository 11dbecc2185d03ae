/*
 * Finds the corner handle under the pointer and works out the item that dragging it gives. Both
 * steps start from itemRect, so they follow the size on the board, not that of the picture.
 * Nothing is changed in place: scaleItem returns a new item.
 */
import type { Point } from "../raster/rectangle.ts";
import { itemRect, type WorkbenchItem } from "./items.ts";

export type Corner = "nw" | "ne" | "sw" | "se";

/** In pixels of the screen, whatever the zoom. */
export const HANDLE_SCREEN_SIZE = 10;
const HANDLE_HIT_SCREEN_SIZE = 12;
/** In units of the board. */
const MIN_ITEM_SIZE = 8;

export function cornersOf(item: WorkbenchItem): [Corner, Point][] {
  const { x, y, width, height } = itemRect(item);
  return [
    ["nw", { x, y }],
    ["ne", { x: x + width, y }],
    ["sw", { x, y: y + height }],
    ["se", { x: x + width, y: y + height }],
  ];
}

export function hitHandle(selected: readonly WorkbenchItem[], point: Point, zoom: number) {
  // The reach counts to each side of the corner, so at zoom 2 it is 6 units either way, more than
  // the drawn handle covers.
  const reach = HANDLE_HIT_SCREEN_SIZE / zoom;
  // Where handles coincide, the item later in the list wins.
  for (const item of selected.toReversed()) {
    const hit = cornersOf(item).find(
      ([, { x, y }]) => Math.abs(x - point.x) <= reach && Math.abs(y - point.y) <= reach,
    );
    if (hit) return { item, handle: hit[0] };
  }
  return undefined;
}

/** Moves the edges that meet in a corner; the opposite corner stays where it is. */
export function scaleItem(before: WorkbenchItem, handle: Corner, pointer: Point): WorkbenchItem {
  const rect = itemRect(before);
  const right = rect.x + rect.width;
  const bottom = rect.y + rect.height;
  if (handle.includes("e")) rect.width = Math.max(MIN_ITEM_SIZE, pointer.x - rect.x);
  if (handle.includes("s")) rect.height = Math.max(MIN_ITEM_SIZE, pointer.y - rect.y);
  if (handle.includes("w")) {
    // The limit is set on x to keep the right edge fixed: with right at 150 and the pointer at
    // 148, x becomes 142 and the width 8.
    rect.x = Math.min(pointer.x, right - MIN_ITEM_SIZE);
    rect.width = right - rect.x;
  }
  if (handle.includes("n")) {
    rect.y = Math.min(pointer.y, bottom - MIN_ITEM_SIZE);
    rect.height = bottom - rect.y;
  }
  return { ...before, x: rect.x, y: rect.y, scaleX: rect.width / before.width, scaleY: rect.height / before.height };
}
