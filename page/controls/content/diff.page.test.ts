/*
 * Feeds unified diffs to the line builder and compares the resulting markup as one string. The
 * rows cover the paired, unpaired and untouched ways through it, which depend on whether the text
 * starts with "@@" and on how much of a line survives.
 */
import { expect, test } from "vitest";
import { diffLines } from "./diff.ts";

function markup(diff: string): string {
  const block = document.createElement("pre");
  block.append(...diffLines(diff));
  return block.innerHTML.trimEnd();
}

// In the first row, "let price = 1;" has 9 letters and digits and keeps 4 of them, "let" and "1".
// As 4 * 3 is at least 9, it counts as altered and stands directly above its new text.
test.each([
  [
    "altered lines stand above their new texts, with the words that differ",
    "@@ -7,3 +8,4 @@\n same\n-let price = 1;\n-let total = 2;\n+let cost = 1;\n+let total = 3;\n+run();",
    `<small>第 8 行
</small> same
<del>-let <mark>price</mark> = 1;
</del><ins>+let <mark>cost</mark> = 1;
</ins><del>-let total = <mark>2</mark>;
</del><ins>+let total = <mark>3</mark>;
</ins><ins>+run();
</ins>`,
  ],
  [
    "a text that was replaced by another stays together, and a removed comment is no file's name",
    "@@ -1,2 +1,2 @@\n--- a/b is the ratio\n-two()\n+return three\n+const four = five",
    `<small>第 1 行
</small><del>--- a/b is the ratio
</del><del>-two()
</del><ins>+return three
</ins><ins>+const four = five
</ins>`,
  ],
  [
    "a missing line end belongs to its line",
    "@@ -1,1 +1,1 @@\n-one two\n\\ none\n+one two",
    `<small>第 1 行
</small><del>-one two
<mark>\\ none
</mark></del><ins>+one two
</ins>`,
  ],
  [
    "what a command printed stays a patch",
    "--- a/x\n+++ b/x\n@@ -1 +1 @@\n-one two\n+one three",
    `--- a/x
+++ b/x
<small>@@ -1 +1 @@
</small><del>-one two
</del><ins>+one three</ins>`,
  ],
])("%s", (_, diff, shown) => {
  expect(markup(diff)).toBe(shown);
});
