import type { KnowledgeArticleRef } from "../../../../shared/knowledge/articles.ts";
import { lastSegment } from "./article-id.ts";

/** The target ends at a section ("#") or a label ("|"). What a shell tests, as in `[[ -f x ]]`, is no link. */
const WIKILINK_RE = /\[\[(?!\s+[-!$"'(])([^[\]|#\n]*)(?:[|#][^[\]\n]*)?\]\]/g;
const MEDIA_EXTENSIONS = /\.(?:png|jpe?g|gif|webp|svg|bmp|heic|mp3|wav|m4a|mp4|mov|webm|pdf)$/i;

/** In order of appearance, with repeats. */
export function extractWikilinks(markdown: string): string[] {
  const prose = markdown.replace(/```[\s\S]*?```|`[^`]+`/g, " ");
  return [...prose.matchAll(WIKILINK_RE)]
    .map(([, target = ""]) => target.trim())
    .filter((target) => target !== "" && !MEDIA_EXTENSIONS.test(target));
}

export function normalizeWikiTarget(target: string): string {
  return target.normalize("NFC").trim().toLowerCase().replaceAll("\\", "/").replace(/\.md$/, "");
}

/** The normalised names by which a link can mean the article. */
export function articleAliases({ articleId, title }: KnowledgeArticleRef): string[] {
  return [articleId, lastSegment(articleId), title].map(normalizeWikiTarget);
}
