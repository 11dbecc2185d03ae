/*
 * Paints one frame of the board from a scene that the caller hands over whole. Items are painted
 * in array order, and a selected one gets its frame and handles right after its picture, so items
 * later in the array can cover them. The marquee and the crop shade come last, above all items.
 * Once pan and zoom are applied, everything is measured in units of the board.
 */
import type { CanvasColours } from "../../canvas/canvas-colours.ts";
import { copyForWidth } from "../../canvas/reduced-copies.ts";
import type { Rectangle } from "../raster/rectangle.ts";
import type { ItemPictures } from "./item-pictures.ts";
import { itemRect, type WorkbenchItem } from "./items.ts";
import { cornersOf, HANDLE_SCREEN_SIZE } from "./scale-item.ts";
import type { Viewport } from "./viewport.ts";

export interface BoardScene {
  /**
   * Lowest first: drawBoard doesn't sort by z.
   */
  items: readonly WorkbenchItem[];
  selected: ReadonlySet<string>;
  pictures: ItemPictures;
  viewport: Viewport;
  marquee: Rectangle | undefined;
  crop: { item: WorkbenchItem; rect: Rectangle } | undefined;
}

/** Lines and handles keep their size on screen, so all of them are divided by the zoom. */
export function drawBoard(context: CanvasRenderingContext2D, colours: CanvasColours, scene: BoardScene): void {
  const { zoom, pan } = scene.viewport;
  const ratio = window.devicePixelRatio || 1;
  const { width, height } = context.canvas;
  // Replaces the transform of the last frame, so pan and zoom can't pile up. Pan is in CSS pixels
  // and therefore comes before the zoom.
  context.setTransform(ratio, 0, 0, ratio, 0, 0);
  context.clearRect(0, 0, width, height);
  context.translate(pan.x, pan.y);
  context.scale(zoom, zoom);
  // The visible part of the board: a canvas 1600 wide at ratio 2, zoom 2 and pan.x 100 shows 400
  // units from x = -50.
  const shown = { x: -pan.x / zoom, y: -pan.y / zoom, width: width / ratio / zoom, height: height / ratio / zoom };

  for (const item of scene.items) {
    const rect = itemRect(item);
    if (!overlap(rect, shown)) continue;
    // Asking is what starts the loading, so this comes after the overlap test: items out of view
    // cost nothing here.
    const picture = scene.pictures.of(item);
    if (picture) {
      context.drawImage(copyForWidth(picture, rect.width * zoom * ratio), rect.x, rect.y, rect.width, rect.height);
    } else {
      context.fillStyle = colours["canvas-placeholder"];
      context.fillRect(rect.x, rect.y, rect.width, rect.height);
    }
    if (scene.selected.has(item.id)) drawSelection(context, colours, item, zoom);
  }
  if (scene.marquee) outline(context, scene.marquee, colours["board-pick"], 1 / zoom, [6 / zoom, 4 / zoom]);
  if (scene.crop) drawCrop(context, colours, itemRect(scene.crop.item), scene.crop.rect, zoom);
}

function drawSelection(
  context: CanvasRenderingContext2D,
  colours: CanvasColours,
  item: WorkbenchItem,
  zoom: number,
): void {
  outline(context, itemRect(item), colours["board-pick"], 1.5 / zoom);
  const size = HANDLE_SCREEN_SIZE / zoom;
  for (const [, { x, y }] of cornersOf(item)) {
    const handle = { x: x - size / 2, y: y - size / 2, width: size, height: size };
    context.fillStyle = colours["canvas-handle"];
    context.fillRect(handle.x, handle.y, size, size);
    outline(context, handle, colours["board-pick"], 1.5 / zoom);
  }
}

function drawCrop(
  context: CanvasRenderingContext2D,
  colours: CanvasColours,
  whole: Rectangle,
  kept: Rectangle,
  zoom: number,
): void {
  context.beginPath();
  context.rect(whole.x, whole.y, whole.width, whole.height);
  context.rect(kept.x, kept.y, kept.width, kept.height);
  context.globalAlpha = 0.35;
  context.fillStyle = colours["slice-line"];
  // The kept part lies inside both rectangles, and the even-odd rule leaves out what is covered
  // twice. Only the rest is shaded.
  context.fill("evenodd");
  context.globalAlpha = 1;
  outline(context, kept, colours["board-crop"], 2 / zoom);
}

function outline(
  context: CanvasRenderingContext2D,
  { x, y, width, height }: Rectangle,
  colour: string,
  lineWidth: number,
  dashes: number[] = [],
): void {
  context.strokeStyle = colour;
  context.lineWidth = lineWidth;
  // The context remembers dashes, so the empty default is needed to make lines solid again after a
  // marquee.
  context.setLineDash(dashes);
  context.strokeRect(x, y, width, height);
}

export const overlap = (a: Rectangle, b: Rectangle): boolean =>
  a.x <= b.x + b.width && b.x <= a.x + a.width && a.y <= b.y + b.height && b.y <= a.y + a.height;
