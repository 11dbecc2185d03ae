import type { KnowledgeArticleRef } from "../../../../shared/knowledge/articles.ts";
import { lastSegment } from "./article-id.ts";

/**
 * The target ends at a section ("#") or a label ("|"). Texts quote code too: what a shell tests, as in `[[ -f x ]]`, a
 * class such as `[[:space:]]` and an element such as `rows[["name"]]` are no links.
 */
const WIKILINK_RE = /(?<![a-z\d\\])\[\[(?!\s+[-!$"'(]|[:"'])([^[\]|#\n]*)(?:[|#][^[\]\n]*)?\]\]/gi;
const COMPARISON_RE = /\s(?:[=!]=|=~)\s/;
const MEDIA_EXTENSIONS = /\.(?:png|jpe?g|gif|webp|svg|bmp|heic|mp3|wav|m4a|mp4|mov|webm|pdf)$/i;

/** In order of appearance, with repeats. */
export function extractWikilinks(markdown: string): string[] {
  const prose = markdown.replace(/```[\s\S]*?```|~~~[\s\S]*?~~~|`[^`]+`/g, " ");
  return (
    [...prose.matchAll(WIKILINK_RE)]
      // A table needs a backslash before the label.
      .map(([, target = ""]) => target.trim().replace(/\\$/, ""))
      .filter((target) => target !== "" && !MEDIA_EXTENSIONS.test(target) && !COMPARISON_RE.test(target))
  );
}

export function normalizeWikiTarget(target: string): string {
  return target.normalize("NFC").trim().toLowerCase().replaceAll("\\", "/").replace(/\.md$/, "");
}

/** The normalised names by which a link can mean the article. */
export function articleAliases({ articleId, title }: KnowledgeArticleRef): string[] {
  return [articleId, lastSegment(articleId), title].map(normalizeWikiTarget);
}
