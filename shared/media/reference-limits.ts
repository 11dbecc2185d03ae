// The files that a generation may take as references: their roles, types and sizes.
import type { SemanticReferenceRole } from "../account/media-models.ts";
import { isOneOf } from "../rules.ts";

const MiB = 1024 * 1024;

/** A reference of an image request has to be smaller than this. */
export const PROMPT_CORVANTA_REFERENCE_MAX_BYTES = 3 * MiB;
/** A whole image request to the relay, as JSON. */
export const PROMPT_CORVANTA_IMAGE_REQUEST_MAX_BYTES = 32 * MiB;
export const MAX_PROMPT_CORVANTA_REFERENCE_IMAGES = 8;
/** All references of one video together. */
export const MAX_REFERENCE_BYTES = 64 * MiB;

export const IMAGE_REFERENCE_ROLES = [
  ...["subject", "background", "style", "composition", "color"],
  ...["lighting", "material", "typography", "other"],
] as const;
export type ImageReferenceRole = (typeof IMAGE_REFERENCE_ROLES)[number];
export const isImageReferenceRole = isOneOf(IMAGE_REFERENCE_ROLES);

export type ReferenceKind = "image" | "video" | "audio";
export const isReferenceKind = isOneOf<ReferenceKind>(["image", "video", "audio"]);

export type FrameRole = "first_frame" | "last_frame";
export type VideoReferenceRole = FrameRole | SemanticReferenceRole;

export const SEMANTIC_ROLES: readonly SemanticReferenceRole[] = [
  "reference_image",
  "reference_video",
  "reference_audio",
];
export const isSemanticRole = isOneOf(SEMANTIC_ROLES);
export const isFrameRole = isOneOf<FrameRole>(["first_frame", "last_frame"]);
export const isVideoReferenceRole = (value: unknown): value is VideoReferenceRole =>
  isFrameRole(value) || isSemanticRole(value);

export const KIND_OF_ROLE: Readonly<Record<VideoReferenceRole, ReferenceKind>> = {
  first_frame: "image",
  last_frame: "image",
  reference_image: "image",
  reference_video: "video",
  reference_audio: "audio",
};

export const REFERENCE_KIND_NAMES: Readonly<Record<ReferenceKind, string>> = {
  image: "图片",
  video: "视频",
  audio: "音频",
};

export interface ReferenceType {
  kind: ReferenceKind;
  mimeType: string;
  /** A file has to be smaller than this. */
  maxBytes: number;
}

const image = (mimeType: string): ReferenceType => ({ kind: "image", mimeType, maxBytes: 30 * MiB });
const video = (mimeType: string): ReferenceType => ({ kind: "video", mimeType, maxBytes: 50 * MiB });
const audio = (mimeType: string): ReferenceType => ({ kind: "audio", mimeType, maxBytes: 15 * MiB });

/** By extension, in lower case. */
export const REFERENCE_TYPES: Readonly<Record<string, ReferenceType>> = {
  ".png": image("image/png"),
  ".jpg": image("image/jpeg"),
  ".jpeg": image("image/jpeg"),
  ".webp": image("image/webp"),
  ".heic": image("image/heic"),
  ".heif": image("image/heif"),
  ".mp4": video("video/mp4"),
  ".mov": video("video/quicktime"),
  ".wav": audio("audio/wav"),
  ".mp3": audio("audio/mpeg"),
};

/** What browsers and systems also call these files. */
const OTHER_AUDIO_TYPES = ["audio/x-wav", "audio/wave", "audio/mp3"];

export function isReferenceMimeType(kind: ReferenceKind, mimeType: string): boolean {
  if (kind === "audio" && OTHER_AUDIO_TYPES.includes(mimeType)) return true;
  return Object.values(REFERENCE_TYPES).some((type) => type.kind === kind && type.mimeType === mimeType);
}

/** A local file that has passed the checks for a video job. */
export interface VideoReferenceFile {
  path: string;
  name: string;
  kind: ReferenceKind;
  role: VideoReferenceRole;
  mimeType: string;
  size: number;
}
