// Every step of a drag starts from the boxes as they were when it began, so a box that was cut at an edge regains its size.
import { cropRectToNatural, type Point, type Rectangle, spannedBy } from "../raster/rectangle.ts";
import { type SlicerBox, visibleSize } from "./boxes.ts";
import type { Handle } from "./hit-test.ts";

interface DragBase {
  pointerId: number;
  /** On the canvas, and in the picture. */
  start: Point;
  pictureStart: Point;
  snapshot: ReadonlyMap<string, SlicerBox>;
}

export type Drag = DragBase &
  ({ mode: "create" | "marquee"; end: Point } | { mode: "move" } | { mode: "resize"; boxId: string; handle: Handle });

interface Size {
  width: number;
  height: number;
}

export function moveBoxes(boxes: readonly SlicerBox[], drag: Drag, to: Point, picture: Size): SlicerBox[] {
  return boxes.map((box) => {
    const before = drag.snapshot.get(box.id);
    if (!box.selected || !before) return box;
    const moved = { ...before, x: before.x + to.x - drag.pictureStart.x, y: before.y + to.y - drag.pictureStart.y };
    return { ...box, ...cropRectToNatural(moved, picture.width, picture.height) };
  });
}

/** Moves the edges that the handle names. Past the opposite edge the rectangle flips. */
export function applyResize(
  before: Rectangle,
  handle: Handle,
  to: Point,
  keepsRatio: boolean,
  picture: Size,
): Rectangle {
  const from = { x: before.x, y: before.y };
  const end = { x: before.x + before.width, y: before.y + before.height };
  if (handle.includes("w")) from.x = to.x;
  if (handle.includes("e")) end.x = to.x;
  if (handle.includes("n")) from.y = to.y;
  if (handle.includes("s")) end.y = to.y;
  const rect = spannedBy(from, end);
  if (keepsRatio && before.width > 0 && before.height > 0) {
    const ratio = before.width / before.height;
    if (rect.width / Math.max(1, rect.height) > ratio) rect.width = rect.height * ratio;
    else rect.height = rect.width / ratio;
  }
  return visibleSize(cropRectToNatural(rect, picture.width, picture.height));
}
