/*
 * Checks what an opened row shows: which details merely repeat the title, which lines of a command
 * remain, and whether the row opens at all. The expected lines also fix their order.
 */
import { expect, test } from "vitest";
import { action, summaryOf } from "../../turn/turn-records.fixture.ts";
import { command, toolEntry } from "../timeline-records.fixture.ts";
import { isRepeatedToolDetail } from "./repeated-details.ts";
import { toolTimelineCommandLines, toolTimelineDetailText, toolTimelineHasDetails } from "./tool-details.ts";

// "Wrote" isn't among the verbs that are stripped, and "a.ts" is shorter than the ten characters
// needed for a partial match, so that pair differs. "invoices.csv" has twelve, so its path counts
// as a repetition. The line break keeps the build output, although it contains the command.
test.each([
  ["Reading: a.ts", "Read a.ts", true],
  ["a.ts", "已写入 a.ts", true],
  ["a.ts", "Wrote a.ts", false],
  ["npm run build", "正在执行 npm run build 命令", true],
  ['Search-Web "tea"', "Searched tea", true],
  ["/projects/invoices.csv", "Read invoices.csv", true],
  ["npm run build\n2 errors", "Ran npm run build", false],
  ["cat <<END\n  one\nEND", "Ran cat <<END one END", true],
  [`invoices.csv ${"holds many lines ".repeat(20)}`, "Read invoices.csv", false],
])("%j repeats the title %j: %s", (text, title, repeats) => {
  expect(isRepeatedToolDetail(text, title)).toBe(repeats);
});

test("an open row shows each detail once", () => {
  const entry = toolEntry({
    toolRef: { target: "/projects/a.ts" },
    detail: "Two lines  changed",
    text: "two lines changed",
  });
  // The text equals the detail once case and blanks are evened out, and the first wording is kept.
  expect(toolTimelineDetailText(entry, null, "Edited a.ts")).toEqual(["/projects/a.ts", "Two lines  changed"]);
  const error = { kind: "timeout", message: "Took too long", retryable: true };
  const failed = action({ command: command("npm test"), error });
  // Once the result holds a command, only its error message counts here; the entry's target,
  // detail and text are left out.
  expect(toolTimelineDetailText(entry, failed, "Run npm test")).toEqual(["Took too long"]);
});

test("an open command shows its output, and its exit code when it failed", () => {
  const title = "Ran npm test";
  const lines = (outcome: Parameters<typeof command>[1], hasWebSources = false) =>
    toolTimelineCommandLines(action({ command: command("npm  test", outcome) }), title, hasWebSources);
  expect(lines({ stdout: "14 passed\n" })).toEqual(["14 passed"]);
  // Output isn't compared with the title, so a stdout of "npm test" stays although the command
  // itself is dropped.
  expect(lines({ stdout: "npm test", stderr: "1 failed", exitCode: 2 })).toEqual(["npm test", "1 failed", "exit 2"]);
  // Listed sources replace stdout only; stderr and a nonzero exit code would still appear.
  expect(lines({ stdout: "14 passed", exitCode: 1 }, true)).toEqual(["exit 1"]);
});

test("an open command shows itself to its end when the row has no room for that", () => {
  // The second command has 80 characters and stands whole in its title, but is over the limit of
  // 60 for the row and is shown again.
  const long = `${"cat notes.txt && ".repeat(20)}touch quietly-made.txt`;
  for (const text of [long, long.slice(-80)]) {
    expect(toolTimelineCommandLines(action({ command: command(text) }), `Ran ${text.slice(0, 240)}`)).toEqual([text]);
  }
});

test("only a row with more to show opens", () => {
  const page = toolEntry({ toolRef: { actionKind: "fetch", target: "https://example.com/a" } });
  expect(toolTimelineHasDetails(page, null, "Fetched https://example.com/a")).toBe(false);
  expect(toolTimelineHasDetails(page, null, "Fetched https://example.com/a", true)).toBe(true);

  // Both results list the same page, but only the fetch opens for it.
  const found = (actionKind: "search" | "fetch") =>
    action({ actionKind, resultSummary: summaryOf("", { sources: [{ url: "https://example.com/b", title: null }] }) });
  const entry = toolEntry({ toolRef: { target: "tea prices" } });
  expect(toolTimelineHasDetails(entry, found("fetch"), "Fetched tea prices")).toBe(true);
  expect(toolTimelineHasDetails(entry, found("search"), "Searched tea prices")).toBe(false);
});
