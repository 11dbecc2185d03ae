// Finds the lines of a fetched page that are worth reading.

import { words } from "../../../../shared/text/words.ts";
import { distinctBy } from "../distinct.ts";
import {
  decodeBasicHtmlEntities,
  extractGroundedWebReadableText,
  labelledValue,
  linesOf,
  readableSection,
} from "./grounded-evidence.ts";

const shortestKeyLine = 16;
const mostKeyLines = 5;

/** A line without the marks that only lay it out; empty when nothing is left. */
export function normalizeWebSummaryLine(line: string): string {
  return decodeBasicHtmlEntities(line)
    .replace(/!?\[([^[\]]*)\]\([^()\s]*\)/g, (link, text: string) => (link.startsWith("!") ? "" : text))
    .replace(/^\s*(?:(?:#{1,6}|[>*+-])\s+)+/, "")
    .replace(/\*\*|`/g, "")
    .replace(/\s+/g, " ")
    .trim();
}

const navigationWords = new Set(
  [
    ...words(`
      研究 产品 企业 开发人员 公司 基金会 登录 分享 支持 更多 新闻 客户案例 Academy 直播 播客 RSS
      条款与政策 使用条款 隐私政策 其他政策 跳至主要内容 图像模式 经典模式
      Research Products Company Developers Business Enterprise Pricing Download Terms Privacy
      Horizontal Square Vertical 00:00 01:49
    `),
    "中文 中国",
    "Log in",
    "Try ChatGPT",
  ].map((word) => word.toLowerCase()),
);
const navigationForm = /^OpenAI\s*©|管理\s*Cookie|^Page\s+\d+$|^(?:GPT|OpenAI\s)[\w.\- ]+$/i;

/** Whether a line belongs to the menus of a page and not to its text. */
export function isLikelyWebNavigationLine(line: string): boolean {
  const text = normalizeWebSummaryLine(line);
  const isScrap = text.length <= 3 && !/\d/.test(text);
  return isScrap || navigationWords.has(text.toLowerCase()) || navigationForm.test(text);
}

/** The text of a page without its menus and repeated lines, to fit more of it into a prompt. */
export function compactGroundedWebReadableText(text: string): string {
  return distinctTextLines(text).join("\n");
}

export function extractGroundedWebTitle(markdown: string, sourceLabel: string): string {
  const lines = linesOf(markdown);
  const titles = [firstHeading(linesOf(readableSection(markdown))), labelledValue("Title", lines), firstHeading(lines)];
  return titles.map(normalizeWebSummaryLine).find((title) => title !== "") ?? sourceLabel;
}

/** The lines that tell of something new, where there are any; else the first ones. */
export function extractGroundedWebKeyLines(markdown: string): string[] {
  const title = extractGroundedWebTitle(markdown, "").trim().toLowerCase();
  const lines = distinctTextLines(extractGroundedWebReadableText(markdown)).filter(
    (line) => line.length >= shortestKeyLine && line.toLowerCase() !== title,
  );
  const news =
    /上线|发布|推出|开启|生成|模型|图像|OpenAI|GPT|image|model|generate|available|roll out|release|capabilit/i;
  const newsLines = lines.filter((line) => news.test(line));
  return (newsLines.length > 0 ? newsLines : lines).slice(0, mostKeyLines);
}

/** When the page was published, as it says so itself; empty when it does not. */
export function extractGroundedWebDate(markdown: string): string {
  const published = /^ *- Published:(.*)$/im.exec(markdown)?.[1]?.trim();
  const day = /\b20\d{2}(?:-\d{1,2}-\d{1,2}|\/\d{1,2}\/\d{1,2}|年\d{1,2}月\d{1,2}日)/;
  return published || (day.exec(readableSection(markdown))?.[0] ?? "");
}

function distinctTextLines(text: string): string[] {
  const lines = text.split("\n").map(normalizeWebSummaryLine);
  return distinctBy(lines, (line) => line.toLowerCase()).filter((line) => !isLikelyWebNavigationLine(line));
}

/** The first title of the highest level that the page wrote, not we. */
function firstHeading(lines: readonly string[]): string {
  return lines.find((line) => /^#\s+(?!Explicit URL fetch)\S/i.test(line)) ?? "";
}
