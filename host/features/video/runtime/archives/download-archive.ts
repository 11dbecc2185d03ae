/*
 * Fetches an archive into memory from a `file:`, `http:` or `https:` URL, with a cap on its size.
 * A local file is measured before it is read; a remote body is counted as it arrives.
 */
import { readFile, stat } from "node:fs/promises";
import { isSafeInteger } from "../../../../../shared/rules.ts";
import { readCappedBody } from "../../../../core/http/read-body.ts";

/**
 * The longest silence allowed, not the longest download: a slow transfer may go on as long as
 * chunks keep coming.
 */
const STALL_LIMIT_MS = 60_000;

export async function downloadVideoCorvantaRuntimeArchive(url: string, maxBytes: number): Promise<Uint8Array> {
  if (!isSafeInteger(maxBytes) || maxBytes < 1) throw new Error("Video Corvanta runtime download limit is invalid");
  const address = URL.parse(url);
  if (!address || !["file:", "http:", "https:"].includes(address.protocol)) {
    throw new Error("Video Corvanta runtime URL is unsupported");
  }
  const bytes = await (address.protocol === "file:" ? readLocal(address, maxBytes) : receive(address, maxBytes));
  // `null` means that reading stopped at the cap. The length is compared as well, since a local
  // file can grow between `stat` and `readFile`.
  if (!bytes || bytes.length > maxBytes) throw new Error("Video Corvanta runtime download exceeds limit");
  return bytes;
}

async function readLocal(file: URL, maxBytes: number): Promise<Buffer | null> {
  return (await stat(file)).size > maxBytes ? null : readFile(file);
}

async function receive(address: URL, maxBytes: number): Promise<Buffer | null> {
  const stalled = new AbortController();
  // Starts before the request, so a server that never answers is given up too.
  const timer = setTimeout(() => stalled.abort(), STALL_LIMIT_MS);
  const watch = new TransformStream<Uint8Array, Uint8Array>({
    transform(chunk, controller) {
      timer.refresh();
      controller.enqueue(chunk);
    },
  });
  try {
    const { ok, status, headers, body } = await fetch(address, { signal: stalled.signal });
    if (!ok || !body) throw new Error(`HTTP ${status}`);
    return await readCappedBody(new Response(body.pipeThrough(watch), { headers }), maxBytes, stalled.signal);
  } catch (cause) {
    throw new Error("Video Corvanta runtime download failed", { cause });
  } finally {
    clearTimeout(timer);
    // Lets go of a body that was not read.
    stalled.abort();
  }
}
