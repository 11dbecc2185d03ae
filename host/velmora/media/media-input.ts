import type { SemanticReferenceRole, VideoMode } from "../../../shared/account/media-models.ts";

const MiB = 1024 * 1024;

export const MAX_IMAGE_BYTES = 24 * MiB;
export const MAX_VIDEO_BYTES = 512 * MiB;
/** Of all references of one request together. */
export const MAX_REFERENCE_BYTES = 64 * MiB;
export const MAX_IMAGE_REFERENCES = 8;

export type VelmoraReferenceRole = "first_frame" | "last_frame" | SemanticReferenceRole;

/** A file that the user picked. Without a role it is an image. */
export interface VelmoraReferenceFile {
  path: string;
  role?: VelmoraReferenceRole;
}

export interface VelmoraReference {
  bytes: Buffer<ArrayBuffer>;
  mimeType: string;
  role?: VelmoraReferenceRole;
}

export interface VelmoraImageInput {
  model: string;
  prompt: string;
  aspectRatio: string;
  resolution: string;
  references?: VelmoraReference[];
}

export interface VelmoraVideoInput extends VelmoraImageInput {
  durationSeconds: number;
  mode: VideoMode;
  /** The gateway's models have no switch for sound: any value but null is refused. */
  generateAudio?: boolean | null;
}

export const isImageRole = (role: string | undefined): boolean =>
  role === undefined || ["first_frame", "last_frame", "reference_image"].includes(role);
