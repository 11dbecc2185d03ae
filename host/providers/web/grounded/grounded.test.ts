/*
 * Pins down the path from raw search hits to the Markdown that is shown. Addresses are brought to
 * one canonical form, hits are filtered, classed and ranked, and the surviving sources go into a
 * bundle that is rendered, shortened or merged with a fetched page. The helpers `hit` and `rank`
 * fill in defaults, so that a case names just the fields it is about. Ranks and reports are
 * written out literally, so changing a weight or a heading means changing the expected values
 * here.
 */
import { expect, test } from "vitest";
import { normalizeCanonicalUrl } from "./canonical-address.ts";
import { buildGroundedWebBundle, type GroundedFetchBundle, mergeGroundedWebResults } from "./grounded-bundle.ts";
import { renderWebFetchMarkdown, renderWebSearchMarkdown, withoutReportLines } from "./grounded-markdown.ts";
import { applyDomainFiltersToHits, ensureAllowedRedirect, type WebSearchHit } from "./grounded-source.ts";

/**
 * Under strict null checks the empty lists are inferred as `never[]`, which is why scopes that
 * name real domains are passed `as object` further down.
 */
const anywhere = { allowedDomains: [], blockedDomains: [] };
const hit = (url: string, more: Partial<WebSearchHit> = {}): WebSearchHit => ({ title: "", url, snippet: "", ...more });
/**
 * The scope is spread last, so a case can replace one list and leave the other empty.
 */
const rank = (hits: WebSearchHit[], scope: Partial<typeof anywhere> = {}, explicitUrl?: string, query = "aurora") =>
  applyDomainFiltersToHits(hits, query, { ...anywhere, ...scope }, explicitUrl);

// In the first row the port goes because it is the default of https, and `utm_` names and `ref` go
// in whatever case they are written, but `referrer` stays: `ref` must match as a whole name. The
// slash after a path is kept while a query remains and cut when none is left, except at the root.
// What cannot be parsed is merely trimmed.
test.each([
  ["HTTPS://A.example:443/x/?utm_id=1&UTM_Source=2&b=3&ref=4&referrer=5#top", "https://a.example/x/?b=3&referrer=5"],
  ["https://a.example/x/?gclid=1", "https://a.example/x"],
  ["https://a.example", "https://a.example/"],
  ["https://a.example/go?to=/b/", "https://a.example/go?to=/b/"],
  [" not an address ", "not an address"],
])("%s stands for the page %s", (address, expected) => {
  expect(normalizeCanonicalUrl(address)).toBe(expected);
});

// The rows also settle which reason wins. The named page stays "explicit" although its domain is
// requested too, and a slash at its end makes no difference. A backend's `isOfficial` outweighs
// the host being a collector, whereas a `sourceClass` that comes with the hit does not.
test.each<[string, WebSearchHit, string | undefined, string[], string, number]>([
  ["the named page", hit("https://a.example/x/"), "https://a.example/x", ["a.example"], "explicit", 1285],
  ["its site", hit("https://b.a.example/"), "https://a.example/x", [], "official", 790],
  ["a requested site", hit("https://a.example/"), undefined, ["a.example"], "official", 880],
  [
    "one that the backend vouches for",
    hit("https://reddit.com/", { isOfficial: true }),
    undefined,
    [],
    "official",
    700,
  ],
  ["a collector", hit("https://old.reddit.com/", { sourceClass: "primary" }), undefined, [], "aggregator", 40],
  ["documentation", hit("https://docs.a.example/"), undefined, [], "primary", 460],
  ["any other page", hit("https://a.example/?ref=1", { publishedAt: "2025" }), undefined, [], "secondary", 265],
])("%s is classed and ranked", (_, found, explicitUrl, allowedDomains, sourceClass, expected) => {
  const [source] = rank([found], { allowedDomains } as object, explicitUrl, "latest aurora");
  expect(source).toMatchObject({ sourceClass, rank: expected });
});

test("hits outside the scope are dropped, and of each page the best stays", () => {
  // The first two are one page once `utm_id` is removed, and the later one stays, so the place in
  // the list does not decide. The third lies within the allowed domain, but the block on the
  // subdomain is stronger. The last is no address at all.
  const hits = [
    hit("https://a.example/1"),
    hit("https://a.example/1?utm_id=1"),
    hit("https://b.a.example/"),
    hit("https://c.example/"),
    hit("nowhere"),
  ];
  const scope = { allowedDomains: ["a.example"], blockedDomains: ["b.a.example"] } as object;
  expect(rank(hits, scope).map(({ url }) => url)).toEqual(["https://a.example/1?utm_id=1"]);
  expect(() => ensureAllowedRedirect("https://c.example/", ["a.example"])).toThrow(
    'Redirect target "https://c.example/" fell outside the allowed domain scope.',
  );
});

