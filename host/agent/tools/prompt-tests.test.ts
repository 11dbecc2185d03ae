/*
 * Runs sample texts in Chinese and English through the pattern tests for prompts and replies, with
 * near misses that show where a pattern must stop.
 */
import { expect, test } from "vitest";
import { isPptCorvantaOutlineConfirmationTurn, isPptCorvantaStyleConfirmationTurn } from "./ppt-stages.ts";
import {
  isFetchDisplayOnlyPrompt,
  isImageGenerationTriggeredPrompt,
  isPromiseLikeAssistantText,
} from "./prompt-tests.ts";

// The colon before a line break marks a delivered summary in spite of its opening, and the
// repeated text has 602 characters, over the limit of 600.
test.each([
  ["我来查看这个文件", true],
  ["好的，准备调用 `read_file`", true],
  ["已找到三个文件。接下来生成报告", true],
  ["我来总结：\n- 第一点", false],
  ["文件里有三个错误", false],
  [`我来${"看".repeat(600)}`, false],
  [undefined, false],
])("%s announces work: %s", (reply, announces) => {
  expect(isPromiseLikeAssistantText(reply)).toBe(announces);
});

// The build row has both a reading verb and a page in it, but the repair pattern is tested first
// and rules it out.
test.each([
  ["抓取这个网页 https://example.com", true],
  ["show me the article, 不要保存", true],
  ["抓取网页内容并保存到 notes.md", false],
  ["fetch the page and save it to notes.md", false],
  ["读取页面，然后修复项目的构建", false],
  ["write a poem", false],
])("%s only wants to see a page: %s", (prompt, displayOnly) => {
  expect(isFetchDisplayOnlyPrompt(prompt)).toBe(displayOnly);
});

test.each([
  ["/imagegen a cat", true],
  ["画图/ImageGen：一只猫", true],
  ["/imagegenerator", false],
  ["see docs/imagegen", false],
  ["draw a cat", false],
])("%s makes an image: %s", (prompt, triggered) => {
  expect(isImageGenerationTriggeredPrompt(prompt)).toBe(triggered);
});

test("a stage is confirmed only while the thread is at work on a deck", () => {
  // These eight messages just fill the window of the outline check, so one more pushes the stage
  // text out of it.
  const deck = [{ content: "PPT 第 1/3 阶段" }, ...Array.from({ length: 7 }, () => ({ content: "" }))];
  expect(isPptCorvantaOutlineConfirmationTurn(" 确认大纲 ", deck)).toBe(true);
  expect(isPptCorvantaOutlineConfirmationTurn("确认大纲", [...deck, { content: "" }])).toBe(false);
  expect(isPptCorvantaOutlineConfirmationTurn("确认大纲吗", deck)).toBe(false);
  expect(isPptCorvantaStyleConfirmationTurn("Confirm Style", [{ content: "stage 3" }])).toBe(true);
  // The style needs the text of a later stage: 1/3 alone doesn't let it be confirmed.
  expect(isPptCorvantaStyleConfirmationTurn("确认风格", deck)).toBe(false);
});
