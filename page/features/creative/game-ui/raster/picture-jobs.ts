import { exportGif, type SheetExport } from "../../sprites/export-gif.ts";
import { exportFrameStrip } from "../../sprites/export-strip.ts";
import {
  decodeBitmap,
  type EncodedPicture,
  encodeSurface,
  loadRawImage,
  rawImageToDataUrl,
  reduce,
} from "./raw-image.ts";
import { makeTransparent } from "./remove-background.ts";
import { rasterToSvg } from "./trace-svg.ts";

export interface OpenedPicture {
  whole: ImageBitmap;
  /** No larger than a window shows it. */
  shown: ImageBitmap;
}

/** As wide as a large window. */
const SHOWN_EDGE = 2_560;

/** What goes through millions of pixels, and would hold the window for seconds. */
export const pictureJobs = {
  async open(dataUrl: string): Promise<OpenedPicture> {
    const whole = await decodeBitmap(dataUrl, "Image failed to load");
    return { whole, shown: reduce(whole, SHOWN_EDGE).transferToImageBitmap() };
  },

  encode: async (picture: ImageBitmap): Promise<EncodedPicture> => encodeSurface(reduce(picture, Infinity)),

  async clearBackground(dataUrl: string | undefined, threshold: number): Promise<EncodedPicture> {
    return rawImageToDataUrl(makeTransparent(await loadRawImage(dataUrl), threshold));
  },

  /** The SVG is null if it needs more rectangles than allowed. */
  async trace(dataUrl: string | undefined, maxRects: number) {
    const image = await loadRawImage(dataUrl);
    return { svgData: rasterToSvg(image, maxRects), width: image.width, height: image.height };
  },

  async animate(dataUrl: string, order: SheetExport & { fps: number }): Promise<Blob> {
    return exportGif(await decodeBitmap(dataUrl, "image load failed"), order);
  },

  async strip(dataUrl: string, order: SheetExport): Promise<Blob> {
    return exportFrameStrip(await decodeBitmap(dataUrl, "image load failed"), order);
  },
};
