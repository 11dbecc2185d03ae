/*
 * Checks the rules by which host records and the canvas's own requests become one list: which task
 * wins, which are listed, and when a record covers a request.
 */
import { expect, test } from "vitest";
import type { DramaAuthoringTask } from "../../../../../shared/drama/authoring-records.ts";
import { isCovered, listedTasks, mergedTasks } from "./tasks.ts";

/**
 * The last character of the id is the second of both times, so it must be a digit, and a higher
 * one means newer.
 */
const task = (id: string, changes: Partial<DramaAuthoringTask> = {}): DramaAuthoringTask => {
  const at = `2026-01-01T00:00:0${id.at(-1)}.000Z`;
  return { id, kind: "plan", episodeId: "episode", status: "running", createdAt: at, updatedAt: at, ...changes };
};
const idsOf = (tasks: readonly DramaAuthoringTask[]) => tasks.map(({ id }) => id);

test("one task stands for each piece of work: the newest, or the canvas's own request", () => {
  const stored = [
    task("plan-1", { status: "failed" }),
    task("shot-2", { kind: "shot", targetId: "a" }),
    task("plan-3", { status: "succeeded" }),
  ];
  const own = [task("own-4", { kind: "shot", targetId: "b" }), task("own-5", { kind: "shot", targetId: "a" })];
  // A replaced task keeps its place in the map: plan-3 stands where plan-1 was and own-5 where
  // shot-2 was, while own-4 is new and comes last.
  expect(idsOf(mergedTasks(stored, own))).toEqual(["plan-3", "own-5", "own-4"]);
});

test("a failure that was tried again with success isn't listed, and only the newest success is", () => {
  const tasks = mergedTasks([
    task("plan-1", { status: "failed" }),
    task("plan-2", { status: "succeeded" }),
    task("check-3", { kind: "continuity", status: "succeeded" }),
    task("shot-4", { kind: "shot", targetId: "a", status: "failed" }),
  ]);
  // Merging already removed plan-1 in favour of plan-2, which then gives way to the newer success
  // check-3.
  expect(idsOf(listedTasks(tasks))).toEqual(["shot-4", "check-3"]);
});

test.each([
  ["running", "succeeded", 1, false],
  ["succeeded", "running", 1, true],
  ["failed", "running", 3, false],
  ["failed", "failed", 3, true],
  ["failed", "succeeded", 1, false],
] as const)("a %s request and a %s record of second %i", (own, stored, second, covered) => {
  // The request is of second 2, so record 1 is older and record 3 newer.
  const record = task(`record-${second}`, { status: stored });
  expect(isCovered(task("own-2", { status: own }), [record])).toBe(covered);
});
