/*
 * Reads the JSON text of an image answer into bytes, an address or a failure code, with the
 * support ids beside it in each case. Problems are returned as values and not thrown, so the
 * caller can build its error with these ids.
 */
import type { VelmoraSupport } from "../../../shared/account/media-billing.ts";
import { isRecord, isText } from "../../../shared/rules.ts";
import type { ImageContent } from "../media/download-image.ts";
import { memberAt } from "../media/media-failure.ts";
import { MAX_IMAGE_BYTES } from "../media/media-input.ts";
import { imageTypeOf } from "../media/signatures.ts";
import { parseJsonObject } from "./parse-json.ts";
import { supportInfo } from "./support-info.ts";

export interface RawImageAnswer {
  text: Blob;
  headers: [name: string, value: string][];
}

type ImageOutput = ImageContent | { url: string } | { failure: string };
export type ImageAnswer = ImageOutput & { support: VelmoraSupport };

/**
 * Base64 takes four characters for each three bytes begun, so 10 bytes need 16. The length can
 * thus be checked before anything is decoded.
 */
const MAX_ENCODED_LENGTH = 4 * Math.ceil(MAX_IMAGE_BYTES / 3);

/** Takes and returns only what can cross to a worker. */
export async function readImageAnswer({ text, headers }: RawImageAnswer): Promise<ImageAnswer> {
  const body = parseJsonObject(await text.arrayBuffer());
  return {
    ...(body ? imageOutput(body) : { failure: "invalid_json" }),
    support: supportInfo(body, new Headers(headers)),
  };
}

/**
 * Anything but a list counts as empty, and entries that are no records are dropped, so the lookups
 * below need no checks of their own.
 */
const recordsOf = (list: unknown) => (Array.isArray(list) ? list.filter(isRecord) : []);

/** Data in the answer is preferred to an address, even one that comes first. */
function imageOutput(body: Record<string, unknown>): ImageOutput {
  const entries = recordsOf(body.data);
  const entry = entries.find(({ b64_json }) => isText(b64_json));
  if (entry) return decoded(entry.b64_json as string, entry.mime_type ?? entry.mimeType);
  const parts = recordsOf(body.candidates).flatMap((candidate) => recordsOf(memberAt(candidate, "content.parts")));
  const inline = recordsOf(parts.map((part) => part.inlineData ?? part.inline_data)).find(({ data }) => isText(data));
  if (inline) return decoded(inline.data as string, inline.mimeType ?? inline.mime_type);
  const url = entries.map((candidate) => candidate.url).find(isText);
  return url === undefined ? { failure: "missing_image_data" } : { url };
}

function decoded(encoded: string, declaredType: unknown): ImageOutput {
  if (encoded.length > MAX_ENCODED_LENGTH) return { failure: "response_too_large" };
  // Node's decoder skips characters it doesn't know, so the text is checked first. Padding may
  // stand only in the last two places: "AAA=" and "AA==" pass, "A=AA" doesn't.
  const isBase64 = encoded.length % 4 === 0 && !/[^A-Za-z0-9+/]/.test(encoded.slice(0, -2));
  if (!isBase64 || !/^(?:[A-Za-z0-9+/][A-Za-z0-9+/=]|==)$/.test(encoded.slice(-2)))
    return { failure: "invalid_image_data" };
  const bytes = Buffer.from(encoded, "base64");
  const mimeType = imageTypeOf(bytes);
  // The type comes from the bytes. A declared type must agree with it, and a missing one is no
  // obstacle.
  return mimeType && mimeType === (declaredType ?? mimeType) ? { bytes, mimeType } : { failure: "invalid_image_data" };
}
