/*
 * Downloads one image over HTTP in successive ranges of 1 MiB and returns its bytes with the type
 * found in them. The address is checked before any request, and one deadline covers all requests
 * and the reading of their bodies. The first partial answer fixes the size and the validator, and
 * each later range must repeat both. A host that ignores ranges may send the whole file, but only
 * as its first answer. Failures during the transfer reach the caller as ImageDownloadError.
 */
import { readBody } from "../../core/http/read-body.ts";
import { checkedImageLocator, ImageDownloadError } from "./image-address.ts";
import { contentTypeOf, Deadline, declaredLength, type Fetch, isEncoded, isRedirect } from "./media-http.ts";
import { MAX_IMAGE_BYTES as MAX_BYTES } from "./media-input.ts";
import { type ImageMimeType, imageTypeOf, isImageMimeType } from "./signatures.ts";

export interface ImageContent {
  bytes: Uint8Array;
  mimeType: ImageMimeType;
}

const CHUNK_BYTES = 1024 * 1024;
const MAX_DOWNLOAD_MS = 120_000;

/** The one version of the file to which all ranges must belong. */
interface FileVersion {
  size: number;
  validatorHeader: "etag" | "last-modified";
  validator: string;
}

/** Fetches a generated image in ranges, trusting nothing that its host says. */
export async function downloadImage(
  locator: string,
  fetchImpl: Fetch,
  timeoutMs: number,
  imageHost?: string,
): Promise<ImageContent> {
  const address = checkedImageLocator(locator, imageHost);
  const deadline = new Deadline(Math.min(timeoutMs, MAX_DOWNLOAD_MS));
  try {
    // The await matters: without it, `finally` would abort the signal while the first request is
    // still running, and `catch` would miss the rejection.
    return await fetchRanges(address, fetchImpl, deadline.signal);
  } catch (error) {
    // An abort or a network error has no code of its own, so the deadline tells whether time ran
    // out.
    throw error instanceof ImageDownloadError ? error : new ImageDownloadError(deadline.failureCode);
  } finally {
    deadline.end();
  }
}

async function fetchRanges(address: string, fetchImpl: Fetch, signal: AbortSignal): Promise<ImageContent> {
  const pieces: Uint8Array[] = [];
  let received = 0;
  let version: FileVersion | undefined;
  let declaredType: string | undefined;
  // At most 24 requests (24 MiB / 1 MiB). Before the first answer the size is undefined, which
  // never equals `received`, so the loop starts.
  for (let number = 0; number < MAX_BYTES / CHUNK_BYTES && received !== version?.size; number += 1) {
    // The end is inclusive. For a file of 2,500,008 bytes the ranges are 0-1048575,
    // 1048576-2097151 and 2097152-2500007.
    const end = Math.min(received + CHUNK_BYTES, version?.size ?? MAX_BYTES) - 1;
    const response = await fetchImpl(address, {
      headers: { Range: `bytes=${received}-${end}`, ...(version && { "If-Range": version.validator }) },
      redirect: "manual",
      credentials: "omit",
      referrerPolicy: "no-referrer",
      signal,
    });
    const { status: httpStatus, headers } = response;
    if (isRedirect(response)) throw new ImageDownloadError("redirect_rejected", { httpStatus });
    // A whole file in reply to a later range means that the file has changed.
    const isWholeFile = httpStatus === 200 && number === 0;
    if (httpStatus !== 206 && !isWholeFile) throw new ImageDownloadError("http_error", { httpStatus });
    const type = contentTypeOf(headers);
    declaredType ??= type;
    if (!isImageMimeType(type) || type !== declaredType) throw new ImageDownloadError("invalid_content_type");
    if (!isWholeFile) version = checkedRange(headers, received, end, version);
    const rangeLength = version ? Math.min(end + 1, version.size) - received : null;
    for await (const piece of readAnswer(response, rangeLength, signal)) {
      pieces.push(piece);
      received += piece.length;
    }
    // Without a version the loop condition can't see that the file is complete, and would ask for
    // more.
    if (isWholeFile) break;
  }
  if (received === 0 || received < (version?.size ?? 0)) throw new ImageDownloadError("truncated_content");
  const bytes = Buffer.concat(pieces);
  const mimeType = imageTypeOf(bytes);
  if (!mimeType || mimeType !== declaredType) throw new ImageDownloadError("invalid_image_data");
  return { bytes, mimeType };
}

const isStrongTag = (value: string) => /^"[^"\r\n]*"$/.test(value);
/**
 * Date.parse accepts many spellings, so the text must also survive the round trip unchanged. The
 * finite check keeps out the text "Invalid Date", which would equal itself.
 */
const isHttpDate = (value: string) => Number.isFinite(Date.parse(value)) && new Date(value).toUTCString() === value;

function checkedRange(headers: Headers, start: number, end: number, earlier: FileVersion | undefined): FileVersion {
  const range = /^bytes (\d+)-(\d+)\/(\d+)$/.exec(headers.get("content-range") ?? "");
  // The first answer chooses the kind of validator and later ones keep to it, so a tag is never
  // compared with a date.
  const validatorHeader =
    earlier?.validatorHeader ?? (isStrongTag(headers.get("etag") ?? "") ? "etag" : "last-modified");
  const validator = headers.get(validatorHeader) ?? "";
  const isValidator = validatorHeader === "etag" ? isStrongTag : isHttpDate;
  if (!range || !isValidator(validator)) throw new ImageDownloadError("invalid_image_range");
  const [first, last, size] = range.slice(1).map(Number) as [number, number, number];
  if (size < 1 || size > MAX_BYTES) throw new ImageDownloadError("response_too_large");
  // A file may end before the range does: with a size of 500, the answer to 0-1048575 must be
  // 0-499.
  const isAsked = first === start && last === Math.min(end, size - 1);
  const isSameFile = !earlier || (earlier.size === size && earlier.validator === validator);
  if (!isAsked || !isSameFile || isEncoded(headers)) throw new ImageDownloadError("invalid_image_range");
  return { size, validatorHeader, validator };
}

async function* readAnswer({ headers, body }: Response, rangeLength: number | null, signal: AbortSignal) {
  const declared = declaredLength(headers);
  if (declared === "invalid") throw new ImageDownloadError("invalid_content_length");
  if (declared !== null && declared > MAX_BYTES) throw new ImageDownloadError("response_too_large");
  // A range has a known length. A whole file has only its declared one, and if that is null too,
  // just MAX_BYTES limits it.
  const expected = rangeLength ?? declared;
  if (declared !== null && declared !== expected) throw new ImageDownloadError("truncated_content");
  if (!body) throw new ImageDownloadError("invalid_image_data");
  let length = 0;
  for await (const piece of readBody(body, signal)) {
    length += piece.length;
    // Checked before the yield, so that bytes beyond the limit never reach the caller's pieces.
    if (length > (expected ?? MAX_BYTES)) throw new ImageDownloadError("response_too_large");
    yield piece;
  }
  if (length < (expected ?? 0)) throw new ImageDownloadError("truncated_content");
}
