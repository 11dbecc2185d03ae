/*
 * Finds what lies under the pointer in the slicer: a resize handle, a box or bare picture. Boxes
 * are converted to canvas pixels before comparing, so the reach of a handle is the same at any
 * zoom.
 */
import { isPointInside, type Point, type Rectangle } from "../raster/rectangle.ts";
import type { SlicerBox } from "./boxes.ts";
import type { PicturePlace } from "./picture-place.ts";

export type Handle = "nw" | "n" | "ne" | "e" | "se" | "s" | "sw" | "w";

/**
 * Counted from the centre to each side, so a handle can be caught in a square 12 wide, a little
 * more than is drawn.
 */
const HANDLE_REACH = 6;

/** The corners of a rectangle and the middles of its edges. */
export function handlePoints({ x, y, width, height }: Rectangle): [Handle, Point][] {
  const [middle, right, centre, bottom] = [x + width / 2, x + width, y + height / 2, y + height];
  return [
    ["nw", { x, y }],
    ["n", { x: middle, y }],
    ["ne", { x: right, y }],
    ["e", { x: right, y: centre }],
    ["se", { x: right, y: bottom }],
    ["s", { x: middle, y: bottom }],
    ["sw", { x, y: bottom }],
    ["w", { x, y: centre }],
  ];
}

/** Only selected boxes show their handles. */
export function hitHandle(boxes: readonly SlicerBox[], place: PicturePlace, point: Point) {
  // Goes from the topmost box down, since later boxes lie above. In a tiny box several handles
  // overlap, and the first in the order of `handlePoints` wins.
  for (const box of boxes.toReversed()) {
    if (!box.selected) continue;
    const hit = handlePoints(place.onCanvas(box)).find(
      ([, { x, y }]) => Math.abs(x - point.x) <= HANDLE_REACH && Math.abs(y - point.y) <= HANDLE_REACH,
    );
    if (hit) return { box, handle: hit[0] };
  }
  return undefined;
}

export const hitBox = (boxes: readonly SlicerBox[], place: PicturePlace, point: Point): SlicerBox | undefined =>
  boxes.findLast((box) => isPointInside(point, place.onCanvas(box)));

export function cursorAt(boxes: readonly SlicerBox[], place: PicturePlace, point: Point): string {
  // Handles go first: their points lie on the box's edge, which `hitBox` would also accept.
  if (hitHandle(boxes, place, point)) return "nwse-resize";
  return hitBox(boxes, place, point) ? "move" : "crosshair";
}
