/*
 * Checks how half-typed markdown shows while its text still arrives. The first table gives single
 * lines to the inline repair on its own; the second gives whole texts, where earlier lines decide
 * how a later one is treated. Each case starts from its text alone.
 */
import { expect, test } from "vitest";
import { closeStreamingInline, streamingMarkdownSource } from "./streaming-source.ts";

test.each([
  ["see [the docs", "see the docs"],
  ["![chart](https://a.b/c", "chart"],
  ["[src/[id", "src/[id"],
  ["[a](C:\\plan (1).p", "a"],
  ["[a](b) [c]", "[a](b) [c]"],
  ["run `npm te", "run `npm te`"],
  ["run `", "run "],
  ["`a[0", "`a[0`"],
  ["**bold", "**bold**"],
  ["**bold ", "**bold** "],
  ["**bold*", "**bold**"],
  ["a *b **c", "a *b **c***"],
  ["**`npm test`**: runs", "**`npm test`**: runs"],
  ["[a](https://b.c/_d) e", "[a](https://b.c/_d) e"],
  ["***", ""],
  ["snake_case and 2 * 3", "snake_case and 2 * 3"],
  ["* item", "* item"],
])("while it streams, %s shows as %s", (line, shown) => {
  expect(closeStreamingInline(line)).toBe(shown);
});

// A line that is held back becomes empty but keeps its line break, so the unfinished two-line
// table gives "\n" and not "".
test.each([
  ["a table waits for its delimiter line", "| a | b |\n|---|--", "\n"],
  ["and shows from then on", "| a | b |\n|---|---|\n| *c", "| a | b |\n|---|---|\n| *c*"],
  ["bare markers wait for their text", "a\n##\n1.\n-", "a\n\n\n"],
  ["a rule shows", "---", "---"],
  ["a fence that is being typed waits", "a\n``", "a\n"],
  ["code is left alone", "```\n| *a\n-\n**b", "```\n| *a\n-\n**b"],
  ["only the last line is unfinished", "*.ts\n*.js", "*.ts\n*.js*"],
])("%s", (_, markdown, shown) => {
  expect(streamingMarkdownSource(markdown)).toBe(shown);
});
