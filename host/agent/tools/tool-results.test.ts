/*
 * Checks the text that a model gets for a tool's output: labelled, cut to its limits, and exact
 * about how much is gone. Long terminal output is followed through each cut on its way to the
 * thread. The last tests cover duplicate ids and timeouts.
 */
import { expect, test } from "vitest";
import { truncateToolOutputText } from "../../context/history/truncate-output.ts";
import {
  buildToolCallResultContent,
  buildWebSummaryBudgetExhaustedToolResults,
  withBackendTimeout,
} from "./tool-results.ts";
import { trimCommandOutput } from "./trim-command-output.ts";

test("a result tells only the outputs that say something, cut to their limits", () => {
  // White space alone counts as no output, so not even the heading is shown.
  expect(buildToolCallResultContent("Run command", " \n")).toBe("Run command completed.");
  expect(buildToolCallResultContent("Read", "x".repeat(24_001), "oops")).toBe(
    `Read completed.\n\nOutput:\n${"x".repeat(24_000)}\n...[truncated]\n\nStderr:\noops`,
  );
});

test("an output whose one long line stands between short ones keeps the ends of that line", () => {
  // The head takes 400 characters, since the only break before that point lies in its first half.
  // The tail takes 500, since the next break comes after its middle: 498 letters and two breaks.
  const shown = trimCommandOutput(`200 OK\n${"a".repeat(5_000)}${"z".repeat(5_000)}\n\n`, 1_000);
  expect(shown).toMatch(/^200 OK\na{300,}\n\n\.\.\.\[middle truncated, \d+ chars\]\.\.\.\n\nz{400,}\n\n$/);
});

test("terminal output keeps its start and its end, whole lines of each", () => {
  const lines = Array.from({ length: 10_000 }, (_, index) => `line ${index}`).join("\n");
  const content = buildToolCallResultContent("Run command", lines, "", true);
  const [, head = "", omitted = "", tail = ""] =
    /Output:\n(.*)\n\n\.\.\.\[middle truncated, (\d+) chars\]\.\.\.\n\n(.*)$/s.exec(content) ?? [];
  // The breaks on both sides of the cut count as omitted, so the three parts add up to the whole
  // input.
  expect(head.length + Number(omitted) + tail.length).toBe(lines.length);
  // The bounds are 40% and 50% of 24,000; a lower limit by tokens can only shorten both parts.
  expect(head.length).toBeLessThanOrEqual(9_600);
  expect(tail.length).toBeLessThanOrEqual(12_000);
  expect(lines.startsWith(`${head}\n`)).toBe(true);
  expect(lines.endsWith(`\n${tail}`)).toBe(true);
});

test.each(["word ", "汉字。 "])(
  "an output of %j that was cut for the thread is told as one cut, with all that is missing",
  (word) => {
    const lines = Array.from({ length: 20_000 }, (_, index) => `${index} ${word.repeat(5)}`).join("\n");
    // Both streams arrive already cut, to at most 64,000 and 4,000 characters, and may be cut
    // again for the result. The number told must then include what the first cut dropped.
    const shown = truncateToolOutputText(
      buildToolCallResultContent("Run command", trimCommandOutput(lines), trimCommandOutput(lines, 4_000), true),
    );
    expect(shown).not.toContain("tokens truncated");
    const cuts = [
      ...shown.matchAll(
        /(?:Output|Stderr):\n(.*?)\n\n\.\.\.\[middle truncated, (\d+) chars\]\.\.\.\n\n(.*?)(?=\n\nStderr|$)/gs,
      ),
    ];
    expect(cuts.map(([, head = "", omitted, tail = ""]) => head.length + Number(omitted) + tail.length)).toEqual([
      lines.length,
      lines.length,
    ]);
  },
);

test("calls that share an id are not answered", () => {
  const call = { id: "a", name: "search_web", input: {} };
  expect(buildWebSummaryBudgetExhaustedToolResults([call, { ...call, id: "b" }])).toHaveLength(2);
  expect(buildWebSummaryBudgetExhaustedToolResults([call, call])).toBeNull();
});

test("an operation that takes too long fails with the message", async () => {
  await expect(withBackendTimeout(Promise.resolve(1), 1_000, "late")).resolves.toBe(1);
  // This promise never settles, so only the timer can end the race.
  await expect(withBackendTimeout(new Promise(() => {}), 1, "late")).rejects.toThrow("late");
});
