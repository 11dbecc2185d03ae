// The images of a structured request. Paths come from attachments whose files can have changed since, so each file is
// opened without following links and compared before, at and after reading.
import type { BigIntStats } from "node:fs";
import { constants, type FileHandle, lstat, open } from "node:fs/promises";
import { isNonBlank } from "../../../shared/rules.ts";
import type { PromptAttachmentSnapshot } from "../../../shared/session/queue/submission.ts";
import { StructuredProviderError } from "../provider-errors.ts";
import { hasExpectedImageSignature, imageDataUrl } from "./image-types.ts";
import { throwIfStructuredAborted } from "./structured-request.ts";

/** As many as the image studio takes as references. */
export const STRUCTURED_VISION_IMAGE_COUNT_MAX = 8;
export const STRUCTURED_VISION_IMAGE_MAX_BYTES = 10 * 1024 * 1024;
/**
 * Four images of the greatest size fit exactly, so eight are possible only when they are smaller
 * on average.
 */
export const STRUCTURED_VISION_TOTAL_MAX_BYTES = 40 * 1024 * 1024;

const chunkBytes = 65_536;
const acceptedTypes = ["image/png", "image/jpeg", "image/webp"];

export type VisionAttachment = Pick<PromptAttachmentSnapshot, "kind" | "path" | "mimeType" | "size">;

/** One data URL for each attachment. */
export async function loadStructuredVisionImages(
  attachments: readonly VisionAttachment[],
  abortSignal?: AbortSignal,
): Promise<string[]> {
  // The returned types are trimmed and in lower case, and the loop below uses these instead of the
  // declared ones.
  const images = requireImageMetadata(attachments);
  const dataUrls: string[] = [];
  let totalBytes = 0;
  for (const { path, mimeType } of images) {
    // Checked before each image, so an abort between two files stops the loading without touching
    // the next one.
    throwIfStructuredAborted({ abortSignal });
    // lstat describes a link itself and not its target, so a link fails the isFile check below.
    // The bigint form keeps large inode numbers exact for the later comparisons.
    const listed = await lstat(path, { bigint: true }).catch(() => {
      throw refused("Structured vision image is unavailable.");
    });
    if (!listed.isFile() || listed.size > STRUCTURED_VISION_IMAGE_MAX_BYTES) {
      throw refused("Structured vision attachment is not a bounded regular file.");
    }
    // The real sizes are added up again because a declared size can be null or out of date. The
    // conversion loses nothing, as the size is at most 10 MiB here, and a file that breaks the
    // total is refused before it is read.
    totalBytes += Number(listed.size);
    requireTotalWithinLimit(totalBytes);
    dataUrls.push(imageDataUrl(await readBoundedVisionFile(path, mimeType, listed, abortSignal), mimeType));
  }
  return dataUrls;
}

/** Refuses what the attachments themselves tell, before any file is touched. */
function requireImageMetadata(attachments: readonly VisionAttachment[]): { path: string; mimeType: string }[] {
  // Zero attachments are refused like nine are, so the caller never gets an empty list of URLs.
  if (!Array.isArray(attachments) || !isBetween(attachments.length, 1, STRUCTURED_VISION_IMAGE_COUNT_MAX)) {
    throw refused(`Structured vision requires 1-${STRUCTURED_VISION_IMAGE_COUNT_MAX} image attachments.`);
  }
  let totalBytes = 0;
  return attachments.map(({ kind, path, mimeType, size }) => {
    // " Image/PNG " becomes "image/png", and a missing type becomes empty text, which is not among
    // the accepted types.
    const type = mimeType?.trim().toLowerCase() ?? "";
    if (kind !== "image" || !acceptedTypes.includes(type) || !isNonBlank(path)) {
      throw refused("Structured vision accepts only PNG, JPEG, or WebP images.");
    }
    if (size !== null && !isBetween(size, 0, STRUCTURED_VISION_IMAGE_MAX_BYTES)) {
      throw refused("Structured vision image metadata exceeds the byte limit.");
    }
    // An unknown size counts as nothing here; the loader counts the file's real size later.
    totalBytes += size ?? 0;
    requireTotalWithinLimit(totalBytes);
    return { path, mimeType: type };
  });
}

