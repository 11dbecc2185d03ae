/*
 * Checks which link texts are accepted as web addresses or whole file paths, and in what form they
 * come out.
 */
import { expect, test } from "vitest";
import { parseMarkdownLinkTarget } from "./link-target.ts";

// File addresses are decoded before the check for control characters, so "%00" is refused although
// its written form is harmless text. A broken escape such as "%A" gives undefined instead of
// throwing.
test.each([
  [" HTTPS://Example.com/a b ", "https://example.com/a%20b"],
  ["file:///C:/My%20Files/plan.md", "C:\\My Files\\plan.md"],
  ["file://localhost/tmp/a%25.txt", "/tmp/a%.txt"],
  ["C:\\My Files\\plan (1).pdf", "C:\\My Files\\plan (1).pdf"],
  ["\\\\server\\share\\a.txt", "\\\\server\\share\\a.txt"],
  ["/Users/lin/报告.md", "/Users/lin/报告.md"],
  ["file://server/a.txt", undefined],
  ["file:///a%00.txt", undefined],
  ["file:///a%E0%A4%A.txt", undefined],
  ["/tmp/a\u0007b", undefined],
  ["//example.com/a", undefined],
  ["docs/a.md", undefined],
  ["javascript:alert(1)", undefined],
  ["https://", undefined],
])("%s leads to %s", (text, expected) => {
  const target = parseMarkdownLinkTarget(text);
  // Folds both kinds of target into one string, with undefined for a refused link.
  expect(target?.kind === "external" ? target.address : target?.path).toBe(expected);
});
