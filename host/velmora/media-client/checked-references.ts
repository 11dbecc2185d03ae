/*
 * Admits the reference files of one request as a whole or throws invalidInput; a missing list
 * becomes an empty one and passes.
 */
import type { MediaKind } from "../../../shared/account/media-models.ts";
import {
  isImageRole,
  MAX_IMAGE_BYTES,
  MAX_IMAGE_REFERENCES,
  MAX_REFERENCE_BYTES,
  type VelmoraReference,
} from "../media/media-input.ts";
import { isImageMimeType } from "../media/signatures.ts";
import { invalidInput } from "./media-error.ts";

const maxCount = { image: MAX_IMAGE_REFERENCES, video: 50 };
const videoType = /^video\/(?:mp4|webm|quicktime)$/;
const audioType = /^audio\/(?:mpeg|mp3|mp4|wav|x-wav|ogg|webm|flac)$/;

export function checkedReferences(given: VelmoraReference[] | undefined, kind: MediaKind): VelmoraReference[] {
  const references = given ?? [];
  const isValid =
    references.length <= maxCount[kind] &&
    references.every((reference) => reference.bytes.length > 0 && fitsRole(reference, kind)) &&
    references.reduce((total, { bytes }) => total + bytes.length, 0) <= MAX_REFERENCE_BYTES;
  if (!isValid) throw invalidInput();
  return references;
}

/**
 * For an image request the role is ignored and the file must be an image. A video request judges
 * each file by its role, so one without a role is refused. Images have a size limit of their own,
 * films and sounds only the one on the total.
 */
function fitsRole({ bytes, mimeType, role }: VelmoraReference, kind: MediaKind): boolean {
  if (kind === "image" || (role && isImageRole(role)))
    return isImageMimeType(mimeType) && bytes.length <= MAX_IMAGE_BYTES;
  if (role === "reference_video") return videoType.test(mimeType);
  return role === "reference_audio" && audioType.test(mimeType);
}
