/*
 * Answers a query with ranked sources and their markdown, labelled with who found them. The relay
 * is asked first; when it can't serve, the result page of a search engine is fetched and its hits
 * are read from the HTML. Both ways deliver hits of one shape, which are then filtered by domain,
 * ranked and rendered in one place.
 */
import { relaySearch } from "../relay/relay-web.ts";
import type { ProviderService } from "../service/provider-service.ts";
import { distinctBy } from "../web/distinct.ts";
import { buildGroundedWebBundle, type GroundedWebBundle } from "../web/grounded/grounded-bundle.ts";
import { renderWebSearchMarkdown } from "../web/grounded/grounded-markdown.ts";
import { applyDomainFiltersToHits, type WebSearchHit } from "../web/grounded/grounded-source.ts";
import {
  extractSearchHits,
  normalizeSearchQueryForTransport,
  requestNativeWebSearchHtml,
} from "../web/native/native-search.ts";
import type { WebPolicy } from "../web/native/web-target-policy.ts";
import {
  askRelay,
  type LabelledResult,
  RELAY_PROVIDER_LABEL,
  retryWebRequest,
  type WebRequestOptions,
  webPolicy,
} from "./web-request.ts";

const WEB_SEARCH_TIMEOUT_MS = 12_000;
const mostHits = 8;

/** `explicitUrl` is a page that the user named, whose site then ranks higher. */
export async function searchWeb(
  service: ProviderService,
  query: string,
  allowedDomains: readonly string[] = [],
  blockedDomains: readonly string[] = [],
  explicitUrl?: string,
  options: WebRequestOptions = {},
): Promise<LabelledResult<GroundedWebBundle>> {
  // The normalizing can leave nothing of a query made up of request words alone; the trimmed
  // original is searched then.
  const searched = normalizeSearchQueryForTransport(query.trim()) || query.trim();
  const policy = webPolicy(service, options);
  // An empty list from the relay is an answer and stays; only undefined leads to the direct
  // search.
  const { providerLabel, hits } =
    (await searchThroughRelay(service, searched, options, policy)) ??
    (await searchNatively(service, searched, options, policy));
  const scope = { allowedDomains, blockedDomains };
  const bundle = buildGroundedWebBundle({
    mode: "search",
    query: searched,
    explicitUrl,
    sources: applyDomainFiltersToHits(hits, searched, scope, explicitUrl),
    ...scope,
  });
  // The markdown is rendered from the finished bundle, so it replaces the empty one that the
  // builder put in.
  return { providerLabel, result: { ...bundle, markdown: renderWebSearchMarkdown(bundle) } };
}

interface Hits {
  providerLabel: string;
  hits: WebSearchHit[];
}

function searchThroughRelay(
  service: ProviderService,
  query: string,
  { timeoutMs }: WebRequestOptions,
  policy?: WebPolicy,
): Promise<Hits | undefined> {
  return askRelay(service, policy, async (relay) => {
    const options = { numResults: mostHits, timeoutMs, fetchImpl: service.relayFetchImpl };
    const sources = await relaySearch(relay, query, options);
    // An empty or missing date is left out altogether, as the field of a hit is optional.
    const hits = sources.map(({ publishedAt, ...source }) => ({ ...source, ...(publishedAt && { publishedAt }) }));
    return { providerLabel: RELAY_PROVIDER_LABEL, hits };
  });
}

async function searchNatively(
  service: ProviderService,
  query: string,
  { timeoutMs = WEB_SEARCH_TIMEOUT_MS, retryDelaysMs }: WebRequestOptions,
  policy?: WebPolicy,
): Promise<Hits> {
  const { html, providerLabel } = await retryWebRequest(
    () => requestNativeWebSearchHtml(query, timeoutMs, policy, service.webSearchPages),
    retryDelaysMs,
  );
  // This stands outside the retries, so an empty page is not asked for again.
  if (!html) throw new Error("Native web search returned an empty page.");
  // Repeated addresses go before the cut, so that they don't use up any of the eight places.
  return { providerLabel, hits: distinctBy(extractSearchHits(html), ({ url }) => url).slice(0, mostHits) };
}
