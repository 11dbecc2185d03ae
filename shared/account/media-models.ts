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

/** The model of an id, whose letter case counts. */
export function velmoraMediaModel(id: string): VelmoraMediaModel | undefined {
  return VELMORA_MEDIA_MODELS.find((model) => model.id === id);
}

export type VideoMode = "text" | "first-frame" | "first-last-frame" | "reference" | "edit" | "extend";
export type SemanticReferenceRole = "reference_image" | "reference_video" | "reference_audio";

export interface VelmoraVideoProfile {
  modes: readonly VideoMode[];
  /** The first is preselected. */
  resolutions: readonly string[];
  /** In whole seconds; the shortest is preselected. */
  minDurationSeconds: number;
  maxDurationSeconds: number;
  maxReferences: Readonly<Record<SemanticReferenceRole, number>>;
}

const framesAndReferences = ["text", "first-frame", "first-last-frame", "reference"] as const;
const everyMode = [...framesAndReferences, "edit", "extend"] as const;

export const VELMORA_VIDEO_PROFILES: Readonly<Record<string, VelmoraVideoProfile>> = {
  "wan3.0-video": {
    modes: everyMode,
    resolutions: ["720p", "1080p", "480p"],
    minDurationSeconds: 5,
    maxDurationSeconds: 30,
    maxReferences: { reference_image: 10, reference_video: 5, reference_audio: 5 },
  },
  "MiniMax-H3": {
    modes: framesAndReferences,
    resolutions: ["768P", "2K"],
    minDurationSeconds: 4,
    maxDurationSeconds: 15,
    maxReferences: { reference_image: 9, reference_video: 3, reference_audio: 3 },
  },
  "seedance-2.5": {
    modes: everyMode,
    resolutions: ["720p", "1080p", "480p"],
    minDurationSeconds: 4,
    maxDurationSeconds: 30,
    maxReferences: { reference_image: 30, reference_video: 10, reference_audio: 10 },
  },
};

/** The fixed ratios that every video model takes. */
export const VELMORA_VIDEO_RATIOS: readonly string[] = ["16:9", "9:16", "1:1", "4:3", "3:4"];
