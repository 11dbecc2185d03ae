/*
 * Builds a health report from the vault's contents and the stored index, and changes neither.
 * Links are resolved once through a map of aliases, and the same result yields both the broken
 * links and the orphans. Drift is judged apart from that, by asking the index view about each
 * present chunk. The link issues carry a suggested action, while drift carries none.
 */
import type {
  KnowledgeArticleRef,
  KnowledgeHealthIssue,
  KnowledgeHealthReport,
} from "../../../../shared/knowledge/articles.ts";
import { nowIso } from "../../../core/clock.ts";
import { mapInSlices } from "../../../core/time-slices.ts";
import type { VaultContents } from "../vault/inventory.ts";
import { articleAliases, extractWikilinks, normalizeWikiTarget } from "../vault/wiki-links.ts";
import type { IndexView } from "./chunk-index.ts";

export async function checkVaultHealth(
  contents: VaultContents,
  index: IndexView,
  indexPath: string,
): Promise<KnowledgeHealthReport> {
  const issues = [...(await linkIssues(contents)), ...driftIssues(contents, index, indexPath)];
  return {
    articleCount: contents.articles.length,
    indexedChunkCount: index.entries.size,
    availableChunkCount: contents.chunks.length,
    issueCount: issues.length,
    generatedAt: nowIso(),
    issues,
  };
}

/** Of two articles with the same alias the later one holds. */
async function buildArticleAliasMap(
  articles: readonly KnowledgeArticleRef[],
): Promise<Map<string, KnowledgeArticleRef>> {
  const pairs = await mapInSlices(articles, (article) =>
    articleAliases(article).map((alias) => [alias, article] as const),
  );
  return new Map(pairs.flat());
}

async function linkIssues({ articles }: VaultContents): Promise<KnowledgeHealthIssue[]> {
  const byAlias = await buildArticleAliasMap(articles);
  // The target is normalized for the lookup only; the issue shows it as the article has it.
  const linksByArticle = await mapInSlices(articles, (from) =>
    extractWikilinks(from.body).map((target) => ({ from, target, to: byAlias.get(normalizeWikiTarget(target)) })),
  );
  const links = linksByArticle.flat();
  // Holds article objects and is asked by identity, which works because the alias map hands back
  // the very objects of `articles`. Unresolved links add `undefined`, which matches no article.
  const linked = new Set(links.map(({ to }) => to));
  const broken = links.filter(({ to }) => !to).map(({ from, target }) => brokenLink(from, target));
  const orphans = articles.filter((article) => !linked.has(article)).map((article) => orphan(article, articles));
  return [...broken, ...orphans];
}

function brokenLink({ articleId, title, path }: KnowledgeArticleRef, target: string): KnowledgeHealthIssue {
  return {
    kind: "broken-link",
    severity: "warning",
    articleId,
    title,
    path,
    target,
    detail: `Cannot resolve wiki link [[${target}]].`,
    action: { kind: "add-link", articleId, targetArticleId: null, label: `修正或补齐 [[${target}]]` },
  };
}

function orphan(
  { articleId, title, path }: KnowledgeArticleRef,
  articles: readonly KnowledgeArticleRef[],
): KnowledgeHealthIssue {
  // Simply the first article with another id, not a related one. A vault of a single article has
  // none, so tags are suggested instead.
  const other = articles.find((article) => article.articleId !== articleId);
  return {
    kind: "orphan-article",
    severity: "info",
    articleId,
    title,
    path,
    detail: "No other indexed article links to this note.",
    action: other
      ? {
          kind: "add-link",
          articleId,
          targetArticleId: other.articleId,
          label: `可以整理：建议和 ${other.title} 建立关联`,
        }
      : { kind: "add-frontmatter", articleId, fields: { tags: [] }, label: "可以整理：建议补充标签" },
  };
}

function driftIssues({ chunks }: VaultContents, index: IndexView, path: string): KnowledgeHealthIssue[] {
  // The hash covers the text and the embedding model, so a change of model makes every chunk count
  // here. A chunk that has an up-to-date entry without a vector does not count.
  const changed = chunks.filter((chunk) => !index.currentEntry(chunk)).length;
  // With 10 entries and 8 chunks, 7 of them known by id, 3 entries are left over. A chunk whose
  // text changed under the same id counts as changed, not as removed.
  const removed = index.entries.size - chunks.filter(({ chunkId }) => index.entries.has(chunkId)).length;
  if (changed === 0 && removed === 0) return [];
  const detail = `Index is not current: ${changed} changed or missing chunks, ${removed} removed chunks.`;
  return [{ kind: "index-drift", severity: "warning", articleId: null, title: null, path, detail }];
}
