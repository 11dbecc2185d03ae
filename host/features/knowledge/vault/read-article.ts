import { stat } from "node:fs/promises";
import type { ArticleConfidence, KnowledgeArticleRef } from "../../../../shared/knowledge/articles.ts";
import { isNonBlank, isText } from "../../../../shared/rules.ts";
import { type FrontMatterDocument, readFrontMatter } from "../../../core/front-matter.ts";
import { articleIdOfPath, lastSegment, pathForArticle } from "./article-id.ts";
import { readTextIfPresent } from "./vault-files.ts";

type FrontMatter = FrontMatterDocument["data"];

export interface KnowledgeArticle extends KnowledgeArticleRef {
  frontmatter: FrontMatter;
  /** Unchanged from the line after the front matter. */
  body: string;
}

/** Fails on malformed front matter: stores that keep their records in articles must not take it for an empty one. */
export async function readArticle(vaultDir: string, articleId: string): Promise<KnowledgeArticle | null> {
  const path = pathForArticle(vaultDir, articleId);
  const text = await readTextIfPresent(path);
  if (text === null) return null;
  const { data, body } = readFrontMatter(text);
  return { ...articleRefFromPath(vaultDir, path, data, (await stat(path)).mtime), frontmatter: data, body };
}

/** Malformed front matter counts as none, so that one edited file can't take down the vault. */
export function parseNote(text: string): FrontMatterDocument {
  try {
    return readFrontMatter(text);
  } catch {
    return { data: {}, body: text };
  }
}

export function articleRefFromPath(
  vaultDir: string,
  path: string,
  data: FrontMatter,
  modified: Date,
): KnowledgeArticleRef {
  const articleId = articleIdOfPath(vaultDir, path);
  return {
    articleId,
    title: frontmatterTitle(data) ?? lastSegment(articleId),
    path,
    tags: Array.isArray(data.tags) ? data.tags.filter(isText) : [],
    confidence: parseConfidence(data.confidence),
    updated: normalizeFrontmatterUpdated(data.updated) ?? modified.toISOString(),
  };
}

const frontmatterTitle = ({ name, title }: FrontMatter) => [name, title].find(isNonBlank)?.trim();

function parseConfidence(value: unknown): ArticleConfidence | null {
  return value === "high" || value === "medium" || value === "low" ? value : null;
}

function normalizeFrontmatterUpdated(value: unknown): string | null {
  const time = isText(value) ? Date.parse(value) : Number.NaN;
  return Number.isNaN(time) ? null : new Date(time).toISOString();
}
