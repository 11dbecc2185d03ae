/*
 * Pins the token estimates to worked numbers, from single images and texts up to a small history.
 */
import { expect, test } from "vitest";
import { estimateContextItemsTokens, estimateImageTokens, estimateTokenCount } from "./token-estimates.ts";

// For 1920 × 1080 the shorter side shrinks to 768 and the longer to about 1365, giving 2 × 3
// tiles: 85 + 170 × 6 = 1105. Sizes that aren't positive numbers get a fixed 765.
test.each([
  [512, 512, 255],
  [513, 512, 425],
  [1024, 1024, 765],
  [1920, 1080, 1105],
  [3000, 1000, 1445],
  [1000, 3000, 1445],
  [0, 0, 765],
  [Number.NaN, 100, 765],
])("an image of %d × %d pixels costs %d tokens", (width, height, tokens) => {
  expect(estimateImageTokens(width, height)).toBe(tokens);
});

test("text outside ASCII costs a token a character", () => {
  expect(estimateTokenCount("")).toBe(0);
  expect(estimateTokenCount("hello")).toBe(2);
  expect(estimateTokenCount("你好 ab")).toBe(3);
});

// The 16 encrypted characters cost 3 tokens, and the arguments `{"a":1}`, 7 characters, round up
// to 2.
test("a history costs its texts, images, calls and reasoning, and four tokens an item", () => {
  const image = { blobId: "0".repeat(64), mimeType: "image/png" as const, width: 512, height: 512 };
  expect(
    estimateContextItemsTokens([
      {
        id: "1",
        type: "message",
        role: "user",
        content: [
          { type: "text", text: "look" },
          { type: "image", image },
        ],
      },
      { id: "2", type: "reasoning", encryptedContent: "x".repeat(16), model: "m" },
      { id: "3", type: "function_call", callId: "c", name: "read", arguments: { a: 1 } },
      { id: "4", type: "function_call_output", callId: "c", isError: false, content: [] },
    ]),
  ).toBe(4 + 1 + 255 + (4 + 3) + (4 + 1 + 2) + 4);
});
