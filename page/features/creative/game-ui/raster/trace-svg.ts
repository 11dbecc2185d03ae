import type { RawImage } from "./raw-image.ts";

/** The nearest multiple of 16, so that pixels which hardly differ share a rectangle. */
const levels = Uint8Array.from({ length: 256 }, (_, value) => Math.min(255, Math.round(value / 16) * 16));

/** Draws each row's runs of one colour as rectangles; null if the picture needs more than `maxRects`. */
export function rasterToSvg({ width, height, data }: RawImage, maxRects: number): string | null {
  const colourAt = (pixel: number) =>
    ((levels[data[4 * pixel]!]! << 24) |
      (levels[data[4 * pixel + 1]!]! << 16) |
      (levels[data[4 * pixel + 2]!]! << 8) |
      levels[data[4 * pixel + 3]!]!) >>>
    0;
  const rects: string[] = [];
  for (let y = 0; y < height; y++) {
    for (let x = 0, end = 0; x < width; x = end) {
      const colour = colourAt(y * width + x);
      end = x + 1;
      while (end < width && colourAt(y * width + end) === colour) end++;
      if ((colour & 255) === 0) continue;
      rects.push(`<rect x="${x}" y="${y}" width="${end - x}" height="1" fill="${fillOf(colour)}"/>`);
      if (rects.length > maxRects) return null;
    }
  }
  const size = `width="${width}" height="${height}" viewBox="0 0 ${width} ${height}"`;
  return `<svg xmlns="http://www.w3.org/2000/svg" ${size}>${rects.join("")}</svg>`;
}

function fillOf(colour: number): string {
  const alpha = ((colour & 255) / 255).toFixed(3);
  return `rgba(${colour >>> 24},${(colour >>> 16) & 255},${(colour >>> 8) & 255},${alpha})`;
}
