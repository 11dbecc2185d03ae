/*
 * Builds the articles that imported files and meetings become, and later edits, strips or compares
 * such articles. The patterns here read back the wording that the builders write, so a change to a
 * label or heading has to be made on both sides, and articles already in the vault keep the old
 * wording. The edits parse a note, change its front matter or body and write it out again.
 */
import { parseExtractedMeetingDate } from "../../../../shared/knowledge/meeting-article-id.ts";
import { isNonBlank, isTextList, isTimestamp } from "../../../../shared/rules.ts";
import { messageTimeLabel } from "../../../../shared/text/time-labels.ts";
import { type FrontMatterDocument, writeFrontMatter } from "../../../core/front-matter.ts";
import { type KnowledgeSourceRecord, withoutExtension } from "../sources/source-record.ts";
import { parseNote } from "../vault/read-article.ts";
import type { Tagging } from "./tagging.ts";

const notice = "这是一份由 Source Normalizer 整理后入库的正式知识页。";
// The chunks of a long section have blanks in place of line breaks.
const head = new RegExp(String.raw`^# 资料入库：.*?\s+>(.*?)\s+${notice}`);
/**
 * Ends at the first content heading, so that an equal heading in the file's own text stays.
 */
const provenanceBlock = /^## 1\. .*?\s+### 来源\s- 文件：[\s\S]*?\s### 内容/;

export const titleOfFile = (name: string): string => `资料入库：${withoutExtension(name)}`;

/**
 * Shared by both builders. The naming of articles takes a note without this role for one that
 * isn't its own and picks another id.
 */
const origin = ({ sourceId, originalName }: KnowledgeSourceRecord, builtAt: string) => ({
  source_ids: [sourceId],
  source_names: [originalName],
  updated_at: builtAt,
  llm_wiki_role: "wiki_article",
});

export function buildPromotedSourceArticleContent(
  source: KnowledgeSourceRecord,
  text: string,
  builtAt: string,
  { tags, summary }: Tagging = { tags: [], summary: "" },
): string {
  // Front matter and heading get the same title, which `withTitle` relies on to find the heading.
  const name = titleOfFile(source.originalName);
  // ".PDF" gives "pdf", and no extension gives "unknown".
  const format = source.extension.slice(1).toLowerCase() || "unknown";
  return writeFrontMatter({
    data: { name, tags, kind: source.kind ?? "file", format, ...origin(source, builtAt) },
    body: `# ${name}\n\n> ${summary}\n\n${notice}\n\n${renderPromotedSourceBlock(source, text)}\n`,
  });
}

function renderPromotedSourceBlock(
  { originalName, sourceId, sha256, converter, converterVersion, quality }: KnowledgeSourceRecord,
  text: string,
): string {
  // The digest needs a line of its own with breaks on both sides, since `hasContentDigest` looks
  // for exactly that.
  const provenance = [`- 文件：${originalName}`, `- Source ID：${sourceId}`, `- SHA256：${sha256}`];
  if (converter) provenance.push(`- 转换器：${converter}${converterVersion ? ` ${converterVersion}` : ""}`);
  if (quality.warnings.length > 0) provenance.push(`- 注意：${quality.warnings.join("；")}`);
  return `## 1. ${withoutExtension(originalName)}\n\n### 来源\n${provenance.join("\n")}\n\n### 内容\n${text}`;
}

/** Returns true if the article was promoted from a file with this content. */
export const hasContentDigest = (body: string, sha256: string): boolean => body.includes(`\n- SHA256：${sha256}\n`);

/** A chunk without what promotion has put around the file's text. The summary stays. */
export function withoutPromotionFrame(chunk: string): string {
  // The group in `head` is the summary, so "$1" keeps it while title and notice go.
  return chunk.replace(head, "$1").replace(provenanceBlock, "").trim();
}

/** The article as it is, with the tags and the summary that it lacks. */
export function withTagging(article: string, { tags, summary }: Tagging): string {
  const { data, body } = parseNote(article);
  const own = isTextList(data.tags) ? data.tags : [];
  // The article's own tags come first and repeats are dropped: "a, b" with "b, c" gives "a, b, c".
  // In the body the first empty quote line, as an article without a summary has it, is filled. The
  // replacement is a function because "$&" in a string would be expanded.
  return writeFrontMatter({
    data: { ...data, tags: [...new Set([...own, ...tags])] },
    body: body.replace(/^>[ \t]*$/m, () => `> ${summary}`),
  });
}

export function withTitle(article: string, title: string): string {
  const { data, body } = parseNote(article);
  // A string as the pattern replaces the first match alone and takes signs such as "(" or "." in
  // the old name literally.
  return writeFrontMatter({ data: { ...data, name: title }, body: body.replace(`# ${data.name}`, () => `# ${title}`) });
}

/** Provenance, which is always anew, and a summary that was missing. */
const ownLine = /^(?:- (?:文件|Source ID|SHA256|转换器|注意|会议|时间|录音目录|转写原文)：|>\s*$)/;

/** The tags and lines of the article that the new text no longer has. */
export function linesLostIn(article: string, next: string): string[] {
  // Tags are written as "#tag", so that a lost one shows up among the lost lines.
  const linesOf = (text: string) => {
    const { data, body } = parseNote(text);
    return [...(isTextList(data.tags) ? data.tags.map((tag) => `#${tag}`) : []), ...body.split("\n")];
  };
  // Lines are compared trimmed and as a set: a change of indentation or order is no loss, nor is a
  // line that occurred twice and now occurs once.
  const kept = new Set(linesOf(next).map((line) => line.trim()));
  return linesOf(article).filter((line) => line.trim() && !kept.has(line.trim()) && !ownLine.test(line));
}

export function buildPromotedMeetingArticleContent(
  source: KnowledgeSourceRecord,
  { data, body }: FrontMatterDocument,
  builtAt: string,
): string {
  const { originalName: name, originalPath, sourceId } = source;
  const provenance = [`- 会议：${name}`];
  const { meeting_started_at: start } = data;
  if (isNonBlank(start)) {
    // An exact time is turned into a label; a date that the meeting parser recognises, or other
    // text, is shown as it was written.
    const isInstant = isTimestamp(start) && !parseExtractedMeetingDate(start);
    provenance.push(`- 时间：${isInstant ? messageTimeLabel(start) : start}`);
  }
  provenance.push(`- 录音目录：${originalPath}`, `- 转写原文：.sources/originals/${sourceId}.md`);
  return writeFrontMatter({
    data: { name, kind: "meeting", format: "md", tags: ["meeting", "doz-ariz"], ...origin(source, builtAt) },
    body: `# ${name}\n\n${body}\n\n---\n\n## 来源\n${provenance.join("\n")}\n`,
  });
}
