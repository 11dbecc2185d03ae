/**
 * Recognizes an image by its first bytes instead of its stated type, and writes images as base64
 * data URLs.
 */
const signatures: Readonly<Record<string, (head: string) => boolean>> = {
  "image/png": (head) => head.startsWith("\x89PNG\r\n\x1a\n"),
  "image/jpeg": (head) => head.startsWith("\xff\xd8\xff"),
  "image/webp": (head) => head.startsWith("RIFF") && head.startsWith("WEBP", 8),
  "image/gif": (head) => head.startsWith("GIF8"),
};

export function hasExpectedImageSignature(bytes: Uint8Array, mimeType: string): boolean {
  return signatures[mimeType]?.(headOf(bytes)) ?? false;
}

/** The type that the first bytes of an image tell. */
export function imageTypeOf(bytes: Uint8Array): string | undefined {
  return Object.keys(signatures).find((mimeType) => hasExpectedImageSignature(bytes, mimeType));
}

export function imageDataUrl(bytes: Buffer, mimeType: string): string {
  return `data:${mimeType};base64,${bytes.toString("base64")}`;
}

/**
 * Twelve bytes reach the end of the longest check, WEBP at offsets 8 to 11. Latin1 keeps one
 * character per byte, so "\xff" matches byte 255.
 */
function headOf(bytes: Uint8Array): string {
  return Buffer.from(bytes.subarray(0, 12)).toString("latin1");
}
