// Cleans the reference lists of a context. Each function keeps the valid items and adds its codes to `errors`.
import { isRecord, isText } from "../../rules.ts";
import { isSafeIdentifier, isSafeLabel } from "../identifiers.ts";
import {
  isImageReferenceRole,
  isReferenceKind,
  isReferenceMimeType,
  isVideoReferenceRole,
  KIND_OF_ROLE,
  MAX_PROMPT_CORVANTA_REFERENCE_IMAGES,
} from "../reference-limits.ts";
import type { ImageReference, RevisionValidationCode, VideoReference } from "./records.ts";

export function sanitizeImageReferences(value: unknown, errors: RevisionValidationCode[]): ImageReference[] {
  const items = listOf(value, errors);
  if (items.length > MAX_PROMPT_CORVANTA_REFERENCE_IMAGES) errors.push("image_reference_limit_exceeded");
  return items.slice(0, MAX_PROMPT_CORVANTA_REFERENCE_IMAGES).flatMap((item) => {
    const reference = cleanReference(item);
    if (reference?.kind === "image" && isImageReferenceRole(reference.role)) return [reference as ImageReference];
    errors.push("image_reference_invalid");
    return [];
  });
}

/** Beside legacy settings, which are not `canonical`, a video has at most one reference, of the role "smart". */
export function sanitizeVideoReferences(
  value: unknown,
  errors: RevisionValidationCode[],
  canonical: boolean,
): VideoReference[] {
  const items = listOf(value, errors);
  if (!canonical && items.length > 1) errors.push("video_reference_limit_exceeded");
  return items.flatMap((item) => {
    const reference = cleanReference(item);
    const role = reference?.role;
    const fits = canonical ? isVideoReferenceRole(role) && KIND_OF_ROLE[role] === reference?.kind : role === "smart";
    if (fits) return [reference as VideoReference];
    errors.push("video_reference_invalid");
    return [];
  });
}

function listOf(value: unknown, errors: RevisionValidationCode[]): unknown[] {
  if (Array.isArray(value)) return value;
  errors.push("shape_invalid");
  return [];
}

/** Leaves the role to the caller. */
function cleanReference(item: unknown) {
  if (!isRecord(item)) return null;
  const { id, name, kind, role, mimeType } = item;
  if (!isSafeIdentifier(id) || !isSafeLabel(name) || !isReferenceKind(kind)) return null;
  if (!isText(mimeType)) return { id, name, kind, role };
  return isReferenceMimeType(kind, mimeType) ? { id, name, kind, role, mimeType } : null;
}
