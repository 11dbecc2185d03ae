import ratios from "../../../../../resources/prompt-library/ratios.json" with { type: "json" };
import { IMAGE25_RATIOS } from "../../../../../shared/media/image-sizes.ts";
import type { MediaRatios } from "./masonry.ts";

/** Known for the cases that ship; the others get the usual ones of their media. */
export const promptCorvantaMediaRatios: MediaRatios = ratios;

/** The ratio to order a picture like this case's in: of those that every model draws, the nearest. Undefined if unknown. */
export function orderedRatioOf(slug: string): string | undefined {
  const shown = promptCorvantaMediaRatios[slug];
  if (!shown) return;
  const distance = ([x, y]: readonly [number, number]) => Math.abs(Math.log(x / y / shown));
  return [...IMAGE25_RATIOS].toSorted(([, one], [, other]) => distance(one) - distance(other))[0]![0];
}
