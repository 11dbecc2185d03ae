/*
 * Pins down the exact text of the diffs that a user reads: hunk headers, context and the cut at
 * the end. Short texts are compared whole, and the long ones are built to strain the limits on
 * edits and length. The last test runs a whole thread to see which edits carry a diff.
 */
import { expect, test } from "vitest";
import { edit, startThread } from "../../permissions/approvals/approvals.fixture.ts";
import { changedLines } from "./changed-lines.ts";
import { unifiedDiff } from "./unified-diff.ts";

const lines = (letters: string) => [...letters].join("\n");

test.each([
  ["ab", "ab", ""],
  ["", "ab", "@@ -0,0 +1,2 @@|+a|+b"],
  ["aa", "a", "@@ -1,2 +1,1 @@| a|-a"],
  ["abcd", "xbdy", "@@ -1,4 +1,4 @@|-a|+x| b|-c| d|+y"],
  ["abcdefghij", "XYabcdefghZj", "@@ -1,3 +1,5 @@|+X|+Y| a| b| c|@@ -6,5 +8,5 @@| f| g| h|-i|+Z| j"],
])("%j to %j", (before, after, diff) => {
  expect(unifiedDiff(lines(before), lines(after)).replaceAll("\n", "|")).toBe(diff);
});

test("a line's end is no part of what is shown", () => {
  expect(unifiedDiff("a\r\n", "b\r\n")).toBe("@@ -1,1 +1,1 @@\n-a\n+b");
});

test("two small edits far apart show nothing but themselves", () => {
  const old = Array.from({ length: 3_000 }, (_, index) => `line ${index}`);
  const next = old.with(500, "first").with(2_500, "second");
  const changed = unifiedDiff(old.join("\n"), next.join("\n"))
    .split("\n")
    .filter((line) => /^[-+]/.test(line));
  expect(changed).toEqual(["-line 500", "+first", "-line 2500", "+second"]);
});

test("a long insertion beside a small edit deletes nothing else", () => {
  const old = Array.from({ length: 3_000 }, (_, index) => `line ${index}`);
  // Twice the 1,000 edits that the comparison may spend, so these lines have to be set aside as
  // known additions first.
  const inserted = Array.from({ length: 2_000 }, (_, index) => `new ${index}`);
  const next = [...old.slice(0, 2_000).with(5, "edited"), ...inserted, ...old.slice(2_000).with(900, "edited too")];
  const diff = unifiedDiff(old.join("\n"), next.join("\n"));
  expect(diff.match(/^-.*/gm)).toEqual(["-line 5"]);
  expect(diff).toContain(" line 1999\n+new 0\n+new 1");
});

test("a rewrite of every other line begins as it would in a short file", () => {
  const old = Array.from({ length: 20_000 }, (_, index) => `line ${index}`);
  const next = old.map((line, index) => (index % 2 ? line : `new ${index}`));
  expect(unifiedDiff(old.join("\n"), next.join("\n"))).toContain("-line 0\n+new 0\n line 1\n-line 2\n+new 2");
});

test("a byte order mark is no change", () => {
  expect([unifiedDiff("\ufeffa\nb", "a\nc"), changedLines("a\nb", "\ufeffa\nc")]).toEqual([
    "@@ -1,2 +1,2 @@\n a\n-b\n+c",
    { added: 1, removed: 1 },
  ]);
});

test("a large rewrite is cut, and says so", () => {
  const diff = unifiedDiff("old\n".repeat(200_000), "new\n".repeat(200_000));
  // The length is tested before a line is added, so the result can pass 4,000 by one line and the
  // closing mark.
  expect([diff.length < 5_000, diff.endsWith("\n…")]).toEqual([true, true]);
});

test("an edit's result holds its diff, but not that of a file with secrets", async () => {
  const thread = await startThread({ files: { "notes.md": lines("abc"), ".env": "DB=hunter2" } });
  thread.setMode("auto");
  await thread.ask(
    "Change",
    { toolCalls: [edit("notes.md", "b", "x"), edit(".env", "hunter2", "")] },
    { text: "Done." },
  );
  while (thread.approval()) await thread.approve();
  const diffs = thread
    .session()
    .toolActionResults?.flatMap(({ artifacts }) => artifacts.flatMap(({ diff }) => diff ?? []));
  // The file's content is compared too, so that the missing diff can't come from an edit that
  // never ran.
  expect([thread.file(".env"), diffs]).toEqual(["DB=", ["@@ -1,3 +1,3 @@\n a\n-b\n+x\n c"]]);
});
