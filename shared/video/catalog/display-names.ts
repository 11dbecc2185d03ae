import { motionFamilies } from "./families.ts";

/** The Chinese name of each style. In English, a style is called by its card's title. */
export const VIDEO_REELMARK_DISPLAY_NAMES: ReadonlyMap<string, string> = new Map(
  motionFamilies.flatMap((family) =>
    family
      .cards()
      .flat()
      .map(({ key, name }) => [key, name] as const),
  ),
);
