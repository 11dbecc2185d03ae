import { createSurface } from "../../pictures/surface.ts";
import { cropRectToNatural, type Rectangle } from "../raster/rectangle.ts";
import { workOnPicture } from "../raster/work-on-picture.ts";
import { createWorkbenchItemId, itemRect, type WorkbenchItem } from "./items.ts";

/** The middle of an item, with a tenth of it left out on every side. */
export function suggestedCrop(item: WorkbenchItem): Rectangle {
  const { x, y, width, height } = itemRect(item);
  return { x: x + width / 10, y: y + height / 10, width: width * 0.8, height: height * 0.8 };
}

/** The part of an item's picture that lies in a rectangle of the board; null if that is less than a pixel. */
export function partOf(item: WorkbenchItem, picture: HTMLImageElement, crop: Rectangle): HTMLCanvasElement | null {
  const shown = itemRect(item);
  const [acrossScale, downScale] = [item.width / shown.width, item.height / shown.height];
  const inPicture = {
    x: (crop.x - shown.x) * acrossScale,
    y: (crop.y - shown.y) * downScale,
    width: crop.width * acrossScale,
    height: crop.height * downScale,
  };
  const part = cropRectToNatural(inPicture, item.width, item.height);
  if (part.width < 1 || part.height < 1) return null;
  // A fraction of a pixel would blur the whole part.
  const [x, y] = [Math.round(part.x), Math.round(part.y)];
  const width = Math.round(part.x + part.width) - x;
  const height = Math.round(part.y + part.height) - y;
  const { surface, context } = createSurface(width, height);
  context.drawImage(picture, x, y, width, height, 0, 0, width, height);
  return surface;
}

export async function cropped(item: WorkbenchItem, part: HTMLCanvasElement): Promise<Omit<WorkbenchItem, "z">> {
  const { dataUrl, width, height } = await workOnPicture("encode", await createImageBitmap(part));
  return {
    id: createWorkbenchItemId(),
    name: `${item.name}-crop`,
    source: "crop",
    x: item.x + 32,
    y: item.y + 32,
    width,
    height,
    scaleX: 1,
    scaleY: 1,
    dataUrl,
    downloadExtension: "png",
  };
}
