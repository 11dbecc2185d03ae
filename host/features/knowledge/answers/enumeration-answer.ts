import type { KnowledgeAnswer } from "../../../../shared/knowledge/questions.ts";
import { isText } from "../../../../shared/rules.ts";
import { mapInSlices } from "../../../core/time-slices.ts";
import { retrievalOf } from "../search/search.ts";
import type { VaultContents } from "../vault/inventory.ts";
import type { KnowledgeArticle } from "../vault/read-article.ts";
import { articleAliases, extractWikilinks, normalizeWikiTarget } from "../vault/wiki-links.ts";
import { type EnumerationIntent, normalizeArticleKind } from "./enumeration-question.ts";

const BY_KIND_LABELS = { meeting: "会议纪要", rule: "规则", error: "错误记录" };

interface Listing {
  includes(article: KnowledgeArticle): boolean;
  header(count: number): string;
}

/** Lists and cites every match, newest first. Null for a tag that no article has: that may be a topic to search for. */
export async function answerEnumeration(
  question: string,
  intent: EnumerationIntent,
  contents: VaultContents,
): Promise<KnowledgeAnswer | null> {
  const articles = contents.articles.toSorted(
    (one, other) => Number(one.updated < other.updated) - Number(one.updated > other.updated),
  );
  const { includes, header } = listingOf(intent, articles);
  const matches = (await mapInSlices(articles, (article) => (includes(article) ? [article] : []))).flat();
  if (intent.kind === "by-tag" && matches.length === 0) return null;

  const lines = matches.map(
    ({ title, tags }, index) => `${index + 1}. ${title}${tags.length > 0 ? `（${tagLine(tags)}）` : ""}`,
  );
  const list = `${header(matches.length)}\n\n${lines.join("\n") || "（没有找到匹配的条目。）"}`;
  return {
    question,
    answer:
      intent.kind === "inventory" && matches.length === 0 ? "知识库里还没有任何条目。可以先导入并入库一些资料。" : list,
    citations: matches.map(({ articleId, title, path, tags }) => ({
      articleId,
      title,
      path,
      snippets: tags.length > 0 ? [tagLine(tags)] : [],
    })),
    gaps: null,
    mode: "enumeration",
    warning: "已使用本地资料目录检索。",
    retrieval: retrievalOf(contents, { mode: "local-text", reason: "local_inventory" }, matches.length),
  };
}

const tagLine = (tags: readonly string[]) => `标签：${tags.join("、")}`;

function listingOf(intent: EnumerationIntent, articles: readonly KnowledgeArticle[]): Listing {
  switch (intent.kind) {
    case "inventory":
      return { includes: () => true, header: (count) => `知识库当前共有 ${count} 篇条目（按更新时间倒序）：` };
    case "by-kind":
      return {
        includes: ({ frontmatter: { kind } }) => isText(kind) && normalizeArticleKind(kind) === intent.sourceKind,
        header: (count) => `共有 ${count} 条${BY_KIND_LABELS[intent.sourceKind]}：`,
      };
    case "by-format":
      return {
        includes: ({ frontmatter: { format } }) => isText(format) && format.toLowerCase() === intent.format,
        header: (count) => `共有 ${count} 份 ${intent.format.toUpperCase()} 资料：`,
      };
    case "by-tag":
      return {
        includes: ({ tags }) => tags.some((tag) => tag.toLowerCase() === intent.tag.toLowerCase()),
        header: (count) => `标签「${intent.tag}」下共有 ${count} 篇条目：`,
      };
    case "backlink": {
      const target = normalizeWikiTarget(intent.target);
      const linked = articles.find((article) => articleAliases(article).includes(target));
      const aliases = linked ? articleAliases(linked) : [target];
      return {
        includes: ({ body }) => extractWikilinks(body).some((link) => aliases.includes(normalizeWikiTarget(link))),
        header: (count) => `引用了「${intent.target}」的条目共 ${count} 篇：`,
      };
    }
  }
}
