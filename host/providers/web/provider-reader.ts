// The web reader that some providers offer beside their models.
import type { ProviderConfig } from "../../../shared/providers/provider-settings.ts";
import { isNonBlank, isRecord } from "../../../shared/rules.ts";
import { applyBearerHeader } from "../settings/provider-headers.ts";
import { requestFailure } from "../transport/http/http-failure.ts";
import { providerAddress } from "../wire/provider-address.ts";
import { normalizeCanonicalUrl } from "./grounded/canonical-address.ts";

/** A page as any web reader returns it: that of a provider, the relay or our own. */
export interface ReaderEnvelope {
  requestedUrl: string;
  finalUrl: string;
  /**
   * Falls back to a normalized form of `finalUrl` when the reader names no canonical address.
   */
  canonicalUrl: string;
  title: string;
  contentMarkdown: string;
  publishedAt: string | null;
}

/**
 * Fills `contentMarkdown` when a page yields no text, so that field is not left empty; to detect a
 * page without text, compare with this constant.
 */
export const noReaderContent = "(No readable content returned from web reader.)";

/**
 * The path needs its leading slash because `/v1` is put straight before it: `/reader` becomes
 * `/v1/reader`. The time limit covers reading the answer too.
 */
export async function requestOfficialWebToolPayload(
  provider: ProviderConfig,
  path: `/${string}`,
  body: object,
  timeoutMs: number,
): Promise<unknown> {
  const headers = { "content-type": "application/json", accept: "application/json" };
  const response = await fetch(providerAddress(provider.baseUrl, `/v1${path}`), {
    method: "POST",
    headers: applyBearerHeader(headers, provider),
    body: JSON.stringify(body),
    signal: AbortSignal.timeout(timeoutMs),
  });
  // Read before the status is checked, since the failure report needs the body as well.
  const text = await response.text();
  if (!response.ok) throw requestFailure("Provider request failed", response, text, provider.apiKey);
  try {
    return JSON.parse(text);
  } catch {
    // An empty body also ends here, as it is not valid JSON, whereas a bare `null` parses and is
    // returned.
    throw new Error(`Provider request failed: invalid JSON returned from ${path}`);
  }
}

/**
 * Does not throw on an answer of an unexpected shape: each field has its own fallback, down to the
 * requested address.
 */
export function extractReaderEnvelope(answer: unknown, requestedUrl: string): ReaderEnvelope {
  const whole = isRecord(answer) ? answer : {};
  // The page may be wrapped; `reader_result` wins over `data`, and without either record the
  // answer itself is taken as the page.
  const page = [whole.reader_result, whole.data].find(isRecord) ?? whole;
  // Earlier names win, but a blank value is passed over: with `markdown` blank and `content`
  // filled, `content` is taken.
  const first = (...members: string[]) => members.map((member) => page[member]).find(isNonBlank);
  const finalUrl = first("url", "final_url", "finalUrl") ?? requestedUrl;
  return {
    requestedUrl,
    finalUrl,
    canonicalUrl: first("canonical_url", "canonicalUrl") ?? normalizeCanonicalUrl(finalUrl),
    title: first("title") ?? "",
    contentMarkdown: first("markdown", "content", "text", "readable_content") ?? noReaderContent,
    publishedAt: first("publish_time", "publish_date", "publishedAt") ?? null,
  };
}