/**
 * Reads the file that the caller listed, and returns its bytes only if the handle, the path and
 * the length read still agree with that listing. The handle is closed on each way out.
 */
async function readBoundedVisionFile(
  path: string,
  mimeType: string,
  listed: BigIntStats,
  abortSignal?: AbortSignal,
): Promise<Buffer> {
  // Stays undefined when open fails, which is why the finally block closes it conditionally.
  let file: FileHandle | undefined;
  try {
    // Windows has no such flag; there the comparisons alone tell.
    file = await open(path, constants.O_RDONLY | (constants.O_NOFOLLOW ?? 0));
    // Asks the handle and not the path, so this describes the very file that will be read, even if
    // the path was replaced after the listing.
    const opened = await file.stat({ bigint: true });
    if (!isSameFile(opened, listed)) {
      throw refused("Structured vision attachment changed before it could be read.");
    }
    // One byte more than allowed is requested, so a file of the full 10 MiB that grows meanwhile
    // yields a length different from its opened size instead of passing as complete.
    const bytes = await readAtMost(file, STRUCTURED_VISION_IMAGE_MAX_BYTES + 1, abortSignal);
    const after = await lstat(path, { bigint: true });
    // The path must still lead to the opened file, and the bytes must be as many as it had on
    // opening. A file that shrank or grew during the read fails one of these.
    if (!isSameFile(after, opened) || BigInt(bytes.length) !== opened.size) {
      throw refused("Structured vision attachment changed while it was being read.");
    }
    // The declared type goes into the data URL, so the bytes have to bear it out: PNG bytes
    // declared as image/jpeg end here.
    if (!hasExpectedImageSignature(bytes, mimeType)) {
      throw refused("Structured vision image bytes failed validation.");
    }
    return bytes;
  } catch (error) {
    // An abort makes the read fail too, so it is looked for first; otherwise it would be reported
    // as an unreadable attachment. The refusals thrown above keep their own message.
    throwIfStructuredAborted({ abortSignal });
    throw error instanceof StructuredProviderError
      ? error
      : refused("Structured vision image could not be read safely.");
  } finally {
    await file?.close();
  }
}

/**
 * Collects at most the given number of bytes. The end of a read stream is inclusive, hence the
 * minus one, and autoClose is off because readBoundedVisionFile still owns the handle.
 */
async function readAtMost(file: FileHandle, most: number, signal?: AbortSignal): Promise<Buffer> {
  const chunks: Buffer[] = [];
  for await (const chunk of file.createReadStream({
    highWaterMark: chunkBytes,
    end: most - 1,
    autoClose: false,
    signal,
  })) {
    chunks.push(chunk);
  }
  return Buffer.concat(chunks);
}

/**
 * Device and inode together identify a file, and the size reveals one that was changed in place to
 * another length. Only the first argument is tested for being a regular file, so the newer result
 * goes there.
 */
function isSameFile(one: BigIntStats, other: BigIntStats): boolean {
  return one.isFile() && one.dev === other.dev && one.ino === other.ino && one.size === other.size;
}

function requireTotalWithinLimit(totalBytes: number): void {
  if (totalBytes > STRUCTURED_VISION_TOTAL_MAX_BYTES) {
    throw refused("Structured vision attachments exceed the total byte limit.");
  }
}

/**
 * Both ends are included. Fractions, NaN and values that are not numbers fail the integer test, so
 * a malformed size is refused as well.
 */
function isBetween(value: number, least: number, most: number): boolean {
  return Number.isSafeInteger(value) && value >= least && value <= most;
}

function refused(message: string): StructuredProviderError {
  return new StructuredProviderError("invalid_attachments", message);
}
