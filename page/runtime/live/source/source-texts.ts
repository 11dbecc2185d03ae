/*
 * Holds the wording around a source that is being written, in Chinese and English. The title and
 * the panel label are looked up by kind and language, while the meta line is put together from the
 * numbers that are known at the time.
 */
import type { Language } from "../../../../shared/preferences/desktop-preferences.ts";
import type { SourceKind } from "./source-kind.ts";

type Texts = Readonly<Record<Language, string>>;

/**
 * For labels that read the same in both languages.
 */
const both = (text: string): Texts => ({ "zh-CN": text, "en-US": text });

/**
 * The record type demands an entry for each source kind, so a new kind doesn't compile until it
 * has its texts here.
 */
const kinds: Readonly<Record<SourceKind, { status: Texts; panel: Texts }>> = {
  "html-deck": {
    status: { "zh-CN": "正在生成 HTML Deck", "en-US": "Generating HTML Deck" },
    panel: both("HTML Deck source"),
  },
  markdown: { status: { "zh-CN": "正在写入文档", "en-US": "Writing document" }, panel: both("Markdown stream") },
  code: {
    status: { "zh-CN": "正在写入代码文件", "en-US": "Writing code files" },
    panel: { "zh-CN": "代码写入流", "en-US": "Code stream" },
  },
  json: { status: { "zh-CN": "正在写入 JSON 文件", "en-US": "Writing JSON file" }, panel: both("JSON stream") },
  html: { status: { "zh-CN": "正在写入 HTML 文件", "en-US": "Writing HTML file" }, panel: both("HTML stream") },
  text: {
    status: { "zh-CN": "正在写入文件", "en-US": "Writing file" },
    panel: { "zh-CN": "文件写入流", "en-US": "File stream" },
  },
};

/**
 * Neither lookup needs a fallback, since the types of both keys cover the tables completely.
 */
export const sourceStreamStatusTitle = (language: Language, kind: SourceKind): string => kinds[kind].status[language];

export const sourceStreamPanelLabel = (language: Language, kind: SourceKind): string => kinds[kind].panel[language];

/** How much has been written; of a presentation also how many pages. */
export function sourceStreamHeadMeta(
  language: Language,
  kind: SourceKind,
  pageCount: number | null | undefined,
  kb: number | null | undefined,
): string {
  // This is put together even when the count is missing; the next line then drops it.
  const pages = language === "zh-CN" ? `已预览 ${pageCount} 页` : `${pageCount} pages ready`;
  // Zero counts as unknown: a deck with 3 pages and 12 KB gives "3 pages ready · 12 KB", one with
  // 0 pages gives "12 KB", and with neither number the result is empty.
  return [kind === "html-deck" && pageCount ? pages : "", kb ? `${kb} KB` : ""].filter(Boolean).join(" · ");
}

/**
 * With `satisfies` the names of the controls stay known to the compiler, while each entry is still
 * checked for both languages.
 */
export const controlTexts = {
  code: { "zh-CN": "可滚动的代码", "en-US": "Scrollable source code" },
  expand: { "zh-CN": "展开代码区", "en-US": "Expand source" },
  compact: { "zh-CN": "缩小代码区", "en-US": "Compact source" },
  collapse: { "zh-CN": "收起代码", "en-US": "Collapse source" },
  show: { "zh-CN": "显示代码", "en-US": "Show source" },
  jumpToLatest: { "zh-CN": "回到最新", "en-US": "Jump to latest" },
  latest: { "zh-CN": "回到最新", "en-US": "Latest" },
} satisfies Record<string, Texts>;
