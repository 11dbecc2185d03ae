/*
 * Checks that the notes around an answer follow the chosen language, while an extractive answer's
 * own text passes through untouched.
 */
import { afterEach, expect, test } from "vitest";
import type { LlmWikiAnswerResponse } from "../../../../shared/knowledge/questions.ts";
import { setLanguage } from "../../../texts/texts.ts";
import { answerTexts, warningOf } from "./answer-notes.ts";

// The language is shared state, so a test that switches it must not leave English behind for the
// next one.
afterEach(() => setLanguage("zh-CN"));

const counts = { articleCount: 1, chunkCount: 1, hitCount: 1 };
const excerpts: LlmWikiAnswerResponse = {
  question: "",
  answer: "请检查本地 Markdown 文件。",
  citations: [],
  gaps: null,
  mode: "extractive",
  isFallback: true,
  retrieval: { mode: "local-text", outcome: "matched", reason: "network", ...counts },
};

test("the notes of an answer are in the user's language, and its own text stays as it is", () => {
  expect(warningOf(excerpts)).toMatch(/^已使用本地文字检索.*（network）。 模型未能整理答案/);
  // A count of 2 selects the plural note, which names the first document and the total.
  const retrieval = { ...excerpts.retrieval!, cutArticles: { count: 2, first: "日志" } };
  expect(warningOf({ ...excerpts, retrieval })).toContain("《日志》等 2 篇资料过长");
  setLanguage("en-US");
  expect(warningOf(excerpts)).toMatch(/^Searched by words.*\(network\)\. The model gave no answer/);
  expect(answerTexts(excerpts).answer).toBe(excerpts.answer);
  // The outcome here is "matched", not "failed", so the text says that too little was found, not
  // that reading failed.
  expect(answerTexts({ ...excerpts, mode: "insufficient" }).answer).toMatch(/^The knowledge base doesn't hold/);
});
