/*
 * Compares the first bytes of a picture with what its extension promises, so that a renamed file
 * is noticed before it serves as a reference. The extension picks a check from a table, and the
 * check sees at most 64 bytes.
 */
import { open } from "node:fs/promises";
import { extname } from "node:path";
import { hasExpectedImageSignature } from "../../../providers/structured/image-types.ts";

const isJpeg = (head: Buffer) => hasExpectedImageSignature(head, "image/jpeg");
/**
 * Four bytes of box size come before "ftyp", and one of the brands may stand anywhere after it.
 * Latin-1 turns each byte into one character, and the s flag lets the dot match line break bytes
 * too.
 */
const isHeif = (head: Buffer) => /^.{4}ftyp.*(?:heic|heix|hevc|hevx|mif1|msf1)/s.test(head.toString("latin1"));

const SIGNATURES: Record<string, (head: Buffer) => boolean> = {
  ".png": (head) =>
    head.length >= 24 && hasExpectedImageSignature(head, "image/png") && head.toString("latin1", 12, 16) === "IHDR",
  ".jpg": isJpeg,
  ".jpeg": isJpeg,
  ".webp": (head) => hasExpectedImageSignature(head, "image/webp"),
  ".heic": isHeif,
  ".heif": isHeif,
};

/** True if the file begins as its extension says. */
export async function imageSignature(path: string): Promise<boolean> {
  // The handle is closed when the function is left, also if reading fails.
  await using file = await open(path);
  const { buffer, bytesRead } = await file.read(Buffer.alloc(64));
  // Cut to what was read, so that the zeros which fill up the buffer of a short file aren't taken
  // for content. An extension without an entry, such as .gif, gives false.
  return SIGNATURES[extname(path).toLowerCase()]?.(buffer.subarray(0, bytesRead)) ?? false;
}
