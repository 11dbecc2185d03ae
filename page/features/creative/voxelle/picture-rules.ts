/*
 * Says which pictures are accepted, and formats file sizes and names.
 */
import type { TextKey } from "./texts.ts";

export const ALLOWED_TYPES = ["image/jpeg", "image/png", "image/webp", "image/bmp", "image/tiff"];
const MEBIBYTE = 1024 * 1024;
const MAX_FILE_BYTES = 20 * MEBIBYTE;
const SOFT_WARN_BYTES = 10 * MEBIBYTE;

export interface Verdict {
  isAccepted: boolean;
  /** Why it is refused, or what to expect. */
  message?: TextKey;
}

export function validateFile({ type, size }: Pick<File, "type" | "size">): Verdict {
  if (!ALLOWED_TYPES.includes(type)) return { isAccepted: false, message: "wrongType" };
  if (size > MAX_FILE_BYTES) return { isAccepted: false, message: "tooLarge" };
  // Both limits are inclusive: exactly 20 MiB is still accepted, with the notice, and exactly 10
  // MiB passes without one.
  return size > SOFT_WARN_BYTES ? { isAccepted: true, message: "large" } : { isAccepted: true };
}

export const formatFileSize = (bytes: number): string =>
  bytes >= MEBIBYTE ? `${(bytes / MEBIBYTE).toFixed(2)} MB` : `${Math.max(1, Math.round(bytes / 1024))} KB`;

/**
 * Cuts only the last extension: a.b.png gives a.b, while .png leaves nothing and gets the fixed
 * name.
 */
export const fileNameStem = (name: string): string => name.replace(/\.[^.]*$/, "") || "voxelle-result";
