// Searches the web through the result pages that search engines show to people.
import type { WebSearchHit } from "../grounded/grounded-source.ts";
import { readPageText, requestPage } from "./page-request.ts";
import {
  extractBingSearchHits,
  extractDuckDuckGoSearchHits,
  extractGenericLinkSearchHits,
} from "./search-page-parsers.ts";
import type { WebPolicy } from "./web-target-policy.ts";

/** The result pages that are asked, in this order. */
export const nativeSearchPages: readonly string[] = [
  "https://html.duckduckgo.com/html/",
  "https://www.bing.com/search",
];

export interface NativeSearchPage {
  html: string;
  finalUrl: string;
  providerLabel: string;
}

/** Takes the words away that a user says to an assistant, not to a search engine; nothing may be left. */
export function normalizeSearchQueryForTransport(query: string): string {
  return query
    .replace(/\s+/g, " ")
    .replace(/^(?:请帮我|请|帮我|麻烦|劳烦) ?/, "")
    .replace(/^(?:(?:联网搜索|搜索|查找|找到|检索)更多|搜索一下|联网搜索|搜索|查找|找到|检索) ?/, "")
    .replace(/(?:的?官方更新|的信息|更多信息) ?$/, "")
    .trim();
}

/** The page of the first engine that shows results. Failing that, the first page that any engine answered with. */
export async function requestNativeWebSearchHtml(
  query: string,
  timeoutMs: number,
  policy?: WebPolicy,
  searchPages = nativeSearchPages,
): Promise<NativeSearchPage> {
  let failure: unknown = new Error("Native web search failed");
  let withoutResults: NativeSearchPage | undefined;
  for (const searchPage of searchPages) {
    try {
      const address = buildNativeWebSearchUrl(searchPage, query);
      const response = await requestPage(address, timeoutMs, policy);
      if (!response.ok) {
        await response.body?.cancel();
        const { status, statusText } = response;
        throw Object.assign(new Error(`Native web search failed: ${status} ${statusText}`), { status });
      }
      const { text: html } = await readPageText(response);
      const finalUrl = response.url || address;
      // The query itself can name the engine.
      const isBing = [searchPage, finalUrl].some((page) => /^[^?]*bing\.com/i.test(page));
      const page = { html, finalUrl, providerLabel: `Native web search${isBing ? " (Bing)" : ""}` };
      if (extractDuckDuckGoSearchHits(html).length > 0 || extractBingSearchHits(html).length > 0) return page;
      // Status 202 is a check for robots, whose links are its menu.
      if (response.status === 202) throw new Error("Native web search failed: the engine asked for a robot check.");
      withoutResults ??= page;
    } catch (error) {
      failure = error;
    }
  }
  if (withoutResults) return withoutResults;
  throw failure;
}

/** The hits of whatever engine made the page. */
export function extractSearchHits(html: string): WebSearchHit[] {
  const parsers = [extractDuckDuckGoSearchHits, extractBingSearchHits, extractGenericLinkSearchHits];
  for (const parse of parsers) {
    const hits = parse(html);
    if (hits.length > 0) return hits;
  }
  return [];
}

function buildNativeWebSearchUrl(searchPage: string, query: string): string {
  const url = new URL(searchPage);
  url.searchParams.set("q", query);
  return url.href;
}
