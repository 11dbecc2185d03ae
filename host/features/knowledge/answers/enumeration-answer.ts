/*
 * Answers a question for a list of articles straight from the vault's contents, without a search.
 * The intent is turned into a test for a single article and a heading; the test runs over the
 * articles, sorted by date, and the matches become numbered lines and citations in the same order.
 * The caller must be ready for null and then search instead.
 */
import type { KnowledgeAnswer } from "../../../../shared/knowledge/questions.ts";
import { isText } from "../../../../shared/rules.ts";
import { mapInSlices } from "../../../core/time-slices.ts";
import { retrievalOf } from "../search/search.ts";
import type { VaultContents } from "../vault/inventory.ts";
import type { KnowledgeArticle } from "../vault/read-article.ts";
import { articleAliases, extractWikilinks, normalizeWikiTarget } from "../vault/wiki-links.ts";
import { type EnumerationIntent, normalizeArticleKind } from "./enumeration-question.ts";
import type { AnswerTexts } from "./texts.ts";

interface Listing {
  includes(article: KnowledgeArticle): boolean;
  header: Parameters<AnswerTexts>[0];
  values?: Record<string, string>;
}

/** Lists and cites every match, newest first. Null for a tag that no article has: that may be a topic to search for. */
export async function answerEnumeration(
  question: string,
  intent: EnumerationIntent,
  contents: VaultContents,
  t: AnswerTexts,
): Promise<KnowledgeAnswer | null> {
  // The result is 1 when the first article is older, which puts it behind, and 0 for equal dates,
  // which keep their order. Sorting makes a copy, so the shared contents stay untouched.
  const articles = contents.articles.toSorted(
    (one, other) => Number(one.updated < other.updated) - Number(one.updated > other.updated),
  );
  const { includes, header, values } = listingOf(intent, articles);
  const matches = (await mapInSlices(articles, (article) => (includes(article) ? [article] : []))).flat();
  // For other intents an empty list is itself the answer.
  if (intent.kind === "by-tag" && matches.length === 0) return null;

  const tagLine = (tags: readonly string[]) => t("tags", { tags: tags.join(t("separator")) });
  const lines = matches.map(
    ({ title, tags }, index) =>
      `${index + 1}. ${tags.length > 0 ? t("titleWithTags", { title, tags: tagLine(tags) }) : title}`,
  );
  const list = `${t(header, { ...values, count: matches.length })}\n\n${lines.join("\n") || t("noMatch")}`;
  return {
    question,
    answer: intent.kind === "inventory" && matches.length === 0 ? t("nothingYet") : list,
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

function listingOf(intent: EnumerationIntent, articles: readonly KnowledgeArticle[]): Listing {
  switch (intent.kind) {
    case "inventory":
      return { includes: () => true, header: "inventory" };
    case "by-kind":
      return {
        // Front matter can hold a value of another type, so it is checked before it is normalized.
        includes: ({ frontmatter: { kind } }) => isText(kind) && normalizeArticleKind(kind) === intent.sourceKind,
        header: intent.sourceKind,
      };
    case "by-format":
      return {
        // Only the article's side is put in lower case, so the intent has to carry its format in
        // lower case already.
        includes: ({ frontmatter: { format } }) => isText(format) && format.toLowerCase() === intent.format,
        header: "format",
        values: { format: intent.format.toUpperCase() },
      };
    case "by-tag":
      return {
        // Whole tags are compared: "team" finds "Team" but not "Teamwork".
        includes: ({ tags }) => tags.some((tag) => tag.toLowerCase() === intent.tag.toLowerCase()),
        header: "tagged",
        values: { tag: intent.tag },
      };
    case "backlink": {
      const target = normalizeWikiTarget(intent.target);
      // The question may use one alias and a link another, so once the article is found, links by
      // any of its aliases count. If two articles share the name, the newer one is taken. A name
      // that no article has is still looked for as it stands.
      const linked = articles.find((article) => articleAliases(article).includes(target));
      const aliases = linked ? articleAliases(linked) : [target];
      return {
        includes: ({ body }) => extractWikilinks(body).some((link) => aliases.includes(normalizeWikiTarget(link))),
        header: "linking",
        values: { target: intent.target },
      };
    }
  }
}
