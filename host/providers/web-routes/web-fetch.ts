/*
 * Reads one web page and returns it as a grounded bundle, labelled with the route that read it.
 * The address is checked against the network rules, the blocked domains and the rule for private
 * hosts before a request goes out. Then the cache, the relay, a provider's reader and the direct
 * fetch get their turn in that order, and a route that returns undefined passes the page on to the
 * next. The routes share one page shape, so a single builder applies the domain scope, and what it
 * returns is cached.
 */
import type { ServerFilter } from "../../core/http/checked-connections.ts";
import { relayFetch } from "../relay/relay-web.ts";
import type { ProviderService } from "../service/provider-service.ts";
import { resolveRoute } from "../service/route-resolution.ts";
import type { GroundedFetchBundle } from "../web/grounded/grounded-bundle.ts";
import { fetchWebNative, type NativeWebFetchResult } from "../web/native/native-fetch.ts";
import { assertPublicOrConsented } from "../web/native/private-hosts.ts";
import {
  assertWebTargetAllowed,
  networkRestrictionsActive,
  type TargetCheck,
  type WebPolicy,
} from "../web/native/web-target-policy.ts";
import { extractReaderEnvelope, type ReaderEnvelope, requestOfficialWebToolPayload } from "../web/provider-reader.ts";
import { cachedWebFetch, cacheWebFetch, webFetchCacheKey } from "./fetch-cache.ts";
import { assertNotBlocked, buildWebFetchResultFromEnvelope } from "./fetch-result.ts";
import {
  askRelay,
  type LabelledResult,
  RELAY_PROVIDER_LABEL,
  retryWebRequest,
  type WebRequestOptions,
  webPolicy,
} from "./web-request.ts";

const WEB_FETCH_TIMEOUT_MS = 20_000;

/** A page as one of the routes read it. */
interface ReadPage {
  providerLabel: string;
  envelope: ReaderEnvelope;
  warnings?: readonly string[];
}

export async function fetchWeb(
  service: ProviderService,
  address: string,
  allowedDomains: readonly string[] = [],
  blockedDomains: readonly string[] = [],
  options: WebRequestOptions = {},
): Promise<LabelledResult<GroundedFetchBundle>> {
  const policy = webPolicy(service, options);
  // A host that was public when the user named it must not become a private one on the way.
  const servers = new Map<string, Promise<ServerFilter>>();
  // Runs for the first address here and is also handed to the direct fetch, so a redirect to a
  // blocked or private host is refused before that host is asked.
  const checkTarget: TargetCheck = async (url) => {
    assertNotBlocked(url.href, blockedDomains);
    const consent = { allowed: policy?.()?.allow ?? [], personText: options.personText ?? "" };
    // The promise itself is kept, per host and port, so a later address on the same host gets the
    // first verdict again, a refusal included. The blocked domains are tested anew for each
    // address.
    const allowsServer = servers.get(url.host) ?? assertPublicOrConsented(url, consent);
    servers.set(url.host, allowsServer);
    return allowsServer;
  };
  await checkTarget(assertWebTargetAllowed(address, policy?.()));
  const fetchDirectly = () => fetchWebNative(address, options.timeoutMs ?? WEB_FETCH_TIMEOUT_MS, policy, checkTarget);
  const scope = { allowedDomains, blockedDomains };
  const cacheKey = webFetchCacheKey(address, scope);
  // An entry may have been read by the relay or a provider, which active rules exclude, so nothing
  // is taken from the cache while they hold.
  const cached = networkRestrictionsActive(policy?.()) ? undefined : cachedWebFetch(cacheKey);
  if (cached) {
    // The stored page may have ended at another address than the one checked above.
    assertWebTargetAllowed(cached.finalUrl, policy?.());
    return { providerLabel: "Web cache", result: cached };
  }
  // Only undefined leads on to the next route; an error that a route throws ends the whole fetch.
  const { providerLabel, envelope, warnings } =
    (await readThroughRelay(service, address, options, policy)) ??
    (await readThroughProvider(service, address, options, policy, fetchDirectly)) ??
    (await readNatively("Native web fetch", fetchDirectly));
  // This must come before the caching: it throws for a page that ended outside the scope, and such
  // a page is then not remembered.
  const result = buildWebFetchResultFromEnvelope(envelope, address, scope, warnings);
  cacheWebFetch(cacheKey, result);
  return { providerLabel, result };
}

function readThroughRelay(
  service: ProviderService,
  address: string,
  { timeoutMs }: WebRequestOptions,
  policy?: WebPolicy,
): Promise<ReadPage | undefined> {
  return askRelay(service, policy, async (relay) => {
    const page = await relayFetch(relay, address, { timeoutMs, fetchImpl: service.relayFetchImpl });
    // The relay's answer is renamed to the fields of a reader's answer, so one extractor serves
    // both.
    const answer = { markdown: page.markdown, title: page.title, url: page.finalUrl };
    return { providerLabel: RELAY_PROVIDER_LABEL, envelope: extractReaderEnvelope(answer, address) };
  });
}

/** Some providers read pages too; where theirs fails, the page is fetched directly. */
async function readThroughProvider(
  service: ProviderService,
  address: string,
  options: WebRequestOptions,
  policy: WebPolicy | undefined,
  fetchDirectly: () => Promise<NativeWebFetchResult>,
): Promise<ReadPage | undefined> {
  const { provider, providerLabel, missing } = resolveRoute(service.getSettings(), "reasoning");
  const hasReader = provider?.enabled && provider.kind === "glm" && missing.length === 0;
  // Undefined leaves the page to the direct fetch under its plain label; the label with "fallback"
  // is for a reader that was tried and failed.
  if (!hasReader || networkRestrictionsActive(policy?.())) return undefined;
  const { timeoutMs = WEB_FETCH_TIMEOUT_MS, retryDelaysMs } = options;
  try {
    const materialized = await service.materializeProvider(provider);
    const answer = await retryWebRequest(
      () => requestOfficialWebToolPayload(materialized, "/reader", { url: address }, timeoutMs),
      retryDelaysMs,
    );
    return { providerLabel, envelope: extractReaderEnvelope(answer, address) };
  } catch {
    return readNatively(`${providerLabel} fallback to native web fetch`, fetchDirectly);
  }
}

async function readNatively(
  providerLabel: string,
  fetchDirectly: () => Promise<NativeWebFetchResult>,
): Promise<ReadPage> {
  // The warnings belong to the page read, not to its envelope, so they are split off. The
  // canonical address and the date are set to empty values for a direct fetch.
  const { warnings, ...page } = await fetchDirectly();
  return { providerLabel, envelope: { ...page, canonicalUrl: "", publishedAt: null }, warnings };
}
