import { readFile, stat } from "node:fs/promises";
import { isAbsolute } from "node:path";
import { inspectImage } from "./inspect-image.ts";
import {
  isImageRole,
  MAX_IMAGE_BYTES,
  MAX_REFERENCE_BYTES,
  type VelmoraReference,
  type VelmoraReferenceFile,
} from "./media-input.ts";
import { audioTypeOf, isVerifiedMp4 } from "./signatures.ts";

/** Loads the picked files, and proves by its content that each is what its role says. */
export async function prepareVelmoraReferences(files: readonly VelmoraReferenceFile[]): Promise<VelmoraReference[]> {
  const references: VelmoraReference[] = [];
  let total = 0;
  for (const { path, role } of files) {
    const file = isAbsolute(path) ? await stat(path) : null;
    if (!file?.isFile()) throw new Error("invalid_velmora_reference");
    total += file.size;
    if (file.size === 0 || total > MAX_REFERENCE_BYTES) throw new Error("velmora_reference_too_large");
    const bytes = await readFile(path);
    const mimeType = await typeForRole(bytes, role);
    if (!mimeType) throw new Error("invalid_velmora_reference");
    references.push({ bytes, mimeType, ...(role && { role }) });
  }
  return references;
}

async function typeForRole(bytes: Buffer, role: string | undefined): Promise<string | undefined> {
  if (role === "reference_video") return isVerifiedMp4(bytes) ? "video/mp4" : undefined;
  if (role === "reference_audio") return audioTypeOf(bytes);
  if (!isImageRole(role)) return undefined;
  if (bytes.length > MAX_IMAGE_BYTES) throw new Error("velmora_reference_too_large");
  // Of a picture that it can't decode, the image library speaks in its own words.
  return (await inspectImage(bytes).catch(() => null))?.mimeType;
}
