/*
 * Pins down how a prompt is measured: the token estimate, the refusal above a provider's limit,
 * and the label. The expected texts are the Chinese ones.
 */
import { expect, test } from "vitest";
import {
  estimatePromptCorvantaVideoTokens,
  promptCorvantaVideoPromptCountLabel,
  promptCorvantaVideoPromptLimitError,
} from "./prompt-length.ts";

// "Hello world" has two runs of five letters, each 5 / 4 rounded up to 2, which makes 4. In "a_b"
// the underscore parts the letters, which makes 3.
test.each([
  ["Hello world", 4],
  ["海浪 sea", 3],
  ["a_b", 3],
  ["海　浪\u00a0\ufeff", 2],
  ["🌊🌊", 2],
  ["  ", 0],
])("%j counts about %i tokens", (text, tokens) => {
  expect(estimatePromptCorvantaVideoTokens(text)).toBe(tokens);
});

test.each([
  ["qianfan", "视频 Prompt 当前 7001 个字符，超过 7K 输入上限。"],
  ["blueapi-seedance-20", "视频 Prompt 当前 7001 个字符，超过 1000 输入上限。"],
  ["wan-international", null],
  ["velmora", null],
  ["tokendance-seedance-25", null],
])("%s answers 7001 characters with %j", (providerId, message) => {
  // Each counts once, although it takes two units of the text.
  expect(promptCorvantaVideoPromptLimitError("🌊".repeat(7001), providerId)).toBe(message);
});

test("the label names no limit where there is none", () => {
  const labels = ["velmora", "tokendance-seedance-25"].map((id) => promptCorvantaVideoPromptCountLabel("海", id));
  expect(labels).toEqual(["1 / 20000 字符 · 约 1 tokens", "1 字符 · 约 1 tokens"]);
});
