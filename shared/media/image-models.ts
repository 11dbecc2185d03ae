import { isOneOf } from "../rules.ts";

/** Stored drafts name these models and are unreadable without their row: never remove one. */
export const PROMPT_CORVANTA_IMAGE_MODELS = [
  "auto",
  "gpt-image-2",
  "gpt-image-2-c",
  "gpt-image-2.5-flare",
  "gpt-image-2.5-flare-c",
  "gpt-image-2.5-sunburst",
  "gpt-image-2.5-sunburst-c",
  "gemini-3.1-flash-image",
  "gemini-nano-banana-2.1",
] as const;
export type PromptCorvantaImageModel = (typeof PROMPT_CORVANTA_IMAGE_MODELS)[number];

export const isPromptCorvantaImageModel = isOneOf(PROMPT_CORVANTA_IMAGE_MODELS);

/** The models that draw only ratios from 1:3 to 3:1. The gateway's names end in "-c". */
export const isPromptCorvantaImage25Model = isOneOf([
  "gpt-image-2.5-flare",
  "gpt-image-2.5-flare-c",
  "gpt-image-2.5-sunburst",
  "gpt-image-2.5-sunburst-c",
]);

/** A whole number from 1 to 8. A count above the limit of a batch stays above it, so that the batch is refused. */
export function clampPromptCorvantaImageCount(count: unknown): number {
  return typeof count === "number" && Number.isFinite(count) ? Math.min(8, Math.max(1, Math.trunc(count))) : 1;
}
