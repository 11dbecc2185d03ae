// Reads the hits out of the result pages of search engines.
import type { WebSearchHit } from "../grounded/grounded-source.ts";
import { decodeHtmlEntities, elementContent, htmlToLine } from "./html-text.ts";

const duckDuckGoOrigin = "https://duckduckgo.com";

export function extractDuckDuckGoSearchHits(html: string): WebSearchHit[] {
  return linksAfter("result__a", html).flatMap(({ target, title }) => {
    const url = decodeDuckDuckGoRedirect(target);
    return url && title ? [{ title, url, snippet: "" }] : [];
  });
}

/** The last resort: every link of a page. */
export function extractGenericLinkSearchHits(html: string): WebSearchHit[] {
  return linksAfter("<a", html).flatMap(({ target, title }) => {
    const url = decodeDuckDuckGoRedirect(target) ?? target;
    return isWebAddress(url) && title ? [{ title, url, snippet: "" }] : [];
  });
}

export function extractBingSearchHits(html: string): WebSearchHit[] {
  const resultStart = /<li\b[^<>]*\sclass="[^"<>]*\bb_algo\b[^<>]*>/i;
  const headingLink = /<h2\b[^<>]*>\s*<a\b[^<>]*?\shref=(?:"([^"<>]*)"|'([^'<>]*)')[^<>]*>/i;
  return html
    .split(resultStart)
    .slice(1)
    .flatMap((block) => {
      const [, doubleQuoted, singleQuoted = ""] = headingLink.exec(block) ?? [];
      const url = decodeHtmlEntities(doubleQuoted ?? singleQuoted).trim();
      const title = htmlToLine(elementContent(block, headingLink, "</a>"));
      const snippet = htmlToLine(elementContent(block, /<p[^<>]*>/i, "</p>"));
      return isWebAddress(url) && title ? [{ title, url, snippet }] : [];
    });
}

/** The address behind a link of a result page, which often leads through the search engine. */
export function decodeDuckDuckGoRedirect(target: string): string | undefined {
  const address = decodeHtmlEntities(target);
  if (isWebAddress(address)) return address;
  const url = address.startsWith("/") ? URL.parse(address, duckDuckGoOrigin) : null;
  if (!url) return undefined;
  const behind = /^\/l\/?$/.test(url.pathname) && url.searchParams.get("uddg");
  return behind ? decodeHtmlEntities(behind) : url.href;
}

function isWebAddress(address: string): boolean {
  return /^https?:\/\//i.test(address);
}

interface PageLink {
  target: string;
  title: string;
}

/** The links that follow the marker; one without a target in quotes is none. */
function linksAfter(marker: string, html: string): PageLink[] {
  const find = forwardSearch(html);
  const links: PageLink[] = [];
  let from = 0;
  for (;;) {
    const place = find(marker, from);
    const valueStart = find("href=", place) + "href=".length;
    if (valueStart === Infinity) return links;
    const quote = html.charAt(valueStart);
    const valueEnd = /["']/.test(quote) ? find(quote, valueStart + 1) : Infinity;
    if (valueEnd === Infinity) {
      from = place + marker.length;
      continue;
    }
    const titleStart = find(">", valueEnd) + 1;
    const titleEnd = find("</a>", titleStart);
    if (titleEnd === Infinity) return links;
    links.push({
      target: html.slice(valueStart + 1, valueEnd),
      title: htmlToLine(html.slice(titleStart, titleEnd)),
    });
    from = titleEnd;
  }
}

/** Finds texts from ever later places on, `Infinity` for none, and never passes the same stretch twice for one text. */
function forwardSearch(page: string): (text: string, from: number) => number {
  const places = new Map<string, number>();
  return (text, from) => {
    const known = places.get(text) ?? -1;
    if (known >= from) return known;
    const found = page.indexOf(text, from);
    const place = found < 0 ? Infinity : found;
    places.set(text, place);
    return place;
  };
}
