/*
 * Checks an image or video request against the limits of the model it names and throws one of two
 * errors when it doesn't fit. The general checks come first: the model's kind, the prompt, then
 * sizes, mode, duration and ratio. The references of a video are counted only after these have
 * passed, because the counting relies on a mode and a model that are known to be good.
 */
import {
  type MediaKind,
  type VideoMode,
  velmoraMediaModel,
  velmoraVideoProfile,
} from "../../../shared/account/media-models.ts";
import { isPromptCorvantaAspectRatio } from "../../../shared/media/image-sizes.ts";
import { isNonBlank } from "../../../shared/rules.ts";
import {
  MAX_IMAGE_REFERENCES,
  type VelmoraImageInput,
  type VelmoraReferenceRole,
  type VelmoraVideoInput,
} from "./media-input.ts";

export const MAX_PROMPT_CODE_POINTS = 20_000;

/** The exact references of each mode but "reference", which takes a choice of them. */
const requiredRoles: Record<Exclude<VideoMode, "reference">, VelmoraReferenceRole[]> = {
  text: [],
  "first-frame": ["first_frame"],
  "first-last-frame": ["first_frame", "last_frame"],
  edit: ["reference_video"],
  extend: ["reference_video"],
};

/** Refuses a request that the gateway's model can't serve, while nothing has been submitted or billed. */
export function validateVelmoraInput(input: VelmoraImageInput | VelmoraVideoInput, kind: MediaKind): void {
  const video = input as VelmoraVideoInput;
  // The order matters: the kind check comes first, because the video checks take the model's
  // profile without a test for its absence.
  const isValid =
    velmoraMediaModel(input.model)?.kind === kind &&
    isPrompt(input.prompt) &&
    (kind === "image" ? fitsImageModels(input) : fitsProfile(video) && hasRatioOfMode(video));
  if (!isValid) throw new Error("invalid_velmora_request");
  if (kind === "video" && !hasReferencesOfMode(video)) throw new Error("invalid_velmora_references");
}

/**
 * Twenty thousand emoji of two units each make 40,000 units and pass; 40,001 units are refused
 * before the text is spread into an array.
 */
function isPrompt(prompt: unknown): boolean {
  // A code point has at most two units, so a longer text need not be taken apart.
  return (
    isNonBlank(prompt) && prompt.length <= 2 * MAX_PROMPT_CODE_POINTS && [...prompt].length <= MAX_PROMPT_CODE_POINTS
  );
}

function fitsImageModels({ resolution, aspectRatio, references = [] }: VelmoraImageInput): boolean {
  return (
    ["1K", "2K", "4K"].includes(resolution) &&
    isPromptCorvantaAspectRatio(aspectRatio) &&
    references.length <= MAX_IMAGE_REFERENCES
  );
}

function fitsProfile({ model, mode, resolution, durationSeconds, generateAudio }: VelmoraVideoInput): boolean {
  const { modes, resolutions, durations } = velmoraVideoProfile(model)!;
  // An absent or null generateAudio passes, while true and false are both refused.
  return (
    modes.includes(mode) &&
    resolutions.includes(resolution) &&
    durations.includes(durationSeconds) &&
    (generateAudio ?? null) === null
  );
}

/**
 * Modes that start from given frames or a given video take only "adaptive". Text needs a ratio of
 * the profile, and "reference" may use "adaptive" with one model alone.
 */
function hasRatioOfMode({ model, mode, aspectRatio }: VelmoraVideoInput): boolean {
  if (mode !== "text" && mode !== "reference") return aspectRatio === "adaptive";
  if (aspectRatio === "adaptive") return model === "MiniMax-H3" && mode === "reference";
  return velmoraVideoProfile(model)!.ratios.includes(aspectRatio);
}

function hasReferencesOfMode({ model, mode, references = [] }: VelmoraVideoInput): boolean {
  const count = (role: string) => references.filter((reference) => reference.role === role).length;
  if (mode !== "reference") {
    const required = requiredRoles[mode];
    // Equal length together with one of each role rules out extras and duplicates; the order of
    // the references is free.
    return references.length === required.length && required.every((role) => count(role) === 1);
  }
  // At least one image or video must be there, so references of other roles can't stand alone. The
  // caps apply per role, and only to roles that the profile lists.
  return (
    count("first_frame") + count("last_frame") === 0 &&
    count("reference_image") + count("reference_video") > 0 &&
    Object.entries(velmoraVideoProfile(model)!.maxReferences).every(([role, most]) => count(role) <= most)
  );
}
