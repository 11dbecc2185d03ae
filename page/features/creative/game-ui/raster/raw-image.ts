import { decodePicture } from "../../pictures/decode-picture.ts";
import { encodePicture } from "../../pictures/encode-picture.ts";
import { createSurface, previewOf } from "../../pictures/surface.ts";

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

/** Also returns a small copy for the list. */
export async function rawImageToDataUrl(image: RawImage): Promise<{ dataUrl: string; preview: string }> {
  const { surface, context } = createSurface(image.width, image.height);
  context.putImageData(new ImageData(image.data, image.width, image.height), 0, 0);
  return { dataUrl: await encodePicture(surface), preview: previewOf(surface) };
}
