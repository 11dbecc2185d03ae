/*
 * Checks the highlighter through its markup: which tokens are marked, that unpaired quotes do not
 * slow it down, and that a huge block loses no text.
 */
import { expect, test } from "vitest";
import { processorMs } from "../../../../shared/processor-time.fixture.ts";
import { highlightCodeHtml } from "./code-highlight.ts";

/**
 * Shortens each span to the first letter of its class and its text, so a marked "const" reads
 * k(const).
 */
const marked = (code: string) =>
  highlightCodeHtml(code).replace(
    /<span class="syntax-(\w)\w*">(.*?)<\/span>/gs,
    (_, kind, text) => `${kind}(${text})`,
  );

test.each([
  ['const a = "x // y"; // b', 'k(const) a = s("x // y"); c(// b)'],
  [
    "it's 5 < 6 && 'q'",
    "it's 5 &lt; 6 &amp;&amp; 'q'".replace("'s 5 &lt; 6 &amp;&amp; '", "s('s 5 &lt; 6 &amp;&amp; ')"),
  ],
  ["'a\\'b' `two\nlines`", "s('a\\'b') s(`two\nlines`)"],
  ["var1 newest 3.14 new", "var1 newest n(3.14) k(new)"],
  ["don't 1", "don't n(1)"],
])("marks %s", (code, expected) => {
  expect(marked(code)).toBe(expected);
});

test("code full of quotes without a partner takes no longer than its length", () => {
  // Each quote after the first is escaped, so the first finds no partner. If every later quote
  // searched to the end again, the time would grow with the square of the length.
  expect(processorMs(() => highlightCodeHtml(`"${'\\"'.repeat(200_000)}`))).toBeLessThan(1_000);
});

test("a huge block keeps all its text, and only its beginning is marked", () => {
  const code = "12345 678\n".repeat(26_000);
  const markup = highlightCodeHtml(code);
  // The 26,000 lines hold 52,000 numbers, so this bound holds only if marking stops early.
  expect(markup.split("<span").length).toBeLessThan(5_000);
  expect(markup.replace(/<[^>]+>/g, "")).toBe(code);
});
