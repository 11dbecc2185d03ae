/*
 * Turns what a page reader found into a bundle with one ranked source and its Markdown, or throws.
 * The address where the page ended is held against the allowed and then the blocked domains before
 * anything is built from it. The Markdown comes last, since it is rendered from the finished
 * bundle.
 */
import { domainFromUrl, matchesDomainRule } from "../../../shared/approvals/domain-rules.ts";
import { normalizeCanonicalUrl } from "../web/grounded/canonical-address.ts";
import { buildGroundedWebBundle, type GroundedFetchBundle } from "../web/grounded/grounded-bundle.ts";
import { renderWebFetchMarkdown } from "../web/grounded/grounded-markdown.ts";
import {
  classifyGroundedSource,
  type DomainScope,
  ensureAllowedRedirect,
  rankGroundedSource,
} from "../web/grounded/grounded-source.ts";
import { noReaderContent, type ReaderEnvelope } from "../web/provider-reader.ts";

/** The page as the one source of a fetch; refused when it was found outside the scope. */
export function buildWebFetchResultFromEnvelope(
  envelope: ReaderEnvelope,
  address: string,
  scope: DomainScope,
  nativeWarnings: readonly string[] = [],
): GroundedFetchBundle {
  const { allowedDomains, blockedDomains } = scope;
  const requestedUrl = envelope.requestedUrl || address;
  // `||` and not `??`, because a blank string has to fall through as well: "  " gives the
  // requested address.
  const finalUrl = envelope.finalUrl.trim() || requestedUrl.trim();
  ensureAllowedRedirect(finalUrl, allowedDomains);
  const finalDomain = domainFromUrl(finalUrl);
  assertNotBlocked(finalUrl, blockedDomains);
  const { title, publishedAt } = envelope;
  const canonicalUrl = normalizeCanonicalUrl(envelope.canonicalUrl || finalUrl);
  // The title falls back to an address, and the domain to that of the final address when the
  // canonical one yields none.
  const source = {
    title: title || canonicalUrl || finalUrl,
    url: requestedUrl,
    canonicalUrl,
    domain: domainFromUrl(canonicalUrl) || finalDomain,
    ...classifyGroundedSource({ url: requestedUrl, canonicalUrl }, allowedDomains, address),
    snippet: "",
    publishedAt,
    query: title || address,
  };
  // A warning "slow" above the content "Text" gives the lines "Native fetch warnings:", "- slow",
  // an empty one and "Text".
  const warnings = nativeWarnings.map((warning) => `- ${warning}`);
  const content = envelope.contentMarkdown.trim() || noReaderContent;
  // Members after the spread win over those of the same name in it.
  const bundle = {
    ...buildGroundedWebBundle({
      mode: "fetch",
      query: address,
      explicitUrl: address,
      sources: [rankGroundedSource(source, allowedDomains, address)],
      ...scope,
    }),
    requestedUrl,
    finalUrl,
    canonicalUrl,
    title,
    contentMarkdown: warnings.length > 0 ? ["Native fetch warnings:", ...warnings, "", content].join("\n") : content,
    fromCache: false,
  };
  return { ...bundle, markdown: renderWebFetchMarkdown(bundle) };
}

export function assertNotBlocked(address: string, blockedDomains: readonly string[]): void {
  // One matching rule is enough, and an empty list blocks nothing.
  if (blockedDomains.some((rule) => matchesDomainRule(domainFromUrl(address), rule))) {
    throw new Error(`Fetch target "${address}" matched a blocked domain rule.`);
  }
}
