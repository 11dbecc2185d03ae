/*
 * Checks that JSON bytes put together around a text encoded ahead equal those of JSON.stringify.
 */
import { expect, test } from "vitest";
import { encodeAhead, encodeJson } from "./encode-json.ts";

test("a long text that was encoded ahead gives the same JSON, wherever it stands", async () => {
  // Ten UTF-16 units repeated 40,000 times make 400,000, above the 262,144 from which encodeAhead
  // keeps a text.
  const long = '合同 "a"\\\n😀'.repeat(40_000);
  const value = { prompt: long, items: [{ prompt: long, none: undefined, at: new Date(0) }, `${long}!`, 1, null] };
  const plain = JSON.stringify(value);
  await encodeAhead(long);
  expect(encodeJson(value).toString() === plain).toBe(true);
  expect(encodeJson(long).toString() === JSON.stringify(long)).toBe(true);
  expect([encodeJson({ a: "b" }), encodeJson(undefined)].map(String)).toEqual(['{"a":"b"}', "null"]);
});
