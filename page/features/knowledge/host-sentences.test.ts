/*
 * Checks the translation of host messages in both directions, including a text that mixes two
 * languages and one that no sentence covers, which must come back unchanged.
 */
import { afterEach, expect, test } from "vitest";
import { setLanguage } from "../../texts/texts.ts";
import { inReadersLanguage } from "./host-sentences.ts";

// The language is shared module state, so each case puts it back to zh-CN for whatever runs next.
afterEach(() => setLanguage("zh-CN"));

const twoWarnings =
  "已使用本地文字检索，语义检索未启用或暂不可用（network）。 Reasoning synthesis unavailable; returned the most relevant local wiki excerpts.";

test.each([
  [
    "zh-CN",
    twoWarnings,
    "已使用本地文字检索，语义检索未启用或暂不可用（network）。 模型未能整理答案，以上是资料中最相关的片段。",
  ],
  [
    "en-US",
    twoWarnings,
    "Searched by words on this computer; semantic search is off or unavailable (network). Reasoning synthesis unavailable; returned the most relevant local wiki excerpts.",
  ],
  [
    "en-US",
    "暂时无法读取知识库资料，请检查本地 Markdown 文件。",
    "The knowledge base can't be read right now. Check its Markdown files.",
  ],
  ["zh-CN", "EACCES: permission denied", "EACCES: permission denied"],
] as const)("in %s, %s", (language, text, expected) => {
  setLanguage(language);
  expect(inReadersLanguage(text)).toBe(expected);
});
