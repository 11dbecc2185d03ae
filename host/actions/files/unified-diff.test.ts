import { expect, test } from "vitest";
import { edit, startThread } from "../../permissions/approvals/approvals.fixture.ts";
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

test("a large rewrite is cut, and says so", () => {
  const diff = unifiedDiff("old\n".repeat(200_000), "new\n".repeat(200_000));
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
  expect([thread.file(".env"), diffs]).toEqual(["DB=", ["@@ -1,3 +1,3 @@\n a\n-b\n+x\n c"]]);
});
