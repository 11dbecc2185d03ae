// What a web search or a page fetch found, classed and ranked so that the best source comes first.
import { domainFromUrl, matchesDomainRule } from "../../../../shared/approvals/domain-rules.ts";
import { distinctBy } from "../distinct.ts";
import { normalizeCanonicalUrl } from "./canonical-address.ts";

/** A hit as a search backend delivers it; all but the first three members are the backend's own proposals. */
export interface WebSearchHit {
  title: string;
  url: string;
  snippet: string;
  publishedAt?: string;
  canonicalUrl?: string;
  sourceClass?: string;
  isOfficial?: boolean;
}

export type SourceClass = "explicit" | "official" | "primary" | "secondary" | "aggregator";

export interface GroundedSource {
  title: string;
  /** As it was found. */
  url: string;
  /**
   * The normalized form, which tells whether two sources are the same page.
   */
  canonicalUrl: string;
  domain: string;
  sourceClass: SourceClass;
  isOfficial: boolean;
  snippet: string;
  publishedAt: string | null;
  /** What was searched when the source was found. */
  query: string;
  /**
   * The sum of the weights that the source earned; higher is better.
   */
  rank: number;
  rankReason: string;
}

/** The domains that a search may or may not take sources from; no allowed ones allow all. */
export interface DomainScope {
  allowedDomains: readonly string[];
  blockedDomains: readonly string[];
}

/** Labels that begin the hosts of documentation and developer sites. */
const OFFICIAL_HOST_HINTS = ["docs", "documentation", "developer", "developers", "learn", "support", "help"];

/** Sites that repeat or collect what others publish. */
const aggregatorDomains = [
  "163.com",
  "baijiahao.baidu.com",
  "csdn.net",
  "flipboard.com",
  "jianshu.com",
  "medium.com",
  "msn.com",
  "news.google.com",
  "news.ycombinator.com",
  "pinterest.com",
  "quora.com",
  "reddit.com",
  "sohu.com",
  "toutiao.com",
  "zhihu.com",
];

/**
 * The gaps are wider than what a lower class can gain in `rankGroundedSource`. A secondary source
 * reaches at most 220 + 30 + 15 = 265 and stays below 420, since a match with the scope, the named
 * site or a host hint would have raised its class. A primary one reaches 420 + 40 + 30 + 15 = 505,
 * below 700. Check these sums when a weight changes.
 */
const classRanks: Readonly<Record<SourceClass, readonly [weight: number, reason: string]>> = {
  explicit: [1_000, "explicit source first"],
  official: [700, "official source priority"],
  primary: [420, "primary source boost"],
  secondary: [220, "secondary source kept"],
  aggregator: [40, "aggregator kept only as fallback"],
};

export function shouldFilterDomain(domain: string, { allowedDomains, blockedDomains }: DomainScope): boolean {
  // A source without a domain is dropped even when no scope is set, and a blocked domain loses
  // even if it is also allowed.
  if (!domain || matchesAny(domain, blockedDomains)) return true;
  return allowedDomains.length > 0 && !matchesAny(domain, allowedDomains);
}

export function ensureAllowedRedirect(finalUrl: string, allowedDomains: readonly string[]): void {
  // With no allowed domains, any target passes. Blocked domains are not looked at here.
  if (allowedDomains.length === 0 || matchesAny(domainFromUrl(finalUrl), allowedDomains)) return;
  throw new Error(`Redirect target "${finalUrl}" fell outside the allowed domain scope.`);
}

/** `explicitUrl` is the page that the user named, if any. */
export function classifyGroundedSource(
  hit: Pick<WebSearchHit, "url" | "canonicalUrl" | "sourceClass" | "isOfficial">,
  allowedDomains: readonly string[],
  explicitUrl?: string,
): Pick<GroundedSource, "sourceClass" | "isOfficial"> {
  const address = hit.canonicalUrl || hit.url;
  const domain = domainFromUrl(address);
  if (explicitUrl && normalizeCanonicalUrl(address) === normalizeCanonicalUrl(explicitUrl)) {
    return { sourceClass: "explicit", isOfficial: true };
  }
  const isOfficial =
    hit.isOfficial ||
    hit.sourceClass === "official" ||
    matchesAny(domain, allowedDomains) ||
    isOnSiteOf(explicitUrl, domain);
  // This comes before the aggregators, so a site from that list counts as official once the user
  // allows its domain.
  if (isOfficial) return { sourceClass: "official", isOfficial };
  // This comes before the primary check, so an aggregator stays one even if the backend proposed
  // "primary" or its host begins with "help".
  if (matchesAny(domain, aggregatorDomains)) return { sourceClass: "aggregator", isOfficial };
  const isPrimary = hit.sourceClass === "primary" || hasOfficialHostHint(domain);
  return { sourceClass: isPrimary ? "primary" : "secondary", isOfficial };
}

