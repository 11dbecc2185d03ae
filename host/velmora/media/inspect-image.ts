import { loadImageLibrary } from "../../core/image-library.ts";
import type { ImageMimeType } from "./signatures.ts";

export interface InspectedImage {
  mimeType: ImageMimeType;
  width: number;
  height: number;
}

const mimeByFormat: Record<string, ImageMimeType> = { png: "image/png", jpeg: "image/jpeg", webp: "image/webp" };

/** Decodes every pixel, since a sound header says nothing about the rest. Null for a format that the gateway doesn't use. */
export async function inspectImage(bytes: Uint8Array): Promise<InspectedImage | null> {
  const sharp = await loadImageLibrary();
  const open = () => sharp(bytes, { failOn: "error", limitInputPixels: 100_000_000 });
  const { format, width, height } = await open().metadata();
  const mimeType = mimeByFormat[format];
  if (!mimeType || !width || !height) return null;
  await open().stats();
  return { mimeType, width, height };
}
