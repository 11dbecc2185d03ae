// What a user reads when web content was found but no model summed it up.
import { matchesDomainRule } from "../../../../shared/approvals/domain-rules.ts";
import { extractGroundedWebSearchEvidenceData, type GroundedSearchEvidence } from "./grounded-evidence.ts";
import { extractGroundedWebDate, extractGroundedWebKeyLines, extractGroundedWebTitle } from "./page-lines.ts";

/** Its own pages are official ones, however a search classed them. */
const modelVendorDomain = "openai.com";

export function buildWebSummaryLocalExtractiveFallback(
  userRequest: string,
  sourceLabel: string,
  markdown: string,
): string {
  // This answer quotes nothing from the page, so it is returned before the markdown is examined.
  if (isChinese(userRequest)) {
    return ["网页内容已抓取成功，但大模型接口超时，总结未完成，请重试", "", `来源：${sourceLabel}`].join("\n");
  }
  // A page without a date simply gets no date line below.
  const date = extractGroundedWebDate(markdown);
  const keyLines = extractGroundedWebKeyLines(markdown).slice(0, 4);
  return [
    "Grounded web content was collected, but the summary provider did not return a usable result in time. This is a local extractive summary based only on fetched page evidence after filtering navigation text.",
    "",
    "Summary:",
    `- Topic: ${extractGroundedWebTitle(markdown, sourceLabel)}.`,
    ...(date ? [`- Date: ${date}.`] : []),
    ...keyLines.map((line) => `- Key point: ${line}`),
    "",
    `Source: ${sourceLabel}`,
  ].join("\n");
}

export function buildWebSearchSummaryLocalFallback(
  userRequest: string,
  _sourceLabel: string,
  markdown: string,
): string {
  // The query is never empty: markdown without a `Query:` line yields "web search".
  const { query, sources } = extractGroundedWebSearchEvidenceData(markdown);
  const { length } = sources;
  if (isChinese(userRequest)) {
    // Counts all parsed sources, not just the five that the English list below is cut to.
    if (length > 0) return `联网搜索已返回 ${length} 条，但大模型接口超时，摘要未完成，请重试`;
    return [
      "本次联网搜索没有返回可用来源。",
      "",
      `查询：${query}`,
      "建议换一个更精确的关键词，或提供一个明确 URL 后再让我抓取页面正文。",
    ].join("\n");
  }
  if (length === 0) {
    return [
      "The web search did not return grounded sources.",
      "",
      `Query: ${query}`,
      "Try a more specific query or provide an explicit URL to fetch.",
    ].join("\n");
  }
  // Filtered before it is cut to three, so an official source ranked sixth is still named here
  // although the numbered list stops at five.
  const official = sources
    .filter(({ isOfficial, domain }) => isOfficial || matchesDomainRule(domain, modelVendorDomain))
    .slice(0, 3)
    .map(({ title, domain }) => `${title} (${domain})`);
  return [
    `The web search returned ${length} grounded sources. The summary provider did not return a usable result, so this is a local source-list summary.`,
    "",
    "Summary:",
    official.length > 0
      ? `- Official/same-site sources first: ${official.join("; ")}.`
      : "- No source was explicitly classified as official, but the search returned media and third-party sources.",
    ...sources.slice(0, 5).map(({ title, domain, snippet }, index) => {
      // Numbers follow the order of the markdown, starting at 1 for index 0. The domain is an
      // empty string when the markdown gives none, hence `||`; a source without a snippet ends
      // after its domain.
      const source = `- Source ${index + 1}: ${title} (${domain || "unknown"})`;
      return snippet ? `${source}: ${snippet}` : source;
    }),
    "",
    "Note: these results prove the search was not empty; fetch the top sources for deeper technical details.",
    "",
    `Query: ${query}`,
  ].join("\n");
}

/** Whether a model says that a search found nothing although it did. */
export function contradictsGroundedSearchSources(answer: string, { sources }: GroundedSearchEvidence): boolean {
  // A phrase counts wherever it stands in the answer and in any letter case. The optional words
  // let "no results", "no valid results" and "no valid search results" all match.
  const claims =
    /结果为空|未检索到|未能(?:成功)?获取到.*有效内容|没有(?:找到|返回).*结果|search results? (?:are )?empty|no (?:valid )?(?:search )?results/i;
  // With no sources the same claim is true, so it contradicts nothing.
  return sources.length > 0 && claims.test(answer);
}

/**
 * One character in the range is enough, so "Summarize 北京 news" gets the Chinese wording. Japanese
 * kana and Korean Hangul lie outside the range, but Japanese text with kanji counts as Chinese.
 */
function isChinese(text: string): boolean {
  return /[\u3400-\u9fff]/.test(text);
}
