/*
 * Asks a model for tags and a summary of one text and checks the answer. The prompt offers the
 * tags already in use, the answer is parsed leniently, and the result has one to five tags and a
 * summary that isn't blank. An answer that falls short throws `UnusableTagging`, while errors from
 * `complete` pass through unchanged, so a caller can tell the two apart.
 */
import type { Language } from "../../../../shared/preferences/desktop-preferences.ts";
import { isText } from "../../../../shared/rules.ts";
import { errorMessage } from "../../../../shared/text/error-message.ts";
import { textStart } from "../../../core/cut-text.ts";

export interface Tagging {
  tags: string[];
  summary: string;
}

export interface TaggingInput {
  content: string;
  /** Offered to the model, so that the vocabulary stays small. */
  existingTags: readonly string[];
  /** In which the user reads them. */
  language?: Language;
  complete(prompt: string): Promise<string>;
}

/** The model has answered, but not with tags and a summary. */
export class UnusableTagging extends Error {}

const MAX_TAGS = 5;
const MAX_CONTENT_CHARS = 6_000;

export async function generateTagsAndSummary(input: TaggingInput): Promise<Tagging> {
  // `JSON.parse` can also return null, for the answer "null", hence the optional access below.
  const parsed = parseAnswer(await input.complete(buildTaggingPrompt(input)));
  const tags = normalizeTags(parsed?.tags);
  const summary = isText(parsed?.summary) ? parsed.summary.trim() : "";
  if (tags.length === 0) throw new UnusableTagging("打标结果标签为空");
  if (!summary) throw new UnusableTagging("打标结果摘要为空");
  return { tags, summary };
}

function buildTaggingPrompt({ content, existingTags, language }: TaggingInput): string {
  return [
    "你是知识库打标助手。请阅读资料正文，输出 3-5 个领域标签和一句话摘要。",
    "",
    "资料正文（摘录）：",
    textStart(content, MAX_CONTENT_CHARS),
    "",
    "现有标签清单（优先复用，语义贴切就用现有标签，不够贴切才造新词）：",
    existingTags.join("、") || "（暂无，可自由命名）",
    "",
    '只输出 JSON，格式：{"tags":["标签1","标签2"],"summary":"一句话摘要"}',
    "标签用简短名词短语，摘要一句话概括这份资料是什么。",
    ...(language === "en-US" ? ["标签和摘要都用英文写。"] : []),
  ].join("\n");
}

/** Models like to put a code fence or a sentence around the object. */
function parseAnswer(answer: string): { tags?: unknown; summary?: unknown } | null {
  try {
    // Greedy, and across lines: from the first brace to the last, so nested braces stay whole.
    // Without a match the full answer is parsed.
    return JSON.parse(/\{.*\}/s.exec(answer)?.[0] ?? answer);
  } catch (error) {
    const reason = `打标输出 JSON 解析失败：${errorMessage(error)}；原始输出片段：${textStart(answer, 200)}`;
    throw new UnusableTagging(reason);
  }
}

function normalizeTags(raw: unknown): string[] {
  const tags = Array.isArray(raw) ? raw.filter(isText).map((tag) => tag.trim().toLowerCase()) : [];
  // Trimming and lower case come before the set: " Lease", "lease" and "" give one tag. The limit
  // applies after that, so duplicates don't use it up.
  return [...new Set(tags.filter(Boolean))].slice(0, MAX_TAGS);
}
