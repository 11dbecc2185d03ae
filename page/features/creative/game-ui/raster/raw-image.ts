import { decodePicture } from "../../pictures/decode-picture.ts";
import { createSurface } from "../../pictures/surface.ts";

/** Red, green, blue and alpha of each pixel, row by row from the top. */
export interface RawImage {
  width: number;
  height: number;
  data: Uint8ClampedArray<ArrayBuffer>;
}

export async function loadRawImage(asset: { dataUrl?: string; width: number; height: number }): Promise<RawImage> {
  if (!asset.dataUrl) throw new Error("asset has no raster data");
  const picture = await decodePicture(asset.dataUrl, "image load failed");
  const width = picture.naturalWidth || asset.width;
  const height = picture.naturalHeight || asset.height;
  const { context } = createSurface(width, height, { willReadFrequently: true });
  context.drawImage(picture, 0, 0);
  return { width, height, data: context.getImageData(0, 0, width, height).data };
}

export function rawImageToDataUrl({ width, height, data }: RawImage): string {
  const { surface, context } = createSurface(width, height);
  context.putImageData(new ImageData(data, width, height), 0, 0);
  return surface.toDataURL("image/png");
}
