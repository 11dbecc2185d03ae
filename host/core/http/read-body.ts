import { setImmediate as nextTurn } from "node:timers/promises";

/** The chunks of a body. Fails with the signal's reason as soon as that fires, and lets the connection go at any end. */
export async function* readBody(body: ReadableStream<Uint8Array>, signal?: AbortSignal): AsyncGenerator<Uint8Array> {
  const reader = body.getReader();
  // A connection that fails to close is closed already.
  const cancel = () => void reader.cancel().catch(() => {});
  signal?.addEventListener("abort", cancel);
  try {
    for (;;) {
      signal?.throwIfAborted();
      const { done, value } = await reader.read();
      signal?.throwIfAborted();
      if (done) return;
      yield value;
    }
  } finally {
    signal?.removeEventListener("abort", cancel);
    cancel();
  }
}

/** Returns the whole body, or null as soon as it announces or brings more than `maxBytes`. */
export async function readCappedBody(
  { headers, body }: Response,
  maxBytes: number,
  signal?: AbortSignal,
): Promise<Buffer | null> {
  if (Number(headers.get("content-length")) > maxBytes) {
    body?.cancel().catch(() => {});
    return null;
  }
  const chunks: Uint8Array[] = [];
  let size = 0;
  for await (const chunk of body ? readBody(body, signal) : []) {
    size += chunk.length;
    if (size > maxBytes) return null;
    chunks.push(chunk);
  }
  return Buffer.concat(chunks);
}

/**
 * Like `readCappedBody`, for texts that would hold the process: a blob is neither joined in one step nor copied on its
 * way to a worker.
 */
export async function readBlob(
  body: ReadableStream<Uint8Array> | null,
  maxBytes: number,
  signal?: AbortSignal,
): Promise<Blob | null> {
  const pieces: Blob[] = [];
  let size = 0;
  for await (const piece of body ? readBody(body, signal) : []) {
    size += piece.length;
    if (size > maxBytes) return null;
    pieces.push(new Blob([piece as Uint8Array<ArrayBuffer>]));
    // On a fast line the next piece is always ready, and this loop would not end before the whole body.
    await nextTurn();
  }
  return new Blob(pieces);
}
