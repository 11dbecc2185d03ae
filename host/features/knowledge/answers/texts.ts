// What the host itself writes into an answer. Its notes beside the answer are codes, which the page words.
import type { Language } from "../../../../shared/preferences/desktop-preferences.ts";
import { textReader } from "../../../../shared/text/texts.ts";

/**
 * Both wordings of an entry have to use the same names in braces, since a caller passes one set of
 * values without knowing the language. The summary of a table, for example, passes only a count to
 * "furtherRows". A renamed placeholder has to change in both languages and at its callers.
 */
const texts = {
  inventory: {
    "zh-CN": "知识库当前共有 {count} 篇条目（按更新时间倒序）：",
    "en-US": "In the knowledge base, newest first ({count}):",
  },
  meeting: { "zh-CN": "共有 {count} 条会议纪要：", "en-US": "Meeting notes ({count}):" },
  rule: { "zh-CN": "共有 {count} 条规则：", "en-US": "Rules ({count}):" },
  error: { "zh-CN": "共有 {count} 条错误记录：", "en-US": "Records of errors ({count}):" },
  format: { "zh-CN": "共有 {count} 份 {format} 资料：", "en-US": "{format} documents ({count}):" },
  tagged: { "zh-CN": "标签「{tag}」下共有 {count} 篇条目：", "en-US": "Tagged “{tag}” ({count}):" },
  linking: {
    "zh-CN": "引用了「{target}」的条目共 {count} 篇：",
    "en-US": "Documents that link to “{target}” ({count}):",
  },
  noMatch: { "zh-CN": "（没有找到匹配的条目。）", "en-US": "(None found.)" },
  nothingYet: {
    "zh-CN": "知识库里还没有任何条目。可以先导入并入库一些资料。",
    "en-US": "There is nothing in the knowledge base yet. Import some documents and add them first.",
  },
  titleWithTags: { "zh-CN": "{title}（{tags}）", "en-US": "{title} ({tags})" },
  tags: { "zh-CN": "标签：{tags}", "en-US": "Tags: {tags}" },
  separator: { "zh-CN": "、", "en-US": ", " },

  rowsByCategory: {
    "zh-CN": "表格精确汇总：字段归类为“人工智能”的记录共 {count} 项。",
    "en-US": "Counted over the whole table: {count} rows have the category “人工智能” (artificial intelligence).",
  },
  rowsByContent: {
    "zh-CN": "表格精确汇总：内容中出现 AI/人工智能相关线索的记录共 {count} 项。",
    "en-US": "Counted over the whole table: {count} rows mention AI.",
  },
  searchedFor: { "zh-CN": "查询关键词：{word}。", "en-US": "Searched for: {word}." },
  furtherRows: {
    "zh-CN": "还有 {count} 项未在本摘要中展开。",
    "en-US": "{count} more are not listed here.",
  },
};

/**
 * The reader is bound to the language given here. A caller that has to follow a changed preference
 * needs a new reader.
 */
export const answerTexts = (language: Language) => textReader(texts, () => language);
/**
 * Derived from the function, so code that takes the reader as a parameter needs no second
 * declaration to keep in step with the table.
 */
export type AnswerTexts = ReturnType<typeof answerTexts>;
