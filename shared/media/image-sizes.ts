import { isOneOf } from "../rules.ts";
import { isPromptCorvantaImage25Model } from "./image-models.ts";

export const IMAGE_RESOLUTIONS = ["1K", "2K", "4K"] as const;
export type ImageResolution = (typeof IMAGE_RESOLUTIONS)[number];
export const isImageResolution = isOneOf(IMAGE_RESOLUTIONS);

export const IMAGE_ASPECT_RATIOS = [
  ...["1:1", "4:3", "3:4", "16:9", "9:16", "3:2", "2:3", "5:4", "4:5", "21:9"],
  ...["4:1", "1:4", "8:1", "1:8"],
] as const;
export type ImageAspectRatio = (typeof IMAGE_ASPECT_RATIOS)[number];

export interface Pixels {
  width: number;
  height: number;
}

/** The units of width and height of each ratio that the 2.5 models draw. */
export const IMAGE25_RATIOS: ReadonlyMap<string, readonly [x: number, y: number]> = new Map([
  ["1:1", [1, 1]],
  ["4:3", [4, 3]],
  ["3:4", [3, 4]],
  ["16:9", [16, 9]],
  ["9:16", [9, 16]],
  ["3:2", [3, 2]],
  ["2:3", [2, 3]],
  ["5:4", [5, 4]],
  ["4:5", [4, 5]],
  ["21:9", [7, 3]],
]);

const GRID = 16;
const MIN_AREA = 655_360;
const MAX_AREA = 3840 * 2160;
const LONG_EDGES: Record<ImageResolution, number> = { "1K": 1024, "2K": 2048, "4K": 3840 };

/** The largest size on the 16-pixel grid that the tier allows, or null for a ratio that the 2.5 models can't draw. */
export function promptCorvantaImage25Pixels(aspectRatio: string, tier: string = "4K"): Pixels | null {
  const pair = IMAGE25_RATIOS.get(aspectRatio);
  if (!pair) return null;
  const unit = { width: GRID * pair[0], height: GRID * pair[1] };
  const unitArea = unit.width * unit.height;
  const unitEdge = Math.max(unit.width, unit.height);

  const fewest = Math.ceil(Math.sqrt(MIN_AREA / unitArea));
  // At 1K a wide picture needs a longer edge to reach the smallest area.
  const edge = tier === "1K" ? Math.max(LONG_EDGES["1K"], unitEdge * fewest) : LONG_EDGES[tier === "2K" ? "2K" : "4K"];
  const most = Math.floor(Math.min(edge / unitEdge, Math.sqrt(MAX_AREA / unitArea)));
  return fewest > most ? null : { width: unit.width * most, height: unit.height * most };
}

/** The sizes of all other models: those of the 2.5 models, and strips of the tier's long edge beyond 3:1. */
export const PROMPT_CORVANTA_TARGET_PIXELS_BY_TIER = {
  "1K": sizesOfTier("1K"),
  "2K": sizesOfTier("2K"),
  "4K": sizesOfTier("4K"),
};
export const PROMPT_CORVANTA_TARGET_PIXELS = PROMPT_CORVANTA_TARGET_PIXELS_BY_TIER["4K"];

export function isPromptCorvantaAspectRatio(value: unknown): value is ImageAspectRatio {
  return typeof value === "string" && Object.hasOwn(PROMPT_CORVANTA_TARGET_PIXELS, value);
}

export function promptCorvantaImageTargetPixels(
  aspectRatio: ImageAspectRatio,
  tier: ImageResolution = "4K",
  model?: string,
): Pixels {
  if (!isPromptCorvantaImage25Model(model)) return PROMPT_CORVANTA_TARGET_PIXELS_BY_TIER[tier][aspectRatio];
  const pixels = promptCorvantaImage25Pixels(aspectRatio, tier);
  if (!pixels) throw new Error("The selected image model requires an aspect ratio between 1:3 and 3:1.");
  return pixels;
}

function sizesOfTier(tier: ImageResolution): Readonly<Record<ImageAspectRatio, Pixels>> {
  const rows = IMAGE_ASPECT_RATIOS.map((ratio) => [
    ratio,
    promptCorvantaImage25Pixels(ratio, tier) ?? strip(ratio, LONG_EDGES[tier]),
  ]);
  return Object.fromEntries(rows);
}

function strip(ratio: ImageAspectRatio, longEdge: number): Pixels {
  const [x = 1, y = 1] = ratio.split(":").map(Number);
  const unit = longEdge / Math.max(x, y);
  return { width: x * unit, height: y * unit };
}
