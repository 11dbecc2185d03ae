/*
 * Checks how two prompts are split into shared and own parts, and that an oversized comparison is
 * cut short.
 */
import { expect, test } from "vitest";
import { comparePrompts } from "./prompt-diff.ts";

/** Writes what only one prompt has in brackets. */
const marked = (before: string, after: string) =>
  comparePrompts(before, after).map((parts) => parts.map(({ text, isOwn }) => (isOwn ? `[${text}]` : text)).join(""));

test("marks the words or characters that a revision took out and put in", () => {
  for (const [before, after, ...expected] of [
    ["柔和的裸粉色调，光线低", "柔和的暖橙色调，光线更低", "柔和的[裸粉]色调，光线低", "柔和的[暖橙]色调，光线[更]低"],
    ["A cat at noon", "A big dog at noon", "A [cat] at noon", "A [big dog] at noon"],
    ["same", "same", "same", "same"],
    ["", "new", "", "[new]"],
  ]) {
    expect(marked(before!, after!)).toEqual(expected);
  }
});

test("a very long prompt that is wholly new doesn't hold the page", () => {
  // Each text has 9000 words and 8999 blanks, so the pairs number about 324 million. That is
  // beyond the limit, and the whole text becomes one changed part.
  const text = (word: string) => Array.from({ length: 9000 }, (_, index) => `${word}${index}`).join(" ");
  expect(comparePrompts(text("a"), text("b"))[1]).toMatchObject([{ isOwn: true }]);
});
