import { encodeGif } from "../game-ui/raster/encode-gif.ts";
import { type Background, frameCanvas, frameSize } from "./frames.ts";

/** What becomes of a sheet: the numbers of the frames that are on, and what lies behind them. */
export interface SheetExport {
  frames: readonly number[];
  background: Background;
}

/** An endless loop at the speed of the preview. */
export function exportGif(sheet: ImageBitmap, { frames, background, fps }: SheetExport & { fps: number }): Blob {
  const whole = frameSize(sheet);
  const width = Math.max(1, Math.floor(whole.width));
  const height = Math.max(1, Math.floor(whole.height));
  const pixelsOf = (frame: number) =>
    frameCanvas(sheet, frame, { width, height }, background).context.getImageData(0, 0, width, height).data;
  const delay = Math.round(1_000 / Math.max(1, fps));
  return encodeGif(frames.map(pixelsOf), { width, height, delay, isTransparent: background === "transparent" });
}
