import { applyPalette, GIFEncoder, quantize } from "gifenc";

/** Half of the way to see-through: a GIF knows nothing in between. */
const OPAQUE_FROM = 128;
/** Time grows with the square of the shades. Of so many, coarser ones give the same palette to the eye. */
const MANY_SHADES = 4_000;

/** An endless loop of frames, each with a palette of its own. */
export function encodeGif(frames: readonly ImageData[], fps: number): Blob {
  const gif = GIFEncoder();
  // The file counts in hundredths of a second, so frames differ in length to keep the loop's speed.
  const startOf = (frame: number) => 10 * Math.round((100 * frame) / fps);
  frames.forEach(({ data: pixels, width, height }, frame) => {
    const opaque = opaquePixels(pixels);
    const transparent = opaque.length < pixels.length;
    const palette = opaque.length > 0 ? paletteOf(opaque, transparent ? 255 : 256) : [[0, 0, 0]];
    const transparentIndex = palette.length;
    const indexed = applyPalette(pixels, palette);
    if (transparent) {
      for (let at = 0; at < indexed.length; at++) if (pixels[4 * at + 3]! < OPAQUE_FROM) indexed[at] = transparentIndex;
      palette.push([0, 0, 0]);
    }
    const delay = startOf(frame + 1) - startOf(frame);
    gif.writeFrame(indexed, width, height, { palette, delay, transparent, transparentIndex, dispose: 2 });
  });
  gif.finish();
  return new Blob([gif.bytes()], { type: "image/gif" });
}

function paletteOf(pixels: Uint8ClampedArray, most: number): number[][] {
  const shades = new Set<number>();
  for (let at = 0; at < pixels.length && shades.size <= MANY_SHADES; at += 4) {
    shades.add(((pixels[at]! >> 3) << 11) | ((pixels[at + 1]! >> 2) << 5) | (pixels[at + 2]! >> 3));
  }
  return quantize(pixels, most, { format: shades.size > MANY_SHADES ? "rgb444" : "rgb565" });
}

function opaquePixels(pixels: Uint8ClampedArray): Uint8ClampedArray {
  const kept = new Uint8ClampedArray(pixels.length);
  let length = 0;
  for (let at = 0; at < pixels.length; at += 4) {
    if (pixels[at + 3]! < OPAQUE_FROM) continue;
    kept.set(pixels.subarray(at, at + 4), length);
    length += 4;
  }
  return kept.subarray(0, length);
}
