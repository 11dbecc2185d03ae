/*
 * Pins down which route a model gets from its id and endpoint types, which jobs a route accepts,
 * and how the token estimate treats pictures. The routes are pure functions of their arguments and
 * the configured model, so the tests need no gateway.
 */
import { expect, test } from "vitest";
import { readsPictures, supportsRequest, tessarinModel, velmoraRoute } from "./routes.ts";
import { estimateImageToUiTokens } from "./token-estimate.ts";

// The last column holds the routes for text, image and video in that order. " OpenAI " shows that
// endpoint names are trimmed and lower-cased first. One image-generation entry rules a model out,
// although it lists openai as well.
test.each([
  [tessarinModel(), ["chat"], ["openai-chat", "openai-chat-vision", "openai-chat-vision"]],
  [tessarinModel(), ["gemini"], ["gemini-native", "gemini-native", null]],
  ["other", [" OpenAI ", "responses"], ["openai-responses", "openai-responses", "openai-responses"]],
  ["other", ["anthropic"], [null, null, null]],
  ["other", ["openai", "image-generation"], [null, null, null]],
  ["gpt-image-3", ["openai"], [null, null, null]],
  ["other", [], [null, null, null]],
])("%s with the endpoints %o is called for text, image and video over %o", (id, endpointTypes, routes) => {
  const model = { id, endpointTypes };
  expect((["text", "image", "video"] as const).map((mode) => velmoraRoute(model, mode))).toEqual(routes);
});

test("a model that only reads text gets no job with a picture", () => {
  const endpointTypes = ["openai"];
  // Both list the same endpoint. The configured model gets openai-chat-vision for a picture, the
  // other one stays on openai-chat and so can't see it.
  expect([tessarinModel(), "deepseek-chat"].map((id) => readsPictures({ id, endpointTypes }))).toEqual([true, false]);
  const picture = { inputMode: "image", media: [{ path: "/a", mimeType: "image/png" }] } as const;
  const text = { inputMode: "text", media: [] } as const;
  expect(supportsRequest("openai-chat", { ...picture, media: [...picture.media] })).toBe(false);
  expect(supportsRequest("openai-chat", { ...text, media: [] })).toBe(true);
});

test("the estimate counts pictures by their number, and leaves out those that a page carries", () => {
  const input = {
    operation: "generate",
    prompt: "",
    stack: "react_tailwind",
    inputMode: "image",
    mediaCount: 2,
  } as const;
  // For two pictures this comes to 33,200 at least and 119,400 at most.
  expect(estimateImageToUiTokens(input)).toMatchObject({
    lower: 2 * (3_000 + 1_600 + 12_000),
    upper: 3 * (3_000 + 4_800 + 32_000),
  });
  // With six pictures there is no estimate at all, rather than a wrong one.
  expect(estimateImageToUiTokens({ ...input, mediaCount: 6 })).toBeUndefined();
  // The four million characters inside the data URL would push a count of the HTML's length far
  // beyond the limit below, so the test fails if they are counted.
  const pictures = `<img src="data:image/webp;base64,${"A".repeat(4e6)}">`;
  const revision = estimateImageToUiTokens({ ...input, inputMode: "text", mediaCount: 0, initialHtml: pictures });
  expect(revision!.upper).toBeLessThan(50_000);
});
