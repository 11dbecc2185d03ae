/*
 * Judges from evenly spaced pixels whether a screenshot shows nothing, treating an empty one as
 * blank.
 */
import type { PagePicture } from "../../../../shared/system/hidden-pages.ts";

const SAMPLES = 1_800;
const LEAST_DIFFERENCE = 8;

/** True for a picture that is transparent, or of one flat colour. */
export async function isLikelyBlankScreenshot(image: Omit<PagePicture, "png">): Promise<boolean> {
  if (image.width <= 0 || image.height <= 0) return true;
  const bitmap = await image.bitmap();
  const pixels = Math.floor(bitmap.length / 4);
  if (pixels === 0) return true;
  // A million pixels give a step of 555 and 1,802 samples; fewer than 3,600 are all read.
  const step = Math.max(1, Math.floor(pixels / SAMPLES));
  const channel = (offset: number) =>
    Array.from({ length: Math.ceil(pixels / step) }, (_, sample) => bitmap[sample * step * 4 + offset]!);
  const alphas = channel(3);
  // Nearly transparent pictures count as blank whatever their colours.
  if (alphas.reduce((sum, alpha) => sum + alpha) / alphas.length < LEAST_DIFFERENCE) return true;
  const isFlat = (values: number[]) => Math.max(...values) - Math.min(...values) < LEAST_DIFFERENCE;
  return [channel(0), channel(1), channel(2), alphas].every(isFlat);
}
