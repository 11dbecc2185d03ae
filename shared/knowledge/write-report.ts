import { isCount, isOneOf, isRecord, isText, isTextList } from "../rules.ts";

const NAMED_ARTICLES = 10;

/** A promotion can have hundreds of articles, so only the first are named. */
export interface ArticleList {
  count: number;
  named: string[];
}

const outcomes = ["written", "stopped", "failed", "asked_again"] as const;

/** How an approved write to the knowledge base ended. */
export interface KnowledgeWriteReport {
  outcome: (typeof outcomes)[number];
  written: ArticleList;
  /** Left alone, since somebody changed them after the user had seen the write. */
  changed: ArticleList;
  unwritten: ArticleList;
  /** How many were written without tags and a summary, which the model didn't give. */
  untagged?: number | undefined;
  /** Of a failure. */
  reason?: string | undefined;
}

export const articleListOf = (items: readonly { articleId: string }[]): ArticleList => ({
  count: items.length,
  named: items.slice(0, NAMED_ARTICLES).map(({ articleId }) => articleId),
});

const isArticleList = (value: unknown): value is ArticleList =>
  isRecord(value) && isCount(value.count) && isTextList(value.named);

export const isKnowledgeWriteReport = (value: unknown): value is KnowledgeWriteReport =>
  isRecord(value) &&
  isOneOf(outcomes)(value.outcome) &&
  [value.written, value.changed, value.unwritten].every(isArticleList) &&
  (value.untagged === undefined || isCount(value.untagged)) &&
  (value.reason === undefined || isText(value.reason));
