// Pages that were fetched a short while ago, for the whole process.
import type { GroundedFetchBundle } from "../web/grounded/grounded-bundle.ts";
import type { DomainScope } from "../web/grounded/grounded-source.ts";

/**
 * 15 minutes are 900,000 ms.
 */
const WEB_FETCH_CACHE_TTL_MS = 15 * 60 * 1_000;
const mostEntries = 200;

/**
 * A Map keeps the order of insertion, on which the removal of the oldest entry relies.
 */
const webFetchCache = new Map<string, { expiresAt: number; result: GroundedFetchBundle }>();

/** The same for the same domains in any order. */
export function webFetchCacheKey(url: string, { allowedDomains, blockedDomains }: DomainScope): string {
  // `toSorted` copies, so the caller's lists keep their order.
  return JSON.stringify({
    url,
    allowedDomains: allowedDomains.toSorted(),
    blockedDomains: blockedDomains.toSorted(),
  });
}

export function cachedWebFetch(key: string): GroundedFetchBundle | undefined {
  const entry = webFetchCache.get(key);
  // An expired entry counts as missing but stays until it is replaced or pushed out. The mark goes
  // on a copy.
  return entry && entry.expiresAt > Date.now() ? { ...entry.result, fromCache: true } : undefined;
}

export function cacheWebFetch(key: string, result: GroundedFetchBundle): void {
  // Setting a present key would leave it in its old place.
  webFetchCache.delete(key);
  webFetchCache.set(key, { expiresAt: Date.now() + WEB_FETCH_CACHE_TTL_MS, result });
  const [oldest] = webFetchCache.keys();
  if (webFetchCache.size > mostEntries && oldest !== undefined) webFetchCache.delete(oldest);
}
