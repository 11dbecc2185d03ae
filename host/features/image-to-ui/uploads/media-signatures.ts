/*
 * Ties each accepted media type to its file extension and to a test of its first bytes. The
 * table's keys are also the list of accepted types, so a type added there is accepted by both
 * checks at the end. Only the header and a least length are tested, not whether the file can be
 * decoded.
 */
import type { ImageToUiInput } from "../../../../shared/image-to-ui/documents.ts";

interface MediaType {
  extension: string;
  fits(bytes: Buffer): boolean;
}

const png = Buffer.from([137, 80, 78, 71, 13, 10, 26, 10]);
const jpeg = Buffer.from([255, 216, 255]);

/**
 * A shorter buffer gives a shorter slice, which isn't equal, so no length check is needed.
 */
export const isPng = (bytes: Buffer) => bytes.subarray(0, 8).equals(png);
export const isJpeg = (bytes: Buffer) => bytes.subarray(0, 3).equals(jpeg);
export const isWebp = (bytes: Buffer) =>
  bytes.toString("latin1", 0, 4) === "RIFF" && bytes.toString("latin1", 8, 12) === "WEBP";

export const MEDIA_TYPES: Record<ImageToUiInput["mimeType"], MediaType> = {
  "image/png": { extension: "png", fits: (bytes) => bytes.length >= 24 && isPng(bytes) },
  "image/jpeg": { extension: "jpg", fits: (bytes) => bytes.length >= 4 && isJpeg(bytes) },
  "image/webp": { extension: "webp", fits: (bytes) => bytes.length >= 16 && isWebp(bytes) },
  "video/mp4": {
    extension: "mp4",
    fits: (bytes) => bytes.length >= 16 && bytes.toString("latin1", 4, 8) === "ftyp",
  },
};

/**
 * Object.hasOwn keeps inherited names such as "toString" from passing as types.
 */
export const isMediaType = (type: unknown): type is ImageToUiInput["mimeType"] =>
  typeof type === "string" && Object.hasOwn(MEDIA_TYPES, type);

/** Whether the content is what its type says. */
export const validSignature = (type: unknown, bytes: Buffer): boolean =>
  isMediaType(type) && MEDIA_TYPES[type].fits(bytes);
