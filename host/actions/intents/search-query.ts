// A prompt also holds links, paths, polite words and instructions, none of which belong in a web search.

import { oneLine } from "../../../shared/text/one-line.ts";
import { MENTION } from "./prompt-paths.ts";

export const URL_TOKEN_PATTERN = /https?:\/\/[^\s"'`<>“”，。；、）】]+/gi;

const WINDOWS_PATH_AND_REST = /[a-z]:\\[^\r\n\t]*/gi;
const QUOTES = /[`"'“”]/g;
const TRAILING_FILLER = /\s(for|about|on|the|and)$/i;

// Where one entry begins with another, the longer stands first.
const noise = [
  /\b(search the web for|search for|look up|find online|find|summarize|save summary to|summary|save to|write to|output to|official introduction)\b/gi,
  /用100字总结|联网搜索|搜索|查找|找到|总结|摘要|概括|提炼|分析|输出摘要到|输出到|写到|保存到|的?官方介绍/g,
  /请|帮我|联网|并|里面|今天发布的|所有内容|summary|summarize|search|find|look up|write|save|output|url|website|web|page|content|official|introduction/gi,
];

const INSTRUCTION =
  "(整理成|并?做摘要|做一个摘要|并?给我摘要|总结|概括|提炼|分析|写入|保存到|输出到|写到|save summary to|save to|write to|output to)";
const instructionTails = [new RegExp(`[，,。.]\\s*${INSTRUCTION}.*`, "i"), new RegExp(`${INSTRUCTION}.*`, "i")];

const leads = [
  /^(请帮我|请|帮我|麻烦)/,
  /^(基于|根据)(这个|该)页面/,
  /^再?补充搜索(它|该页面|这个页面|该主题)?/,
  /^(联网)?搜索(一?下)?/,
  /^(查找|找到|检索)(一?下)?/,
  /^(search the web for|search for|look up|find online|find)\s/i,
];

const lastFillers = [
  /\b(summary|summarize|search|find|look up|write|save|output|url|web|website|page|content)\b|的?官方介绍/gi,
  /^(请|帮我|麻烦)/,
  /^(关于|有关|for|about|on|the)\s/i,
  TRAILING_FILLER,
];

/** Removes each pattern in turn, leaving single blanks. */
const without = (text: string, ...patterns: RegExp[]) =>
  patterns.reduce((rest, pattern) => oneLine(rest.replace(pattern, " ")), text);

/** A path takes the rest of its line along, so the lines must still be there. */
const withoutReferences = (prompt: string) =>
  without(prompt.replace(URL_TOKEN_PATTERN, " "), WINDOWS_PATH_AND_REST, MENTION);

/** The blunt form, which also cuts inside words. */
export function deriveSearchQuery(prompt: string): string {
  const normalized = without(withoutReferences(prompt), ...noise, QUOTES);
  const stripped = without(normalized, /^(for|about|on|the)\s/i, TRAILING_FILLER, /的$/, /做$/, /的$/, /做$/);
  return stripped || normalized || oneLine(prompt);
}

export function deriveSearchQueryV2(prompt: string): string {
  const query = without(withoutReferences(prompt), QUOTES, ...instructionTails, ...leads, ...lastFillers);
  return query || deriveSearchQuery(prompt);
}

/** The words in the last segment of an address. */
export function deriveSearchSeedFromUrl(address: string): string {
  try {
    const { pathname, hostname } = new URL(address);
    const segments = pathname.split("/").flatMap((segment) => decodeURIComponent(segment.trim()) || []);
    return without(segments.at(-1) ?? hostname, /\.[a-z0-9]+$/i, /[-_]+/g, /\b(index|latest|news|article|post)\b/gi);
  } catch {
    // What can't be parsed or decoded has no words.
    return "";
  }
}

/** True when only words are left that point at the page or ask for more. */
export function isWeakSupplementalSearchQuery(query: string): boolean {
  const vague =
    /读取|抓取|获取|打开|继续|补充|联网|搜索|更多|相关|信息|资料|页面|网页|链接|这个|今[天日]|最[新近]|官方更新|[的并再它]|\b(read|fetch|open|and|then|more|this|it|about|on|for|info|information|latest|recent|today|official update)\b/gi;
  return without(query, URL_TOKEN_PATTERN, vague, /[^\p{L}\p{N}]+/gu).length < 2;
}

/** What to search for beside reading a page. */
export function deriveSupplementalSearchQuery(prompt: string, explicitUrl: string): string {
  const query = deriveSearchQueryV2(prompt);
  if (!isWeakSupplementalSearchQuery(query)) return query;
  const [freshness = ""] = /今天|今日|最新|最近|官方更新|latest|recent|official update|today/i.exec(prompt) ?? [];
  return `${deriveSearchSeedFromUrl(explicitUrl)} ${freshness}`.trim() || query;
}
