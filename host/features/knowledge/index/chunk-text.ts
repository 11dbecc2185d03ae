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

export function chunkArticle({ articleId, title, path, body }: KnowledgeArticle): Promise<KnowledgeTextChunk[]> {
  return mapInSlices(chunkText(body), (text, number) => ({
    chunkId: `${articleId}#${number}`,
    articleId,
    title,
    path,
    text,
    digest: contentDigest(text),
  }));
}

/** One chunk for each level-2 section; a section of more than `size` words becomes overlapping windows. */
export function* chunkText(text: string, size = 512, overlap = 50): Generator<string> {
  const step = Math.max(1, size - overlap);
  for (const section of sectionsOf(text)) {
    const words = section.match(/\S+/g) ?? [];
    if (words.length > size) {
      for (let start = 0; start < words.length; start += step) yield words.slice(start, start + size).join(" ");
    } else if (words.length > 0) {
      yield section.trim();
    }
  }
}

function* sectionsOf(text: string): Generator<string> {
  let start = 0;
  for (let end = text.indexOf("\n## "); end >= 0; end = text.indexOf("\n## ", start)) {
    yield text.slice(start, end);
    start = end + 1;
  }
  yield text.slice(start);
}
