export type MediaKind = "image" | "video";

export interface VelmoraMediaModel {
  id: string;
  kind: MediaKind;
  label: string;
}

/** Stored receipts name these models and are refused without their row: never remove one. */
export const VELMORA_MEDIA_MODELS: readonly VelmoraMediaModel[] = [
  { id: "gpt-image-2-c", kind: "image", label: "GPT-Image2" },
  { id: "gpt-image-2.5-flare-c", kind: "image", label: "GPT-Image2.5-Flare" },
  { id: "gpt-image-2.5-sunburst-c", kind: "image", label: "GPT-Image2.5-Sunburst" },
  { id: "gemini-nano-banana-2.1", kind: "image", label: "Nano Banana 2.1" },
  { id: "wan3.0-video", kind: "video", label: "WAN 3.0" },
  { id: "MiniMax-H3", kind: "video", label: "MiniMax H3" },
  { id: "seedance-2.5", kind: "video", label: "Seedance 2.5" },
];

const ownModelId = /^own-(image|video)\/(.+)$/;

/** A model of the user's own server, as the gateway before that server lists it. Its provider bills it, not the gateway. */
export const ownMediaModel = (kind: MediaKind, label: string): VelmoraMediaModel => ({
  id: `own-${kind}/${label}`,
  kind,
  label,
});

export const isOwnMediaModel = (id: string): boolean => ownModelId.test(id);

/** The model of an id, whose letter case counts. */
export function velmoraMediaModel(id: string): VelmoraMediaModel | undefined {
  const [, kind, label] = ownModelId.exec(id) ?? [];
  return label ? ownMediaModel(kind as MediaKind, label) : VELMORA_MEDIA_MODELS.find((model) => model.id === id);
}

export type VideoMode = "text" | "first-frame" | "first-last-frame" | "reference" | "edit" | "extend";
export type SemanticReferenceRole = "reference_image" | "reference_video" | "reference_audio";

export interface VelmoraVideoProfile {
  modes: readonly VideoMode[];
  /** The first is preselected. */
  resolutions: readonly string[];
  /** In whole seconds; the first and shortest is preselected. */
  durations: readonly number[];
  /** The fixed ones. */
  ratios: readonly string[];
  maxReferences: Readonly<Record<SemanticReferenceRole, number>>;
}

const framesAndReferences = ["text", "first-frame", "first-last-frame", "reference"] as const;
const everyMode = [...framesAndReferences, "edit", "extend"] as const;

const ratios = ["16:9", "9:16", "1:1", "4:3", "3:4"];

export const wholeSeconds = (min: number, max: number): number[] =>
  Array.from({ length: max - min + 1 }, (_, index) => min + index);

const profiles: Readonly<Record<string, VelmoraVideoProfile>> = {
  "wan3.0-video": {
    modes: everyMode,
    resolutions: ["720p", "1080p", "480p"],
    durations: wholeSeconds(5, 30),
    ratios,
    maxReferences: { reference_image: 10, reference_video: 5, reference_audio: 5 },
  },
  "MiniMax-H3": {
    modes: framesAndReferences,
    resolutions: ["768P", "2K"],
    durations: wholeSeconds(4, 15),
    ratios,
    maxReferences: { reference_image: 9, reference_video: 3, reference_audio: 3 },
  },
  "seedance-2.5": {
    modes: everyMode,
    resolutions: ["720p", "1080p", "480p"],
    durations: wholeSeconds(4, 30),
    ratios,
    maxReferences: { reference_image: 30, reference_video: 10, reference_audio: 10 },
  },
};

/** What every server takes that makes films in the OpenAI protocol. */
const ownModelProfile: VelmoraVideoProfile = {
  modes: ["text", "first-frame", "reference"],
  resolutions: ["720p"],
  durations: [4, 8, 12],
  ratios: ["16:9", "9:16"],
  maxReferences: { reference_image: 1, reference_video: 0, reference_audio: 0 },
};

export function velmoraVideoProfile(model: string): VelmoraVideoProfile | undefined {
  if (ownModelId.exec(model)?.[1] === "video") return ownModelProfile;
  return Object.hasOwn(profiles, model) ? profiles[model] : undefined;
}
