// What the first bytes of a file say about its type.

export const imageSuffixes = { "image/png": "png", "image/jpeg": "jpg", "image/webp": "webp" } as const;
/**
 * The keys above are the one list of image types, so a type added there widens this union too.
 */
export type ImageMimeType = keyof typeof imageSuffixes;

/**
 * Only own keys count, so an inherited name such as "toString" is refused.
 */
export const isImageMimeType = (type: string): type is ImageMimeType => Object.hasOwn(imageSuffixes, type);

/**
 * One character per byte, so signatures compare as strings. Twelve bytes just reach the end of a
 * mark at offset 8; a shorter file gives a shorter head.
 */
const headOf = (bytes: Uint8Array) => String.fromCharCode(...bytes.subarray(0, 12));

export function imageTypeOf(bytes: Uint8Array): ImageMimeType | undefined {
  const head = headOf(bytes);
  if (head.startsWith("\x89PNG\r\n\x1a\n")) return "image/png";
  if (head.startsWith("\xff\xd8\xff")) return "image/jpeg";
  return head.startsWith("RIFF") && head.startsWith("WEBP", 8) ? "image/webp" : undefined;
}

export const isVerifiedMp4 = (bytes: Uint8Array): boolean => headOf(bytes).startsWith("ftyp", 4);

export function audioTypeOf(bytes: Uint8Array): string | undefined {
  const head = headOf(bytes);
  // Eleven set bits start an MPEG frame: 0xff, then a byte from 0xe0 up, as in ff fb.
  const isMpegFrame = bytes[0] === 0xff && (bytes[1] ?? 0) >= 0xe0;
  if (head.startsWith("RIFF") && head.startsWith("WAVE", 8)) return "audio/wav";
  if (head.startsWith("ID3") || isMpegFrame) return "audio/mpeg";
  if (head.startsWith("OggS")) return "audio/ogg";
  if (head.startsWith("fLaC")) return "audio/flac";
  return isVerifiedMp4(bytes) ? "audio/mp4" : undefined;
}
