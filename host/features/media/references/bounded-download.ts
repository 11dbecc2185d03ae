/*
 * Downloads a file into memory under limits on time, size and type, and turns each fault into a
 * message that the caller chose. `withinDeadline` makes the signal, and `downloadBounded` passes
 * it to the request and to the reading of the body. Several downloads can run inside one deadline
 * and then share its 15 seconds.
 */
import { readCappedBody } from "../../../core/http/read-body.ts";
import type { ServiceFetch } from "../service-fetch.ts";

export const DOWNLOAD_DEADLINE_MS = 15_000;
export const MAX_IMAGE_BYTES = 24 * 1024 * 1024;

export interface DownloadRules {
  maxBytes: number;
  types: readonly string[];
  /** A compressed body is longer than its declared length. */
  mayBeCompressed: boolean;
  /** The message of each failure. */
  codes: Record<"failed" | "tooLarge" | "type" | "empty" | "incomplete", string>;
}

/** Gives `work` 15 seconds, and ends its requests when it is over. */
export async function withinDeadline<Result>(
  code: string,
  work: (signal: AbortSignal) => Promise<Result>,
): Promise<Result> {
  const ending = new AbortController();
  // The error is the abort's reason, which lets the `catch` below find it again.
  const timer = setTimeout(() => ending.abort(new Error(code)), DOWNLOAD_DEADLINE_MS);
  try {
    return await work(ending.signal);
  } catch (error) {
    // After the deadline, requests fail with errors of their own, and the reason replaces them. If
    // the work failed by itself there is no reason yet, and its own error goes on.
    throw ending.signal.reason ?? error;
  } finally {
    clearTimeout(timer);
    // Runs after the `catch`, so this abort is not taken for the deadline. It ends requests that
    // the work left open.
    ending.abort();
  }
}

/** Without cookies and redirects. The size is tested as declared, while it arrives, and when it is whole. */
export async function downloadBounded(
  url: string,
  { maxBytes, types, mayBeCompressed, codes }: DownloadRules,
  fetcher: ServiceFetch,
  signal: AbortSignal,
): Promise<{ bytes: Buffer; mimeType: string }> {
  const response = await fetcher(url, { credentials: "omit", redirect: "manual", signal }).catch((cause) => {
    throw new Error(codes.failed, { cause });
  });
  const { headers } = response;
  // With `manual`, a redirect arrives as an answer that is not ok. An answer may have an empty
  // `url`, and then there is nothing to compare.
  if (!response.ok || response.redirected || (response.url && response.url !== url)) throw new Error(codes.failed);
  const declared = headers.get("content-length");
  // A missing length is accepted, and the cap then applies while reading. A length of 0 or one
  // with other characters is refused here, before the body is read.
  if (declared !== null && !(/^\d+$/.test(declared) && Number(declared) > 0 && Number(declared) <= maxBytes)) {
    throw new Error(codes.tooLarge);
  }
  // Parameters are cut off: `image/PNG; q=1` becomes `image/png`.
  const mimeType = headers.get("content-type")?.split(";")[0]?.trim().toLowerCase() ?? "";
  if (!types.includes(mimeType)) throw new Error(codes.type);
  if (!response.body) throw new Error(codes.empty);

  const bytes = await readCappedBody(response, maxBytes, signal).catch((cause) => {
    throw new Error(codes.incomplete, { cause });
  });
  if (!bytes) throw new Error(codes.tooLarge);
  // `content-length` counts the bytes as sent, while the body arrives unpacked, so the two can be
  // compared only without compression.
  const isCompressed = mayBeCompressed && (headers.get("content-encoding") ?? "identity").toLowerCase() !== "identity";
  // A declared 1000 bytes with 900 received means that the transfer was cut.
  const isCut = declared !== null && !isCompressed && bytes.length !== Number(declared);
  if (isCut || bytes.length === 0) throw new Error(codes.incomplete);
  return { bytes, mimeType };
}
