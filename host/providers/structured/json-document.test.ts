/*
 * Checks how one JSON document is found in an answer, and which responseShape each success or
 * refusal reports. The last test covers the step after it, where a validator's refusal becomes a
 * provider error with diagnostics.
 */
import { expect, test } from "vitest";
import { extractSingleJsonDocument, validateSingleJsonWithMetadata } from "./json-document.ts";

const fence = "```";

// The braces inside strings, one behind an escaped quote, must not end the document. A preface of
// exactly 512 characters is still allowed.
test.each([
  ['{"a":1}', "json"],
  [` {"a":"}"} `, "json"],
  [`${fence}JSON\r\n{"a":1}\r\n${fence}`, "fenced_json"],
  [`${fence}json {"a":1}${fence}`, "fenced_json"],
  ['Here is the result: {"a":1}', "wrapped_json"],
  [String.raw`Result: {"a":"\"}"}`, "wrapped_json"],
  [`${"a".repeat(512)}{"a":1}`, "wrapped_json"],
])("%j holds one document, %s", (raw, responseShape) => {
  const document = extractSingleJsonDocument(raw);
  expect(document.responseShape).toBe(responseShape);
  expect(document.value).toHaveProperty("a");
});

// In "see [1]" the first bracket already forms a complete document, so the object behind it counts
// as a second one.
test.each([
  [" \n", "empty"],
  ["Sorry.", "invalid"],
  ['{"a":[1}', "invalid"],
  ['{"a":1', "invalid"],
  ["{a:1}", "invalid"],
  [`${"a".repeat(513)}{"a":1}`, "invalid"],
  [`${fence}yaml\n{"a":1}\n${fence}`, "fenced_json"],
  ['{"a":1} thanks', "multiple_json"],
  ['{"a":1}{"b":2}', "multiple_json"],
  ['see [1]: {"a":1}', "multiple_json"],
  [`${fence}json\n{"a":1}\n${fence}\nDone.`, "multiple_json"],
])("%j does not: %s", (raw, responseShape) => {
  expect(() => extractSingleJsonDocument(raw)).toThrow(expect.objectContaining({ responseShape }));
});

test("a refused answer tells how it looked", () => {
  const refuse = () => {
    throw new Error("a is missing");
  };
  // Ten bytes: é takes two in UTF-8, the space one and the object seven.
  expect(() => validateSingleJsonWithMetadata('é {"b":1}', refuse, { repairCount: 1 })).toThrow(
    expect.objectContaining({
      code: "response_invalid",
      message: "Structured provider response failed schema validation: a is missing",
      responseBytes: 10,
      responseShape: "wrapped_json",
      repairCount: 1,
    }),
  );
  // A size given by the caller wins over the measured one, here 99 instead of 0.
  expect(() => validateSingleJsonWithMetadata("", refuse, { responseBytes: 99 })).toThrow(
    expect.objectContaining({ responseBytes: 99, responseShape: "empty" }),
  );
});
