import type { SheetExport } from "./export-gif.ts";
import { frameCanvas, frameSize } from "./frames.ts";

/** The frames side by side, as a PNG. */
export function exportFrameStrip(sheet: ImageBitmap, { frames, background }: SheetExport): Promise<Blob> {
  const size = frameSize(sheet);
  const strip = new OffscreenCanvas(size.width * frames.length, size.height);
  const context = strip.getContext("2d")!;
  frames.forEach((frame, place) => {
    context.drawImage(frameCanvas(sheet, frame, size, background).surface, place * size.width, 0);
  });
  return strip.convertToBlob({ type: "image/png" });
}