export function rankGroundedSource(
  source: Omit<GroundedSource, "rank" | "rankReason">,
  allowedDomains: readonly string[],
  explicitUrl?: string,
): GroundedSource {
  const { domain, sourceClass, publishedAt, query, canonicalUrl, url } = source;
  // The merits add up, and their reasons are joined in this order. With no allowed domains or
  // named page, a dated source on docs.example.org, found under its canonical address for "latest
  // release", is primary and gets 420 + 40 + 30 = 490. The date counts by being there; how recent
  // it is plays no part.
  const merits: (readonly [applies: boolean, weight: number, reason: string])[] = [
    [true, ...classRanks[sourceClass]],
    [matchesAny(domain, allowedDomains), 180, "matches requested domain scope"],
    [isOnSiteOf(explicitUrl, domain), 90, "same site family as explicit URL"],
    [hasOfficialHostHint(domain), 40, "docs/developer host hint"],
    [publishedAt !== null && queryNeedsFreshness(query), 30, "freshness signal"],
    [canonicalUrl !== url, 15, "canonicalized URL"],
  ];
  const earned = merits.filter(([applies]) => applies);
  return {
    ...source,
    rank: earned.reduce((sum, [, weight]) => sum + weight, 0),
    rankReason: earned.map(([, , reason]) => reason).join("; "),
  };
}

/** The hits inside the scope as sources, best first. */
export function applyDomainFiltersToHits(
  hits: readonly WebSearchHit[],
  query: string,
  scope: DomainScope,
  explicitUrl?: string,
): GroundedSource[] {
  const { allowedDomains } = scope;
  // An empty array drops the hit, while a source that is returned is added to the list.
  const sources = hits.flatMap((hit) => {
    const { url, snippet } = hit;
    // The address that the backend proposes goes first, but it is normalized as well, or the same
    // page could appear twice.
    const canonicalUrl = normalizeCanonicalUrl(hit.canonicalUrl?.trim() || url);
    const domain = domainFromUrl(canonicalUrl || url);
    if (shouldFilterDomain(domain, scope)) return [];
    const source = {
      title: hit.title || canonicalUrl || url,
      url,
      canonicalUrl,
      domain,
      ...classifyGroundedSource({ ...hit, canonicalUrl }, allowedDomains, explicitUrl),
      snippet,
      publishedAt: hit.publishedAt?.trim() || null,
      query,
    };
    return rankGroundedSource(source, allowedDomains, explicitUrl);
  });
  return bestSourcesFirst(sources);
}

/** Sorted by rank, with the best source of each page only. */
export function bestSourcesFirst(sources: readonly GroundedSource[]): GroundedSource[] {
  // The sort is stable, so sources of equal rank keep the order in which they came, and it works
  // on a copy. It must come before the next step, which keeps the first source of each page and
  // thereby the best.
  const ranked = sources.toSorted((one, other) => other.rank - one.rank);
  return distinctBy(ranked, ({ canonicalUrl, url }) => canonicalUrl || url);
}

function matchesAny(domain: string, rules: readonly string[]): boolean {
  return rules.some((rule) => matchesDomainRule(domain, rule));
}

function isOnSiteOf(explicitUrl: string | undefined, domain: string): boolean {
  return explicitUrl !== undefined && matchesDomainRule(domain, domainFromUrl(explicitUrl));
}

function hasOfficialHostHint(domain: string): boolean {
  // The dots make the label match as a whole: docs.example.org and api.docs.example.org have the
  // hint, mydocs.example.org doesn't. A label at the very end of the host doesn't count, as no dot
  // follows it.
  return OFFICIAL_HOST_HINTS.some((label) => `.${domain}`.includes(`.${label}.`));
}

function queryNeedsFreshness(query: string): boolean {
  // The word boundaries keep "newsletter" from counting as "news". The Chinese words stand outside
  // them, because \b doesn't see such characters as parts of words.
  return /\b(?:latest|recent|newest|today|current|news|this (?:week|month|year))\b|最新|最近|近期|今天|今日|今年|新闻/i.test(
    query,
  );
}
