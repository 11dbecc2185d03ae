import { expect, test } from "vitest";
import {
  buildToolCallResultContent,
  buildWebSummaryBudgetExhaustedToolResults,
  withBackendTimeout,
} from "./tool-results.ts";

test("a result tells only the outputs that say something, cut to their limits", () => {
  expect(buildToolCallResultContent("Run command", " \n")).toBe("Run command completed.");
  expect(buildToolCallResultContent("Read", "x".repeat(24_001), "oops")).toBe(
    `Read completed.\n\nOutput:\n${"x".repeat(24_000)}\n...[truncated]\n\nStderr:\noops`,
  );
});

test("terminal output keeps its start and its end, whole lines of each", () => {
  const lines = Array.from({ length: 10_000 }, (_, index) => `line ${index}`).join("\n");
  const content = buildToolCallResultContent("Run command", lines, "", true);
  const [, head = "", omitted = "", tail = ""] =
    /Output:\n(.*)\n\n\.\.\.\[middle truncated, (\d+) chars\]\.\.\.\n\n(.*)$/s.exec(content) ?? [];
  expect(head.length + Number(omitted) + tail.length).toBe(lines.length);
  expect(head.length).toBeLessThanOrEqual(9_600);
  expect(tail.length).toBeLessThanOrEqual(12_000);
  expect(lines.startsWith(`${head}\n`)).toBe(true);
  expect(lines.endsWith(`\n${tail}`)).toBe(true);
});

test("calls that share an id are not answered", () => {
  const call = { id: "a", name: "search_web", input: {} };
  expect(buildWebSummaryBudgetExhaustedToolResults([call, { ...call, id: "b" }])).toHaveLength(2);
  expect(buildWebSummaryBudgetExhaustedToolResults([call, call])).toBeNull();
});

test("an operation that takes too long fails with the message", async () => {
  await expect(withBackendTimeout(Promise.resolve(1), 1_000, "late")).resolves.toBe(1);
  await expect(withBackendTimeout(new Promise(() => {}), 1, "late")).rejects.toThrow("late");
});
