/*
 * Checks cropping, background removal and SVG tracing on pictures one pixel high, small enough to
 * work out the expected values by hand.
 */
import { expect, test } from "vitest";
import type { RawImage } from "./raw-image.ts";
import { cropRectToNatural } from "./rectangle.ts";
import { makeTransparent } from "./remove-background.ts";
import { rasterToSvg } from "./trace-svg.ts";

const row = (...pixels: number[][]): RawImage => ({
  width: pixels.length,
  height: 1,
  data: new Uint8ClampedArray(pixels.flat()),
});
const alphas = ({ data }: RawImage) => [...data].filter((_, at) => at % 4 === 3);

// The cases are an overhang at the top left, where -10 + 30 leaves 20, a box wholly to the right,
// and a negative width, which becomes 0 instead of flipping.
test.each([
  [
    { x: -10, y: -10, width: 30, height: 30 },
    { x: 0, y: 0, width: 20, height: 20 },
  ],
  [
    { x: 120, y: 5, width: 10, height: 10 },
    { x: 100, y: 5, width: 0, height: 10 },
  ],
  [
    { x: 50, y: 50, width: -20, height: 10 },
    { x: 50, y: 50, width: 0, height: 10 },
  ],
])("a rectangle is cut to the picture: %o", (rect, cut) => {
  expect(cropRectToNatural(rect, 100, 100)).toEqual(cut);
});

test("the background goes wherever it is, and the picture that it was taken from stays", () => {
  const picture = row([10, 10, 10, 255], [200, 0, 0, 255], [16, 10, 10, 90], [10, 10, 10, 255]);
  // With one row, the corners are the first and last pixel, so the mean is 10,10,10. The third
  // pixel is 6 away: threshold 6 clears it and 5 doesn't. A threshold of -1 acts as 0 and still
  // clears exact matches.
  expect([120, 6, 5, -1].map((threshold) => alphas(makeTransparent(picture, threshold)))).toEqual([
    [0, 255, 0, 0],
    [0, 255, 0, 0],
    [0, 255, 90, 0],
    [0, 255, 90, 0],
  ]);
  expect(alphas(picture)).toEqual([255, 255, 90, 255]);
});

test("a row of nearly one colour is one rectangle, and a faint pixel none", () => {
  // Reds from 8 to 17 all round to 16, so ten pixels form one run. Alpha 7 rounds to 0 and is
  // skipped, while 8 becomes 16, written as 0.063.
  const shades = Array.from({ length: 10 }, (_, index) => [8 + index, 255, 0, 255]);
  const svg = rasterToSvg(row(...shades, [0, 0, 0, 7], [0, 0, 0, 8]), 2);
  expect(svg).toBe(
    '<svg xmlns="http://www.w3.org/2000/svg" width="12" height="1" viewBox="0 0 12 1">' +
      '<rect x="0" y="0" width="10" height="1" fill="rgba(16,255,0,1.000)"/>' +
      '<rect x="11" y="0" width="1" height="1" fill="rgba(0,0,0,0.063)"/></svg>',
  );
});

test("a picture that needs more rectangles than allowed is refused, an empty one isn't", () => {
  const stripes = row([0, 0, 0, 255], [255, 0, 0, 255], [0, 0, 0, 255], [255, 0, 0, 255]);
  expect([rasterToSvg(stripes, 4)?.match(/<rect/g)?.length, rasterToSvg(stripes, 3)]).toEqual([4, null]);
  // A see-through pixel needs no rectangle, so even a limit of 0 is kept.
  expect(rasterToSvg(row([9, 9, 9, 0]), 0)).toMatch(/^<svg [^>]*><\/svg>$/);
});
