import { z } from "zod";

const NAMED_ARTICLES = 10;

/** A promotion can have hundreds of articles, so only the first are named. */
const ArticleList = z.object({ count: z.number(), named: z.array(z.string()) });
export type ArticleList = z.infer<typeof ArticleList>;

export const articleListOf = (items: readonly { articleId: string }[]): ArticleList => ({
  count: items.length,
  named: items.slice(0, NAMED_ARTICLES).map(({ articleId }) => articleId),
});

/** How an approved write to the knowledge base ended. */
export const KnowledgeWriteReport = z.object({
  outcome: z.enum(["written", "stopped", "failed", "asked_again"]),
  written: ArticleList,
  /** Left alone, since somebody changed them after the user had seen the write. */
  changed: ArticleList,
  unwritten: ArticleList,
  /** Of a failure. */
  reason: z.string().optional(),
});
export type KnowledgeWriteReport = z.infer<typeof KnowledgeWriteReport>;
