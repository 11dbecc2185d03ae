import type { SemanticReferenceRole } from "../../../../../shared/account/media-models.ts";
import {
  isVideoReferenceRole,
  MAX_REFERENCE_BYTES,
  REFERENCE_TYPES,
  type ReferenceKind,
  type VideoReferenceRole,
} from "../../../../../shared/media/reference-limits.ts";

const MiB = 1024 * 1024;

/** A file has to be smaller than this. The gateway takes smaller pictures than the relay does. */
export const PROMPT_CORVANTA_VIDEO_REFERENCE_MAX_BYTES: Readonly<Record<ReferenceKind, number>> = {
  image: 24 * MiB,
  video: 50 * MiB,
  audio: 15 * MiB,
};
/** All references of a draft together; exactly this much is allowed. */
export const PROMPT_CORVANTA_VIDEO_REFERENCE_TOTAL_BYTES = MAX_REFERENCE_BYTES;

const fileFilter = (...kinds: ReferenceKind[]) => {
  const types = Object.values(REFERENCE_TYPES).filter(({ kind }) => kinds.includes(kind));
  return [...new Set(types.map(({ mimeType }) => mimeType))].join(",");
};

/** These only narrow the system's file dialog. */
export const PROMPT_CORVANTA_VIDEO_REFERENCE_ACCEPT = fileFilter("image", "video", "audio");
export const PROMPT_CORVANTA_VIDEO_SOURCE_ACCEPT = fileFilter("video");
export const PROMPT_CORVANTA_VIDEO_EDIT_REFERENCE_ACCEPT = fileFilter("image", "audio");

/** Undefined for a file that no video can take. */
export function referenceKind({ name }: { name: string }): ReferenceKind | undefined {
  const extension = name.slice(name.lastIndexOf(".") + 1).toLowerCase();
  return REFERENCE_TYPES[`.${extension}`]?.kind;
}

export const roleForReference = (kind: ReferenceKind): SemanticReferenceRole => `reference_${kind}`;

/** The assistant calls every reference of a video "smart". */
export const canonicalVideoReferenceRole = ({
  kind,
  role,
}: {
  kind: ReferenceKind;
  role: string;
}): VideoReferenceRole => (isVideoReferenceRole(role) ? role : roleForReference(kind));
