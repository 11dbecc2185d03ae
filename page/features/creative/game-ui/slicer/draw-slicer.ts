/*
 * Paints the slicer's canvas from scratch: the ground, the picture at its fitted place, the boxes
 * in list order and the selection frame on top. Boxes are kept in picture pixels and converted by
 * `place` just before drawing, while the marquee is used as it comes, in canvas pixels. `paint`
 * and `outline` do the actual drawing and put the opacity back to 1 after each use.
 */
import type { CanvasColours } from "../../canvas/canvas-colours.ts";
import { copyForWidth } from "../../canvas/reduced-copies.ts";
import type { Rectangle } from "../raster/rectangle.ts";
import type { SlicerBox } from "./boxes.ts";
import { handlePoints } from "./hit-test.ts";
import type { PicturePlace } from "./picture-place.ts";

const HANDLE_SIZE = 8;

export interface SlicerScene {
  picture: ImageBitmap;
  place: PicturePlace;
  boxes: readonly SlicerBox[];
  marquee: Rectangle | undefined;
}

export function drawSlicer(context: CanvasRenderingContext2D, colours: CanvasColours, scene: SlicerScene | undefined) {
  const { width, height } = context.canvas;
  context.fillStyle = colours["canvas-ground"];
  context.fillRect(0, 0, width, height);
  // Without a scene the cleared ground is what remains, so an old picture doesn't linger.
  if (!scene) return;
  const { picture, place, boxes, marquee } = scene;
  const { fit } = place;
  context.save();
  context.drawImage(copyForWidth(picture, fit.width), fit.x, fit.y, fit.width, fit.height);
  context.beginPath();
  context.rect(fit.x, fit.y, fit.width, fit.height);
  // From here on nothing reaches beyond the picture, so a handle on its edge shows only its inner
  // half. The clip would outlast this drawing if `restore` didn't end it.
  context.clip();
  for (const box of boxes) drawBox(context, colours, place.onCanvas(box), box.selected);
  if (marquee) {
    paint(context, marquee, colours["slice-pick"], 0.08);
    outline(context, marquee, colours["slice-pick"], 1, [4, 4]);
  }
  context.restore();
}

function drawBox(context: CanvasRenderingContext2D, colours: CanvasColours, rect: Rectangle, selected: boolean): void {
  if (!selected) {
    paint(context, rect, colours["slice-line"], 0.08);
    // A dark line alone would vanish on a dark picture.
    outline(context, rect, colours["canvas-handle"], 3, [], 0.5);
    // The thin line goes over the middle of the 3 wide one, which leaves a light rim of one pixel
    // on both sides. In reverse order it would be covered.
    outline(context, rect, colours["slice-line"], 1, [], 0.62);
    return;
  }
  paint(context, rect, colours["slice-pick"], 0.14);
  outline(context, rect, colours["slice-pick"], 2);
  for (const [, { x, y }] of handlePoints(rect)) {
    // Centres the square on its point: for x = 100 it runs from 96 to 104.
    const handle = { x: x - HANDLE_SIZE / 2, y: y - HANDLE_SIZE / 2, width: HANDLE_SIZE, height: HANDLE_SIZE };
    paint(context, handle, colours["canvas-handle"], 1);
    outline(context, handle, colours["slice-pick"], 2);
  }
}

function paint(context: CanvasRenderingContext2D, rect: Rectangle, colour: string, alpha: number): void {
  context.globalAlpha = alpha;
  context.fillStyle = colour;
  context.fillRect(rect.x, rect.y, rect.width, rect.height);
  context.globalAlpha = 1;
}

function outline(
  context: CanvasRenderingContext2D,
  rect: Rectangle,
  colour: string,
  width: number,
  dashes: number[] = [],
  alpha = 1,
): void {
  context.globalAlpha = alpha;
  context.strokeStyle = colour;
  context.lineWidth = width;
  // Set on every call, as a dash pattern stays with the context and would carry over to the next
  // solid line.
  context.setLineDash(dashes);
  context.strokeRect(rect.x, rect.y, rect.width, rect.height);
  context.globalAlpha = 1;
}
