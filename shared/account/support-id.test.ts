/*
 * Checks that request numbers of many services pass unchanged while malformed values and
 * credentials yield undefined.
 */
import { expect, test } from "vitest";
import { looksLikeCredential, safeSupportId } from "./support-id.ts";

test.each([
  "2026010112000012345678abcdEF",
  "req_011CSHoEeqs5C35K2UUqR7Fy",
  "chatcmpl-9f2b.1:7",
  "task_0f0e6a9c",
  "5b1c2f0e-7c5b-4f7e-9a62-0d9f3f6f2a11",
  "a".repeat(128),
])("shows %s", (id) => {
  expect(safeSupportId(id)).toBe(id);
});

// The last two fit the id pattern, so only the credential check stops them; a colon before "sk-"
// doesn't hide it.
test.each([
  42,
  null,
  "",
  "-begins-with-hyphen",
  "two words",
  "a".repeat(129),
  "sk-0123456789abcdef",
  "x:sk-proj-01234567",
])("never shows %s", (id) => {
  expect(safeSupportId(id)).toBeUndefined();
});

// "risk-taking" contains "sk-", but the letter before it rules out a key.
test.each([
  ["Bearer 0123456789abcdef", true],
  ["api key: 1234", true],
  ["eyJhbGciOiJIUzI1NiJ9.eyJzdWIiOiIxIn0.x", true],
  ["Ada Lovelace (risk-taking-department)", false],
  ["Token Ltd.", false],
])("%s looks like a credential: %s", (text, expected) => {
  expect(looksLikeCredential(text)).toBe(expected);
});
