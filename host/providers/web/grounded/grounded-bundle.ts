import { renderMergedMarkdown } from "./grounded-markdown.ts";
import { bestSourcesFirst, type DomainScope, type GroundedSource } from "./grounded-source.ts";

/** What a web search, a page fetch or both together found. */
export interface GroundedWebBundle extends DomainScope {
  mode: "search" | "fetch" | "fetch+search";
  /** Of a fetch, the address. */
  query: string;
  /** The page that the user named. */
  explicitUrl?: string;
  /** Best first, each page once. */
  sources: readonly GroundedSource[];
  /** What the model and the thread get of it. */
  markdown: string;
  officialSourceUsed: boolean;
  /** A source was found under another address than its canonical one. */
  canonicalBackfillApplied: boolean;
}

export interface GroundedFetchBundle extends GroundedWebBundle {
  mode: "fetch";
  requestedUrl: string;
  finalUrl: string;
  canonicalUrl: string;
  /** Of the page; it can be empty. */
  title: string;
  contentMarkdown: string;
  fromCache: boolean;
}

type Findings<Mode> = DomainScope & Pick<GroundedWebBundle, "query" | "explicitUrl" | "sources"> & { mode: Mode };

/** The bundle without its markdown, which is rendered from the whole. */
export function buildGroundedWebBundle<Mode extends GroundedWebBundle["mode"]>(findings: Findings<Mode>) {
  const { sources } = findings;
  return {
    ...findings,
    markdown: "",
    officialSourceUsed: sources.some(({ isOfficial }) => isOfficial),
    canonicalBackfillApplied: sources.some(({ canonicalUrl, url }) => canonicalUrl !== url),
  };
}

/** Joins the page that a user named with a search about it. */
export function mergeGroundedWebResults(
  query: string,
  explicitUrl: string,
  fetched: GroundedFetchBundle,
  found: GroundedWebBundle,
): GroundedWebBundle {
  const bundle = buildGroundedWebBundle({
    mode: "fetch+search",
    query,
    explicitUrl,
    sources: bestSourcesFirst([...fetched.sources, ...found.sources]),
    allowedDomains: [...new Set([...fetched.allowedDomains, ...found.allowedDomains])],
    blockedDomains: [...new Set([...fetched.blockedDomains, ...found.blockedDomains])],
  });
  return { ...bundle, markdown: renderMergedMarkdown(bundle, fetched.contentMarkdown) };
}
