// Recognises questions that ask for a list of articles, and not for what they say.

export type SourceKind = "meeting" | "rule" | "error";

export type EnumerationIntent =
  | { kind: "inventory" }
  | { kind: "by-kind"; sourceKind: SourceKind }
  | { kind: "by-format"; format: string }
  | { kind: "by-tag"; tag: string }
  | { kind: "backlink"; target: string };

/**
 * Only tells that the question is about links. The target comes from the next pattern, and if that
 * finds none the question goes on to the later checks.
 */
const BACKLINK_KEYWORD_RE =
  /(?:谁|哪些(?:资料|条目|文章|笔记|文档|页面)?)\s*(?:引用|链接)|反向链接|\bbacklinks?\b|\b(?:what|who|which (?:notes?|articles?|pages?)) (?:links? to|references?)\b/i;
/**
 * Each alternative has its own group, and captured() takes the one that matched. "哪些笔记引用了 foo"
 * gives "foo".
 */
const BACKLINK_TARGET_RE =
  /(?:引用|链接)[了到]+\s*(.+)|^(.+?)\s*的反向链接|\b(?:links? to|references?|backlinks? (?:to|of|for))\s+(.+)/i;
/**
 * The Chinese words refuse a target that begins with them, the English ones only a target that is
 * nothing else: "it" is refused, "italy" is kept.
 */
const ENUM_NOISE_RE = /^(?:哪些|什么|谁|它|这个|(?:what|which|it|this)$)/i;
/**
 * "how many" is exempt, because it asks for a count and so for a list.
 */
const SEMANTIC_OVERRIDE_RE =
  /为什么|怎么|如何|总结|概括|对比|区别|讲了|说了|提到|讨论|结论|要点|\b(?:why|how(?! many)|summar\w+|compare|explain|say|mention\w*|discuss\w*)\b/i;
const BY_TAG_RE =
  /标签[为是:：]\s*(.+?)\s*(?:的|下|$)|(?:带有?|打了)\s*(.+?)\s*标签|^(.+?)\s*标签下|\b(?:tagged(?: with| as)?|with (?:the )?tag)\s+(.+)/i;
/** Only where nothing narrows the question: "这个项目有哪些风险" asks for content. */
const HAS_WHICH_RE =
  /^(?:我的?|当前|现在|目前|知识库|资料库|[里中都\s])*(?:有哪些|有多少[份篇条个]?|列出(?:所有|全部)?的?)\s*(.+)|^(?:what|which|how many)\s+(.+?)\s+(?:do i have|are there|exist|are in\b)|^(?:list|show)(?: me)?(?: all)?(?: my| the)?\s+(.+)/i;
const INVENTORY_RE =
  /^(?:我的)?(?:知识库|资料库)[里中]?(?:现在|目前)?都?(?:有什么|有哪些|有啥|清单|目录)(?:内容|东西)?$|^what(?:'s| is) in (?:my|the) (?:wiki|library|knowledge base|vault)$/i;

/**
 * The patterns are anchored at both ends, so a synonym counts only as the whole subject. "会议纪要" is
 * a kind, "会议纪要模板" is not.
 */
const KIND_SYNONYMS: [SourceKind, RegExp][] = [
  ["meeting", /^(?:会议(?:纪要|记录|笔记)?|纪要|meetings?(?: notes| minutes)?|minutes)$/i],
  ["rule", /^(?:规则|规范|rules?)$/i],
  ["error", /^(?:错误(?:记录)?|报错|踩坑(?:记录)?|errors?|mistakes?)$/i],
];
const FORMAT_SYNONYMS: [string, RegExp][] = [
  ["pdf", /^pdfs?$/i],
  ["xlsx", /^(?:xlsx|excel|表格|spreadsheets?|workbooks?)$/i],
  ["csv", /^csvs?$/i],
  ["pptx", /^(?:pptx?|幻灯片|演示文稿|slides|presentations?)$/i],
  ["docx", /^(?:docx|word)$/i],
  ["html", /^(?:html|网页)$/i],
  ["md", /^(?:md|markdown)$/i],
];
/**
 * The group is optional, so a subject with nothing left also matches: "有哪些文档" loses "文档" as a
 * resource noun and becomes an inventory.
 */
const GENERIC_CORPUS_RE = /^(?:内容|东西|知识|所有|全部|everything|all)?$/i;
const RESOURCE_NOUN_SUFFIX_RE =
  /(?:相关|方面)?的?(?:资料|文档|文件|条目|文章|笔记)$|\b(?:notes|articles|documents|docs|files|entries)$/i;

/**
 * The order decides. Backlinks come first, so a title with a word like "总结" in it can still be a
 * target; the semantic words then rule out tags and lists. Closing punctuation goes first, since
 * several patterns are anchored at the end. Null means that the question is not about a list.
 */
export function detectEnumerationIntent(question: string): EnumerationIntent | null {
  const text = question.trim().replace(/[\s?？。.!！]+$/, "");
  const target = BACKLINK_KEYWORD_RE.test(text) && captured(BACKLINK_TARGET_RE, text);
  if (target && !ENUM_NOISE_RE.test(target)) return { kind: "backlink", target };
  if (SEMANTIC_OVERRIDE_RE.test(text)) return null;
  const tag = captured(BY_TAG_RE, text);
  if (tag) return { kind: "by-tag", tag };
  const noun = captured(HAS_WHICH_RE, text);
  return (noun ? classifyWhichX(noun) : null) ?? (INVENTORY_RE.test(text) ? { kind: "inventory" } : null);
}

/** Also reads the `kind` of an article, which people write in either language. */
export function normalizeArticleKind(word: string): SourceKind | undefined {
  return KIND_SYNONYMS.find(([, synonyms]) => synonyms.test(word))?.[0];
}

/**
 * Strips the resource noun, then tries kind, format and the whole corpus in that order. "PDF 文档"
 * becomes "PDF" and a format, "React 相关的资料" becomes "React" and a tag.
 */
function classifyWhichX(noun: string): EnumerationIntent | null {
  const subject = noun.replace(RESOURCE_NOUN_SUFFIX_RE, "").trim();
  const sourceKind = normalizeArticleKind(subject);
  if (sourceKind) return { kind: "by-kind", sourceKind };
  const format = FORMAT_SYNONYMS.find(([, synonyms]) => synonyms.test(subject))?.[0];
  if (format) return { kind: "by-format", format };
  if (GENERIC_CORPUS_RE.test(subject)) return { kind: "inventory" };
  // captured() has already trimmed the noun, so the two differ only if a resource noun was
  // removed. Without one, as in "风险", the question asks for content and gets null.
  return subject === noun ? null : { kind: "by-tag", tag: subject };
}

/** The group that matched, without quotation marks or link brackets around it. */
function captured(pattern: RegExp, text: string): string | undefined {
  const group = pattern.exec(text)?.slice(1).find(Boolean);
  // A group of nothing but quotes or brackets ends up empty, which the callers treat like no
  // match.
  return group?.replace(/^[\s"'“「《[#]+|[\s"'”」》\]]+$/g, "");
}
