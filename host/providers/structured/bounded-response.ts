import { readCappedBody } from "../../core/http/read-body.ts";
import { StructuredProviderError } from "../provider-errors.ts";

export interface BoundedBody {
  text: string;
  byteCount: number;
}

/** Reads a body that may have at most `maxBytes`, and never more of it than that. */
export async function readBoundedResponse(
  response: Response,
  maxBytes: number,
  signal: AbortSignal,
): Promise<BoundedBody> {
  const bytes = await readCappedBody(response, maxBytes, signal);
  if (!bytes)
    throw new StructuredProviderError("response_too_large", `Structured provider response exceeded ${maxBytes} bytes.`);
  return { text: new TextDecoder().decode(bytes), byteCount: bytes.length };
}
