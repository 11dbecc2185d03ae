import { encodeGif } from "../game-ui/raster/encode-gif.ts";
import { type Background, frameCanvas } from "./frames.ts";

/** What becomes of a sheet: the numbers of the frames that are on, and what lies behind them. */
export interface SheetExport {
  frames: readonly number[];
  background: Background;
}

/** An endless loop at the speed of the preview. */
export function exportGif(sheet: ImageBitmap, { frames, background, fps }: SheetExport & { fps: number }): Blob {
  const pictures = frames.map((frame) => {
    const { surface, context } = frameCanvas(sheet, frame, background);
    return context.getImageData(0, 0, surface.width, surface.height);
  });
  return encodeGif(pictures, Math.max(1, fps));
}