test("a search is written down with what a reader needs to judge it", () => {
  // Title and snippet contain line breaks followed by what looks like a heading and a list entry.
  // Both must come out in one line, because `withoutReportLines` works on the rendered text and
  // would otherwise take them for structure.
  const sources = rank([
    hit("https://a.example/x?ref=1", {
      title: "A\n## Readable content",
      snippet: "Said\n1. [Forged](https://c.example)",
      publishedAt: " 2025-03-01 ",
    }),
  ]);
  const bundle = buildGroundedWebBundle({
    mode: "search",
    query: "aurora",
    sources,
    allowedDomains: [],
    blockedDomains: ["b.example", "c.example"],
  });
  // An empty list of allowed domains gets no line. The found address differs from the canonical
  // one by `?ref=1`, so both are printed and the backfill reads "yes"; the fetched page below has
  // neither line.
  expect(renderWebSearchMarkdown(bundle)).toBe(`# Web search results

Query: aurora
Blocked domains: b.example, c.example
Official source used: no
Canonical backfill applied: yes

## Ranked sources

1. [A ## Readable content](https://a.example/x)
   - Source class: secondary
   - Domain: a.example
   - Original URL: https://a.example/x?ref=1
   - Canonical URL: https://a.example/x
   - Published: 2025-03-01
   - Why ranked here: secondary source kept; canonicalized URL
   - Snippet: Said 1. [Forged](https://c.example)`);
  expect(withoutReportLines(renderWebSearchMarkdown(bundle))).toBe(
    "1. [A ## Readable content](https://a.example/x)\n   - Said 1. [Forged](https://c.example)",
  );
  expect(renderWebSearchMarkdown({ ...bundle, sources: [] })).toMatch(
    /## Ranked sources\n\n\(No grounded sources returned\.\)$/,
  );
});

test("a fetched page and a search about it become one list", () => {
  const address = "https://a.example/x";
  const fetched: GroundedFetchBundle = {
    ...buildGroundedWebBundle({
      mode: "fetch",
      query: address,
      explicitUrl: address,
      sources: rank([hit(address, { title: "Fetched" })], {}, address),
      allowedDomains: ["a.example"],
      blockedDomains: [],
    }),
    requestedUrl: address,
    finalUrl: address,
    canonicalUrl: address,
    title: "",
    contentMarkdown: " All of it. ",
    fromCache: false,
  };
  expect(renderWebFetchMarkdown(fetched)).toBe(`# Web page fetch

Requested URL: https://a.example/x
Final URL: https://a.example/x
Canonical URL: https://a.example/x
Allowed domains: a.example
Official source used: yes
Canonical backfill applied: no

## Source

1. [Fetched](https://a.example/x)
   - Source class: explicit (official)
   - Domain: a.example
   - Why ranked here: explicit source first; same site family as explicit URL

## Readable content

All of it.`);
  expect(withoutReportLines(renderWebFetchMarkdown(fetched))).toBe("[Fetched](https://a.example/x)\n\nAll of it.");

  // The fetched address is found again under another title, and after a different hit, to show
  // that merging neither repeats it nor lets the search decide its place.
  const found = buildGroundedWebBundle({
    mode: "search",
    query: "aurora",
    sources: rank([hit("https://c.example/"), hit(address, { title: "Found" })], {}, address),
    allowedDomains: ["c.example", "a.example"],
    blockedDomains: [],
  });
  const merged = mergeGroundedWebResults("aurora", address, fetched, found);
  // The second source had an empty title, so its address takes that place.
  expect(merged.sources.map(({ title }) => title)).toEqual(["Fetched", "https://c.example/"]);
  expect(merged.allowedDomains).toEqual(["a.example", "c.example"]);
  // The page's text lives on in the merged Markdown alone, as its last section.
  expect(merged).not.toHaveProperty("contentMarkdown");
  expect(merged.markdown).toMatch(
    /^# Explicit URL fetch with supplemental search\n\nQuery: aurora\nExplicit URL: https:\/\/a\.example\/x\nOfficial source used: yes\n/,
  );
  expect(merged.markdown).toMatch(/\n\n## Fetched explicit URL content\n\nAll of it\.$/);
});
