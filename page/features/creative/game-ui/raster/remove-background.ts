import type { RawImage } from "./raw-image.ts";

/** Clears every pixel whose colour lies within `threshold` of the mean colour of the four corners, wherever it is. */
export function makeTransparent({ width, height, data }: RawImage, threshold: number): RawImage {
  const cleared = new Uint8ClampedArray(data);
  if (width <= 0 || height <= 0) return { width, height, data: cleared };
  const corners = [0, width - 1, (height - 1) * width, width * height - 1];
  const [red, green, blue] = [0, 1, 2].map(
    (channel) => corners.reduce((sum, pixel) => sum + data[4 * pixel + channel]!, 0) / corners.length,
  ) as [number, number, number];
  const limit = Math.max(0, threshold) ** 2;
  for (let at = 0; at < cleared.length; at += 4) {
    const distance = (data[at]! - red) ** 2 + (data[at + 1]! - green) ** 2 + (data[at + 2]! - blue) ** 2;
    if (distance <= limit) cleared[at + 3] = 0;
  }
  return { width, height, data: cleared };
}
