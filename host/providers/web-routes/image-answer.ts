/*
 * Makes a diagnostic record from the text of an image answer and takes out its first image, as
 * bytes or as an address. Text that is no JSON gives `isJson: false` instead of an error, so the
 * record still reaches the caller.
 */
import { isNonBlank, isRecord } from "../../../shared/rules.ts";
import { imageProviderRequest, type ProviderRequestRecord } from "../../velmora/media/provider-diagnostics.ts";

/** An answer in a form that can cross to a worker. */
export interface RawImageAnswer {
  text: Blob;
  providerId: string;
  status: number;
  /**
   * Pairs, because a Headers object cannot be cloned.
   */
  headers: [name: string, value: string][];
}

export interface ImageAnswer {
  providerRequest: ProviderRequestRecord;
  isJson: boolean;
  bytes?: Uint8Array;
  url?: string;
}

export async function readImageAnswer({ text, providerId, status, headers }: RawImageAnswer): Promise<ImageAnswer> {
  const answer = await text.text();
  const providerRequest = imageProviderRequest(providerId, { status, headers: new Headers(headers) }, answer);
  let parsed: unknown;
  try {
    parsed = JSON.parse(answer);
  } catch {
    return { providerRequest, isJson: false };
  }
  // Without a first entry the result is `isJson: true` with neither bytes nor address.
  const first: unknown = isRecord(parsed) && Array.isArray(parsed.data) ? parsed.data[0] : undefined;
  const { b64_json: b64, url } = isRecord(first) ? first : {};
  return {
    providerRequest,
    isJson: true,
    ...(isNonBlank(b64) && { bytes: new Uint8Array(Buffer.from(b64, "base64")) }),
    ...(isNonBlank(url) && { url }),
  };
}
