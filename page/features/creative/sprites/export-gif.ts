import { activeFrameNumbers, frameCanvas, frameSize } from "./frames.ts";
import type { PreviewState } from "./sheet-preview.ts";

/** Half of the way to see-through: a GIF knows nothing in between. */
const OPAQUE_FROM = 128;

/** The frames that are on, as an endless loop at the speed of the preview. */
export async function exportGif({ image, activeFrames, background, fps }: PreviewState): Promise<Blob> {
  const { GIFEncoder, quantize, applyPalette } = await import("gifenc");
  const whole = frameSize(image);
  const width = Math.max(1, Math.floor(whole.width));
  const height = Math.max(1, Math.floor(whole.height));
  const delay = Math.round(1_000 / Math.max(1, fps));
  const gif = GIFEncoder();
  for (const frame of activeFrameNumbers(activeFrames)) {
    const pixels = frameCanvas(image, frame, { width, height }, background).context.getImageData(
      0,
      0,
      width,
      height,
    ).data;
    const opaque = background === "transparent" ? opaquePixels(pixels) : pixels;
    if (opaque.length === pixels.length) {
      const palette = quantize(pixels, 256);
      gif.writeFrame(applyPalette(pixels, palette), width, height, { palette, delay });
    } else {
      const palette = opaque.length > 0 ? quantize(opaque, 255) : [[0, 0, 0]];
      const transparentIndex = palette.length;
      const indexed = applyPalette(pixels, palette);
      for (let at = 0; at < indexed.length; at++) if (pixels[4 * at + 3]! < OPAQUE_FROM) indexed[at] = transparentIndex;
      const options = { palette: [...palette, [0, 0, 0]], delay, transparent: true, transparentIndex, dispose: 2 };
      gif.writeFrame(indexed, width, height, options);
    }
    // A large sheet takes seconds, in which the window has to go on answering.
    await new Promise((resolve) => setTimeout(resolve));
  }
  gif.finish();
  return new Blob([gif.bytes()], { type: "image/gif" });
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
