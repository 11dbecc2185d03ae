// Web search and page fetch through the relay.
import { isNonBlank, isRecord, isText } from "../../../shared/rules.ts";
import { postJson, type Relay, type RelayOptions, unavailable } from "./relay-request.ts";

export interface RelaySource {
  url: string;
  title: string;
  snippet: string;
  publishedAt: string | null;
}

export interface RelayPage {
  finalUrl: string;
  title: string;
  markdown: string;
}

/**
 * `numResults` goes into the body, while the other options steer the request itself.
 */
export async function relaySearch(
  relay: Relay,
  query: string,
  { numResults, ...options }: RelayOptions & { numResults?: number } = {},
): Promise<RelaySource[]> {
  const label = "Relay search unavailable";
  const { sources } = await postJson(relay, "/search", { query, numResults }, { ...options, label });
  if (!Array.isArray(sources)) throw unavailable(label, "missing sources");
  return sources.map((source: unknown) => {
    // An entry that is no record is read as an empty one, so it gives a source with empty texts
    // instead of failing the search. The result keeps the length and order of the relay's list.
    const { url, title, snippet, publishedAt } = isRecord(source) ? source : {};
    return {
      url: textOf(url),
      title: textOf(title),
      snippet: textOf(snippet),
      publishedAt: isNonBlank(publishedAt) ? publishedAt : null,
    };
  });
}

/**
 * Only the markdown is required. A missing title or final address becomes empty text, so callers
 * can't count on either being filled.
 */
export async function relayFetch(relay: Relay, url: string, options: RelayOptions = {}): Promise<RelayPage> {
  const label = "Relay fetch unavailable";
  const { finalUrl, title, markdown } = await postJson(relay, "/fetch", { url }, { ...options, label });
  if (!isText(markdown) || markdown === "") throw unavailable(label, "missing markdown");
  return { finalUrl: textOf(finalUrl), title: textOf(title), markdown };
}

/**
 * Numbers and other values aren't converted: whatever is not text becomes empty.
 */
function textOf(value: unknown): string {
  return isText(value) ? value : "";
}
