/*
 * Turns the report of a write to the knowledge base into a tone, a title and lines of text. The
 * report's outcome picks all three, after one correction for articles that were left alone. Lists
 * of articles are shortened so that the thread stays readable, with the rest given as a number.
 */
import type { ArticleList, KnowledgeWriteReport } from "../../../shared/knowledge/write-report.ts";
import { defineTexts } from "../../texts/texts.ts";

const t = defineTexts({
  written: { "zh-CN": "已写入我的知识库", "en-US": "Written to your knowledge base" },
  skipped: { "zh-CN": "有条目没有写入", "en-US": "Not every article was written" },
  stopped: { "zh-CN": "已停止写入知识库", "en-US": "Stopped writing to your knowledge base" },
  failed: { "zh-CN": "写入知识库未完成", "en-US": "Writing to your knowledge base failed" },
  asked_again: { "zh-CN": "这次没有写入", "en-US": "Nothing was written" },
  changedMeanwhile: {
    "zh-CN": "等待确认期间，知识库的内容有了变化。请检查后再确认一次。",
    "en-US": "The knowledge base changed while this waited for you. Check it and confirm again.",
  },
  writtenList: { "zh-CN": "已写入：{articles}。", "en-US": "Written: {articles}." },
  changedList: {
    "zh-CN": "期间被修改过，已保持原样：{articles}。",
    "en-US": "Changed in the meantime and left alone: {articles}.",
  },
  unwrittenList: { "zh-CN": "未写入：{articles}。", "en-US": "Not written: {articles}." },
  untagged: {
    "zh-CN": "其中 {count} 篇没有标签和摘要，可在知识库的“已入库”中补充。",
    "en-US": "Without tags and summaries: {count}. You can add them in your knowledge base, under “Added”.",
  },
  comma: { "zh-CN": "、", "en-US": ", " },
  andMore: { "zh-CN": "{named} 等 {count} 篇", "en-US": "{named} and {more} more" },
});

/** The panel lists them all. Those that were left alone are the ones to look for, so they get more room. */
const namedArticles = { changed: 10, written: 3, unwritten: 3 };

/**
 * The keys are the outcomes, and the same keys name the titles among the texts. A new outcome
 * needs an entry in both.
 */
const tones = {
  written: "success",
  skipped: "warning",
  stopped: "info",
  failed: "error",
  asked_again: "warning",
} as const;

export const whyAskedAgain = (): string => t("changedMeanwhile");

/**
 * Names the first `most` articles and counts the others: with a count of 5 and a limit of 3 it
 * gives "A, B, C and 2 more". Without a limit all names are used, and the remainder counts
 * articles that the list doesn't name.
 */
export function articleListText({ count, named }: ArticleList, most = named.length): string {
  const names = named.slice(0, most).join(t("comma"));
  return count > most ? t("andMore", { named: names, count, more: count - most }) : names;
}

/** What the thread says of an approved write to the knowledge base. */
export function describeKnowledgeWrite(report: KnowledgeWriteReport) {
  // A write that went through but left changed articles alone is told as "skipped", so it gets the
  // warning and the lists instead of a plain success.
  const outcome = report.outcome === "written" && report.changed.count > 0 ? "skipped" : report.outcome;
  const textOf = (list: keyof typeof namedArticles) => articleListText(report[list], namedArticles[list]);
  // The order here is the order on the page, with the articles that need attention first. Empty
  // lists are left out.
  const lists = (["changed", "written", "unwritten"] as const)
    .filter((list) => report[list].count > 0)
    .map((list) => t(`${list}List`, { articles: textOf(list) }));
  const reason = outcome === "asked_again" ? whyAskedAgain() : (report.reason ?? null);
  const untagged = report.untagged ? t("untagged", { count: report.untagged }) : null;
  // On success the title already says that it was written, so the names stand alone without
  // "Written:". Entries may be null, and whoever draws them has to skip those.
  const lines = outcome === "written" ? [textOf("written"), untagged] : [reason, ...lists, untagged];
  return { tone: tones[outcome], title: t(outcome), lines };
}
