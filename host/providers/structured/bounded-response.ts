import { StructuredProviderError } from "../provider-errors.ts";
import { readBody } from "../transport/streams/answer-body.ts";

export interface BoundedBody {
  text: string;
  byteCount: number;
}

/** Reads a body that may have at most `maxBytes`, and never more of it than that. */
export async function readBoundedResponse(
  { headers, body }: Response,
  maxBytes: number,
  signal: AbortSignal,
): Promise<BoundedBody> {
  const tooLarge = () =>
    new StructuredProviderError("response_too_large", `Structured provider response exceeded ${maxBytes} bytes.`);
  if (Number(headers.get("content-length")) > maxBytes) {
    body?.cancel().catch(() => {});
    throw tooLarge();
  }
  const chunks: Uint8Array[] = [];
  let byteCount = 0;
  if (body) {
    for await (const chunk of readBody(body, signal)) {
      byteCount += chunk.length;
      if (byteCount > maxBytes) throw tooLarge();
      chunks.push(chunk);
    }
  }
  return { text: new TextDecoder().decode(Buffer.concat(chunks)), byteCount };
}
