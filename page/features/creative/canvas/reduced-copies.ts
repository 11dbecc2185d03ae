import { createSurface } from "../pictures/surface.ts";

type Picture = HTMLImageElement | HTMLCanvasElement | ImageBitmap;

const halved = new WeakMap<Picture, HTMLCanvasElement>();

/**
 * The picture itself, or the smallest of its halved copies that is still as wide as it is drawn: a 4K picture that is
 * shrunk anew at every frame takes longer than the frame lasts.
 */
export function copyForWidth(picture: Picture, drawnWidth: number): Picture {
  const width = "naturalWidth" in picture ? picture.naturalWidth : picture.width;
  const height = "naturalHeight" in picture ? picture.naturalHeight : picture.height;
  if (width < 2 * drawnWidth || Math.min(width, height) < 2) return picture;
  let half = halved.get(picture);
  if (!half) {
    const { surface, context } = createSurface(Math.ceil(width / 2), Math.ceil(height / 2));
    context.drawImage(picture, 0, 0, surface.width, surface.height);
    halved.set(picture, surface);
    half = surface;
  }
  return copyForWidth(half, drawnWidth);
}
