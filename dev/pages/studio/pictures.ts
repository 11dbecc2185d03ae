// Our own drawings, standing in for results.

import library from "../../../resources/prompt-library/library.json" with { type: "json" };
import { LIBRARY_MEDIA_PREFIX } from "../../../shared/media/library.ts";

const addresses = import.meta.glob<string>("../../../resources/prompt-library/**/*.webp", {
  query: "?url",
  import: "default",
  eager: true,
});

/**
 * The name carries its folder, as in "cases/neon-city"; an unknown one gives an empty string.
 */
export const picture = (name: string): string => addresses[`../../../resources/prompt-library/${name}.webp`] ?? "";

/**
 * Prefers the poster to the media itself, then strips prefix and extension to get the name that
 * `picture` expects.
 */
export const cases = library.cases.map((one) => ({
  ...one,
  picture: picture((one.posterUrl ?? one.mediaUrl).slice(LIBRARY_MEDIA_PREFIX.length).replace(/\.webp$/, "")),
}));
