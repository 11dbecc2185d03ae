import { mapInSlices } from "../../../core/time-slices.ts";
import type { KnowledgeArticle } from "../vault/read-article.ts";
import { contentDigest } from "../vault/vault-files.ts";

export interface KnowledgeTextChunk {
  /** The article id, "#" and the chunk's number from 0. */
  readonly chunkId: string;
  readonly articleId: string;
  readonly title: string;
  readonly path: string;
  readonly text: string;
  readonly digest: string;
}

/** The chunks of the article's first `sections` sections. */
export function chunkArticle(
  { articleId, title, path, body }: KnowledgeArticle,
  sections: number,
): Promise<KnowledgeTextChunk[]> {
  return mapInSlices(chunkText(body, { sections }), (text, number) => ({
    chunkId: `${articleId}#${number}`,
    articleId,
    title,
    path,
    text,
    digest: contentDigest(text),
  }));
}

/**
 * One chunk for each level-2 section; one of more than `size` words becomes overlapping windows. Each has the section's
 * heading, which tells the page of a PDF.
 */
export function* chunkText(
  text: string,
  { sections = Number.POSITIVE_INFINITY, size = 512, overlap = 50 } = {},
): Generator<string> {
  const step = Math.max(1, size - overlap);
  for (const section of sectionsOf(text, sections)) {
    const heading = headingOf(section);
    const chunkOf = (words: readonly string[]) => heading + words.join(" ");
    let window: string[] = [];
    let isLong = false;
    // Word by word, since a log may be one section of megabytes.
    for (const [word] of section.slice(heading.length).matchAll(/\S+/g)) {
      if (window.length === size) {
        yield chunkOf(window);
        window = window.slice(step);
        isLong = true;
      }
      window.push(word);
    }
    if (!isLong && window.length > 0) yield section.trim();
    for (; isLong && window.length > 0; window = window.slice(step)) yield chunkOf(window);
  }
}

/** With the break behind it; empty for a text that has none above its first line. */
export const headingOf = (text: string): string => /^## .{1,200}\n\s*(?=\S)/.exec(text)?.[0] ?? "";

const SECTION_START = "\n## ";

export function countSections(text: string): number {
  let count = 1;
  for (let at = text.indexOf(SECTION_START); at >= 0; at = text.indexOf(SECTION_START, at + 1)) count++;
  return count;
}

function* sectionsOf(text: string, most: number): Generator<string> {
  let start = 0;
  let count = 0;
  for (let end = text.indexOf(SECTION_START); end >= 0; end = text.indexOf(SECTION_START, start)) {
    yield text.slice(start, end);
    if (++count === most) return;
    start = end + 1;
  }
  yield text.slice(start);
}
