/*
 * Guards the pictures that go to the gateway and come back from it. Both checks first test the
 * signature, which needs no image library, then read the metadata and bound the dimensions; only a
 * returned picture is decoded in full and encoded again. Every refusal is thrown as a
 * generation_failed error.
 */
import type { Metadata } from "sharp";
import { loadImageLibrary } from "../../../core/image-library.ts";
import { ImageToUiError } from "../failure.ts";
import { isJpeg, isPng, isWebp } from "../uploads/media-signatures.ts";
import { LONGEST_SIDE, MAX_PNG_BYTES, MOST_PIXELS } from "./picture-limits.ts";

export const failed = (message: string, cause?: unknown) => new ImageToUiError("generation_failed", message, { cause });

export const hasRasterSignature = (bytes: Buffer) => isPng(bytes) || isJpeg(bytes) || isWebp(bytes);

/**
 * Anything but image/png is tested as WebP, so a JPEG reference is refused whatever its declared
 * type.
 */
const hasReferenceSignature = (bytes: Buffer, mimeType: string) => (mimeType === "image/png" ? isPng : isWebp)(bytes);

/** Refuses a picture that the gateway couldn't read as what it is declared to be. */
export async function validateReference(bytes: Buffer, mimeType: string): Promise<void> {
  if (bytes.length > MAX_PNG_BYTES || !hasReferenceSignature(bytes, mimeType)) throw failed("Invalid reference");
  const { format, ...size } = await readMetadata(bytes);
  if (format !== (mimeType === "image/png" ? "png" : "webp") || !hasUsableSize(size)) throw failed("Invalid reference");
}

/** Any picture that the gateway may send, as a PNG. */
export async function normalizeImage(bytes: Buffer): Promise<Buffer> {
  if (!hasRasterSignature(bytes)) throw failed("The gateway sent no picture");
  const { format, ...size } = await readMetadata(bytes);
  if (!format || !hasUsableSize(size)) throw failed("The picture is too large");
  try {
    const sharp = await loadImageLibrary();
    const png = await sharp(bytes, { failOn: "error", limitInputPixels: MOST_PIXELS }).png().toBuffer();
    // The PNG can be larger than the bytes that came in, so its own length is checked before it is
    // returned.
    if (png.length > 0 && png.length <= MAX_PNG_BYTES) return png;
  } catch (error) {
    throw failed("The picture can't be decoded", error);
  }
  throw failed("The picture is too large");
}

async function readMetadata(bytes: Buffer): Promise<Metadata> {
  try {
    const sharp = await loadImageLibrary();
    return await sharp(bytes, { failOn: "error" }).metadata();
  } catch (error) {
    throw failed("The picture can't be decoded", error);
  }
}

/**
 * A missing dimension becomes 0 and fails. Both limits count: 8192 x 3906 is 31,997,952 pixels and
 * passes, while 8192 x 8192 keeps to the side limit but has 67,108,864 pixels.
 */
const hasUsableSize = ({ width = 0, height = 0 }: Pick<Partial<Metadata>, "width" | "height">) =>
  width >= 1 && height >= 1 && width <= LONGEST_SIDE && height <= LONGEST_SIDE && width * height <= MOST_PIXELS;
