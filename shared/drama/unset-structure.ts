import type { DramaLocation, DramaStyle } from "./structure-records.ts";

/** What a structure holds until somebody describes a place. */
export const UNSET_LOCATION: DramaLocation = {
  id: "location-default",
  name: "Unspecified location",
  description: "Location to be refined during scene planning.",
  visualAnchors: [],
  referenceAssetIds: [],
  continuityRules: [],
};

/**
 * One mutable object, arrays included: pushing into its `colorPalette` would show wherever this
 * same reference is held.
 */
export const UNSET_STYLE: DramaStyle = {
  id: "style-default",
  name: "Default",
  visualStyle: "cinematic",
  colorPalette: [],
  lighting: "natural",
  mood: "neutral",
  negativePrompts: [],
  referenceAssetIds: [],
};

export const UNSET_GENRE = "short-drama";
export const UNSET_TONE = "cinematic";
