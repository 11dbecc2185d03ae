// Downloads of files whose size and digest are known beforehand: releases, runtimes, components.
import { createHash } from "node:crypto";
import { open, rm } from "node:fs/promises";
import { type FileDigest, sameDigest } from "../storage/file-digest.ts";

const DEFAULT_STALL_MS = 10 * 60_000;

export interface Download {
  url: string;
  /** Must not exist yet. */
  destination: string;
  expected: FileDigest;
  onProgress(receivedBytes: number): void;
  signal?: AbortSignal;
  /** How long the line may stay silent. A slow download that keeps moving has no limit. */
  stallTimeoutMs?: number;
  /** A shorter limit for the response's headers. */
  responseTimeoutMs?: number;
  fetchImpl?: typeof fetch;
}

/** Leaves either the expected file at the destination or nothing. */
export async function downloadVerified(download: Download): Promise<void> {
  const { url, destination, expected, stallTimeoutMs = DEFAULT_STALL_MS, fetchImpl = fetch } = download;
  const silence = new AbortController();
  const giveUpAfter = (ms: number) => setTimeout(() => silence.abort(new Error("The download timed out.")), ms);
  let timer = giveUpAfter(download.responseTimeoutMs ?? stallTimeoutMs);
  try {
    const signal = download.signal ? AbortSignal.any([download.signal, silence.signal]) : silence.signal;
    const response = await fetchImpl(url, { signal });
    clearTimeout(timer);
    timer = giveUpAfter(stallTimeoutMs);
    if (!response.ok) {
      await response.body?.cancel();
      throw Object.assign(new Error(`The download returned HTTP ${response.status}.`), { statusCode: response.status });
    }
    const received = await writeResponseToFile(response, destination, (receivedBytes) => {
      // An endless response must not fill the disk.
      if (receivedBytes > expected.size) throw digestMismatch();
      timer.refresh();
      download.onProgress(receivedBytes);
    });
    if (!sameDigest(received, expected)) throw digestMismatch();
  } catch (error) {
    await rm(destination, { force: true });
    throw error;
  } finally {
    clearTimeout(timer);
  }
}

export function digestMismatch(): Error {
  const message = "The download does not have its published size and SHA-256.";
  return Object.assign(new Error(message), { code: "DOWNLOAD_DIGEST_MISMATCH" });
}

async function writeResponseToFile(
  { body }: Response,
  destination: string,
  onProgress: (receivedBytes: number) => void,
): Promise<FileDigest> {
  if (!body) throw new Error("Component resource response body is empty.");
  await using file = await open(destination, "wx");
  const hash = createHash("sha256");
  let size = 0;
  for await (const chunk of body) {
    size += chunk.length;
    hash.update(chunk);
    onProgress(size);
    await file.appendFile(chunk);
  }
  return { sha256: hash.digest("hex"), size };
}
