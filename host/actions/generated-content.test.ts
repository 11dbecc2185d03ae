/*
 * Checks how a model's reply is tidied before it is written to a file, and that text edited from
 * an existing file is exempt.
 */
import { expect, test } from "vitest";
import { generatedFileText } from "./generated-content.ts";

const file = (filename: string, content: string) => ({
  destinationDirectory: "/",
  filename,
  content,
  contentKind: "code",
});

// In the row with listings the outer fences match as a pair, but the body between them holds
// further fences, so nothing is stripped.
test.each([
  ["ends in a line break", "a.ts", "let a;", "let a;\n"],
  ["loses a byte order mark", "a.ts", "\uFEFFlet a;\n", "let a;\n"],
  ["loses the fence around it", "a.ts", "```ts\nlet a;\n```\n", "let a;\n"],
  ["keeps the listings of a document", "a.md", "```\na\n```\ntext\n```\nb\n```\n", "```\na\n```\ntext\n```\nb\n```\n"],
  ["says that styled JSX runs in the client", "a.tsx", "<style jsx>", '"use client";\n\n<style jsx>\n'],
  ["says so once", "a.tsx", "'use client'\n<style jsx>\n", "'use client'\n<style jsx>\n"],
  ["leaves other files with such styles alone", "a.md", "<style jsx>\n", "<style jsx>\n"],
])("a generated file %s", (_, filename, content, written) => {
  expect(generatedFileText(file(filename, content))).toBe(written);
});

test("an edited file keeps the user's text to the letter", () => {
  // The mark, the fence and the missing final line break would each be changed if `editedFrom`
  // were not set.
  const text = "\uFEFF```\nall of it\n```";
  expect(generatedFileText({ ...file("a.md", text), editedFrom: "digest" })).toBe(text);
});
