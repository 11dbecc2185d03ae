import { applyPalette, GIFEncoder, quantize } from "gifenc";

/** Half of the way to see-through: a GIF knows nothing in between. */
const OPAQUE_FROM = 128;
/** Time grows with the square of the shades. Of so many, coarser ones give the same palette to the eye. */
const MANY_SHADES = 4_000;

export interface Animation {
  width: number;
  height: number;
  /** Of each frame, in milliseconds. */
  delay: number;
  isTransparent: boolean;
}

/** An endless loop of frames, each with a palette of its own. */
export function encodeGif(
  frames: readonly Uint8ClampedArray[],
  { width, height, delay, isTransparent }: Animation,
): Blob {
  const gif = GIFEncoder();
  for (const pixels of frames) {
    const opaque = isTransparent ? opaquePixels(pixels) : pixels;
    if (opaque.length === pixels.length) {
      const palette = paletteOf(pixels, 256);
      gif.writeFrame(applyPalette(pixels, palette), width, height, { palette, delay });
      continue;
    }
    const palette = opaque.length > 0 ? paletteOf(opaque, 255) : [[0, 0, 0]];
    const transparentIndex = palette.length;
    const indexed = applyPalette(pixels, palette);
    for (let at = 0; at < indexed.length; at++) if (pixels[4 * at + 3]! < OPAQUE_FROM) indexed[at] = transparentIndex;
    const options = { palette: [...palette, [0, 0, 0]], delay, transparent: true, transparentIndex, dispose: 2 };
    gif.writeFrame(indexed, width, height, options);
  }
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
