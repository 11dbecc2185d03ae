/*
 * Feeds sequences of revisions, times and ids to one set of gates, where each answer depends on
 * the calls before it.
 */
import { expect, it } from "vitest";
import { VersionGates } from "./version-gates.ts";

it("refuses an equal queue, takes an equal compaction, and orders executions by revision and time", () => {
  const gates = new VersionGates();
  // A new session starts at -1, so revision 0 passes once; 1 comes after 2 and is refused.
  expect([0, 0, 2, 1].map((revision) => gates.acceptQueue("s", revision))).toEqual([true, false, true, false]);
  expect([1, 1, 0].map((revision) => gates.acceptCompaction("s", revision))).toEqual([true, true, false]);
  // The revision counts before the time: the fourth entry has the latest time but a lower
  // revision, and is refused.
  const executions: [number, string][] = [
    [2, "2026-01-05T09:00:01.000Z"],
    [2, "2026-01-05T09:00:01.000Z"],
    [2, "2026-01-05T09:00:00.000Z"],
    [1, "2026-01-05T09:00:09.000Z"],
    [3, "2026-01-05T09:00:00.000Z"],
  ];
  expect(executions.map(([revision, at]) => gates.acceptExecution("s", revision, at))).toEqual([
    true,
    true,
    false,
    false,
    true,
  ]);
});

it("remembers the last 32 finished operations, a repeated one at its old place", () => {
  const gates = new VersionGates();
  for (let id = 0; id < 32; id += 1) gates.rememberTerminalOperation("s", `operation-${id}`);
  // The repeat doesn't renew the id, so the 33rd one still pushes it out first.
  gates.rememberTerminalOperation("s", "operation-0");
  gates.rememberTerminalOperation("s", "operation-32");
  const known = (id: string) => gates.isTerminalOperation("s", id);
  expect(["operation-0", "operation-1", "operation-32"].map(known)).toEqual([false, true, true]);
});
