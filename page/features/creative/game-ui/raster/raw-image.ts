import { dataUrlBlob } from "../../../../conversation/media/data-url-blob.ts";

/** Red, green, blue and alpha of each pixel, row by row from the top. */
export interface RawImage {
  width: number;
  height: number;
  data: Uint8ClampedArray<ArrayBuffer>;
}

/** A PNG as a data address. */
export interface EncodedPicture {
  dataUrl: string;
  /** A small copy for a list, which would otherwise decode every large picture that it shows. */
  preview: string;
  width: number;
  height: number;
}

/** Twice as large as it is shown. */
const PREVIEW_EDGE = 144;

/** Unlike an image element, a bitmap is decoded once, and never again when it is drawn. */
export async function decodeBitmap(dataUrl: string, failure: string): Promise<ImageBitmap> {
  try {
    return await createImageBitmap(dataUrlBlob(dataUrl));
  } catch {
    throw new Error(failure);
  }
}

export async function loadRawImage(dataUrl: string | undefined): Promise<RawImage> {
  if (!dataUrl) throw new Error("asset has no raster data");
  const picture = await decodeBitmap(dataUrl, "image load failed");
  const { width, height } = picture;
  const { data } = draw(picture, width, height).getContext("2d")!.getImageData(0, 0, width, height);
  return { width, height, data };
}

export async function rawImageToDataUrl({ width, height, data }: RawImage): Promise<EncodedPicture> {
  const surface = new OffscreenCanvas(width, height);
  surface.getContext("2d")!.putImageData(new ImageData(data, width, height), 0, 0);
  return encodeSurface(surface);
}

export async function encodeSurface(surface: OffscreenCanvas): Promise<EncodedPicture> {
  const { width, height } = surface;
  return { dataUrl: await pngOf(surface), preview: await pngOf(reduce(surface, PREVIEW_EDGE)), width, height };
}

/** A copy whose longer edge is `edge` at most. */
export function reduce(picture: ImageBitmap | OffscreenCanvas, edge: number): OffscreenCanvas {
  const scale = Math.min(1, edge / Math.max(picture.width, picture.height));
  const [width, height] = [picture.width, picture.height].map((side) => Math.max(1, Math.round(side * scale)));
  return draw(picture, width!, height!);
}

function draw(picture: CanvasImageSource, width: number, height: number): OffscreenCanvas {
  const surface = new OffscreenCanvas(width, height);
  const context = surface.getContext("2d", { willReadFrequently: true })!;
  context.imageSmoothingQuality = "medium";
  context.drawImage(picture, 0, 0, width, height);
  return surface;
}

async function pngOf(surface: OffscreenCanvas): Promise<string> {
  const file = await surface.convertToBlob({ type: "image/png" });
  return new Promise((resolve, reject) => {
    const reader = new FileReader();
    reader.onload = () => resolve(reader.result as string);
    reader.onerror = () => reject(reader.error);
    reader.readAsDataURL(file);
  });
}
