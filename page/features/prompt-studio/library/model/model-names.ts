// Cases name models as their sources wrote them. Filters know one name for each.
import type { MediaKind } from "../../../../../shared/account/media-models.ts";

/** Ordered. An empty name drops the model. `_` stands for white space or hyphens. */
const CANONICAL_NAMES: [pattern: string, name: string][] = [
  ["seedance(_2\\.5)?", "Seedance 2.5"],
  ["seedance_2(\\.0)?", "Seedance 2.0"],
  ["minimax(_h3)?", "MiniMax H3"],
  ["gpt_image(_(1\\.5|2))?", "GPT Image 2"],
  ["nano_banana(_(2|pro))?|gemini_flash_image", "Nano Banana 2"],
  ["待补充模型", "其他"],
  ["runway", ""],
];
const patterns = CANONICAL_NAMES.map(
  ([pattern, name]) => [new RegExp(`^(?:${pattern.replaceAll("_", "[\\s-]+")})$`, "i"), name] as const,
);

/** In the order in which the model filter lists them before all others. */
const KNOWN_MEDIA: Record<string, MediaKind> = {
  "Seedance 2.5": "video",
  "Seedance 2.0": "video",
  "GPT Image 2": "image",
  "Nano Banana 2": "image",
  "MiniMax H3": "video",
};
const pinnedNames = Object.keys(KNOWN_MEDIA);

export function canonicalPromptLibraryModel(value: string): string {
  const name = value.trim();
  return patterns.find(([pattern]) => pattern.test(name))?.[1] ?? name;
}

/** A model of which we don't know what it makes fits both media. */
export function isPromptLibraryModelCompatible(category: MediaKind, model: string): boolean {
  return (KNOWN_MEDIA[canonicalPromptLibraryModel(model)] ?? category) === category;
}

/** A tag must not lead to a case of the other medium. */
export function isPromptLibraryTagCompatible(category: MediaKind, tag: string): boolean {
  const otherMedium = category === "image" ? /^(video|视频|生视频)$/i : /^(image|图片|生图)$/i;
  return !otherMedium.test(tag.trim()) && isPromptLibraryModelCompatible(category, tag);
}

export function pinnedFacetRank(name: string): number {
  const rank = pinnedNames.indexOf(name);
  return rank < 0 ? pinnedNames.length : rank;
}

// The cases of the public library share their lists of models, so each list is read once.
const namesByList: Record<MediaKind, WeakMap<readonly string[], string[]>> = {
  image: new WeakMap(),
  video: new WeakMap(),
};

/** The distinct canonical names of the models that fit the category. */
export function canonicalModelsOf(category: MediaKind, models: readonly string[]): readonly string[] {
  const known = namesByList[category].get(models);
  if (known) return known;
  const names = models
    .filter((model) => isPromptLibraryModelCompatible(category, model))
    .map(canonicalPromptLibraryModel);
  const distinct = [...new Set(names)].filter((name) => name !== "");
  namesByList[category].set(models, distinct);
  return distinct;
}
