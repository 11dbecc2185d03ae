/*
 * Joins the chosen frames of a sheet into one picture, from left to right in the order of the
 * list, each drawn by `frameCanvas`.
 */
import type { SheetExport } from "./export-gif.ts";
import { frameCanvas } from "./frames.ts";

/** The frames side by side, as a PNG. */
export function exportFrameStrip(sheet: ImageBitmap, { frames, background }: SheetExport): Promise<Blob> {
  const pictures = frames.map((frame) => frameCanvas(sheet, frame, background).surface);
  // Needs at least one frame, whose size holds for all. Three frames 8 pixels wide give a strip of
  // 24, with the pictures at 0, 8 and 16.
  const { width, height } = pictures[0]!;
  const strip = new OffscreenCanvas(width * frames.length, height);
  const context = strip.getContext("2d")!;
  for (const [place, picture] of pictures.entries()) context.drawImage(picture, place * width, 0);
  return strip.convertToBlob({ type: "image/png" });
}
