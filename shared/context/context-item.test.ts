/*
 * Checks the guard for history items against a table of values, each with the expected answer. The
 * rows show where it is lenient, as with empty texts and unknown members, and where it is strict,
 * as with ids, roles and image formats.
 */
import { expect, test } from "vitest";
import { isContextItem } from "./context-item.ts";

/**
 * Two characters repeated 32 times give the 64 lower-case hex digits that a blob id needs.
 */
const image = { blobId: "0a".repeat(32), mimeType: "image/png", width: 1, height: 1 };
const message = (part: unknown) => ({ id: "1", type: "message", role: "user", content: [part] });

// The first row's numeric `turnId` contradicts the type but passes, because the guard never looks
// at that member.
test.each([
  ["a message with a text and unknown members", { ...message({ type: "text", text: "" }), turnId: 5, other: 1 }, true],
  ["a message with an image", message({ type: "image", image }), true],
  ["a blob id in capitals", message({ type: "image", image: { ...image, blobId: "0A".repeat(32) } }), false],
  ["an image of another kind", message({ type: "image", image: { ...image, mimeType: "image/webp" } }), false],
  ["an empty id", { ...message({ type: "text", text: "" }), id: "" }, false],
  ["a system message", { ...message({ type: "text", text: "" }), role: "system" }, false],
  ["a call", { id: "1", type: "function_call", callId: "", name: "", arguments: {} }, true],
  ["a call with a list of arguments", { id: "1", type: "function_call", callId: "", name: "", arguments: [] }, false],
  ["an output without its error flag", { id: "1", type: "function_call_output", callId: "c", content: [] }, false],
  ["empty reasoning", { id: "1", type: "reasoning", encryptedContent: "", model: "m" }, false],
  ["an unknown type", { id: "1", type: "note" }, false],
  ["nothing", null, false],
])("%s: %#", (_, value, valid) => {
  expect(isContextItem(value)).toBe(valid);
});
