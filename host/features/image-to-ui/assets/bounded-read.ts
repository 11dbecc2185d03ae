import { readBody } from "../../../core/http/read-body.ts";
import { ImageToUiError } from "../failure.ts";
import { MAX_RESPONSE_BYTES } from "./picture-limits.ts";

/** The body as text. It is cut off at the limit, and an abort ends the wait at once. */
export async function readBounded(
  { body }: Response,
  signal: AbortSignal,
  timeout: AbortSignal,
  maxBytes = MAX_RESPONSE_BYTES,
): Promise<string> {
  if (!body) throw new ImageToUiError("generation_failed", "The gateway sent no body");
  const chunks: Uint8Array[] = [];
  let size = 0;
  try {
    for await (const chunk of readBody(body, signal)) {
      size += chunk.length;
      if (size > maxBytes) throw new ImageToUiError("generation_failed", "The gateway's answer is too large");
      chunks.push(chunk);
    }
  } catch (cause) {
    if (!signal.aborted) throw cause;
    throw new ImageToUiError(timeout.aborted ? "generation_failed" : "cancelled", "The reading was ended", { cause });
  }
  return Buffer.concat(chunks).toString("utf8");
}
