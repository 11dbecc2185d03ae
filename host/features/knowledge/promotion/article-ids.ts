import { readClearedArticles } from "../sources/cleared-articles.ts";
import { articleIdOfSource, type KnowledgeSourceRecord, withoutExtension } from "../sources/source-record.ts";
import { pathForArticle, sanitizeArticleId, slugForArticle } from "../vault/article-id.ts";
import { parseNote } from "../vault/read-article.ts";
import { readTextIfPresent } from "../vault/vault-files.ts";
import { hasContentDigest } from "./promoted-articles.ts";

/**
 * Returns a function that gives each source of one promotion its article id. A file that is imported again updates its
 * own article, and never that of another source or one that the user wrote.
 */
export async function createArticleNamer(vaultDir: string, manifest: readonly KnowledgeSourceRecord[]) {
  const given = new Set<string>();
  // Where names differ only in case, most disks hold one file.
  const key = (articleId: string) => articleId.toLowerCase();
  const owners = new Map(manifest.map((record) => [key(articleIdOfSource(record) ?? ""), record.sourceId]));
  const cleared = Object.entries(await readClearedArticles(vaultDir)).filter(([id]) => !owners.has(key(id)));
  const clearedByPath = new Map(cleared.map(([articleId, path]) => [path, articleId]));
  // The folder of a deleted or renamed meeting can be that of another one by now.
  const clearedArticleOf = ({ kind, originalPath }: KnowledgeSourceRecord) =>
    kind === "meeting" ? undefined : clearedByPath.get(originalPath);
  const earlierArticleOf = (source: KnowledgeSourceRecord) =>
    source.ownArticleId ?? source.previousArticleId ?? clearedArticleOf(source);

  async function isTaken(articleId: string, source: KnowledgeSourceRecord): Promise<boolean> {
    if (given.has(key(articleId)) || (owners.get(key(articleId)) ?? source.sourceId) !== source.sourceId) return true;
    const text = await readTextIfPresent(pathForArticle(vaultDir, articleId));
    if (text === null) return false;
    const { data, body } = parseNote(text);
    const isOfSource = articleId === earlierArticleOf(source) || hasContentDigest(body, source.sha256);
    return data.llm_wiki_role !== "wiki_article" || !isOfSource;
  }

  return async (source: KnowledgeSourceRecord): Promise<string> => {
    const wanted = sanitizeArticleId(
      source.kind === "meeting"
        ? resolveMeetingArticleId(source)
        : (earlierArticleOf(source) ?? sourceArticleId(source)),
    );
    const distinct = `${wanted}-${source.sourceId.slice(0, 6)}`;
    let articleId = wanted;
    for (let attempt = 1; await isTaken(articleId, source); attempt++)
      articleId = attempt === 1 ? distinct : `${distinct}-${attempt}`;
    given.add(key(articleId));
    return articleId;
  };
}

function sourceArticleId({ originalName }: KnowledgeSourceRecord): string {
  const dashed = withoutExtension(originalName).replace(/[\s\p{Cc}<>:"/\\|?*]+/gu, "-");
  // A file name holds 255 bytes, which 80 Chinese characters and the suffixes would pass.
  const characters = [...dashed].slice(0, 80);
  while (Buffer.byteLength(characters.join("")) > 180) characters.pop();
  return `70_Sources/${characters.join("").replace(/^[.-]+|[.-]+$/g, "") || "source"}`;
}

function resolveMeetingArticleId({ suggestedArticleId = "", originalName }: KnowledgeSourceRecord): string {
  const suggested = suggestedArticleId.trim();
  return /^50_Meetings\/.*[^./\s]/s.test(suggested)
    ? suggested
    : `50_Meetings/${slugForArticle(withoutExtension(originalName))}`;
}
