/*
 * Tries both ways of dropping an id onto another, before it and into its place, and the move to
 * the front, along with the moves that change nothing.
 */
import { expect, test } from "vitest";
import { moveIdBefore, moveIdToDropTarget, promoteId } from "./moved-ids.ts";

test.each([
  ["a", "c", "b a c", "b c a"],
  ["c", "a", "c a b", "c a b"],
  ["a", "b", "a b c", "b a c"],
  ["a", "a", undefined, undefined],
  ["a", "gone", undefined, undefined],
])("%s dropped onto %s", (dragged, target, before, inPlace) => {
  const ids = ["a", "b", "c"];
  expect(moveIdBefore(ids, dragged, target)?.join(" ")).toBe(before);
  expect(moveIdToDropTarget(ids, dragged, target)?.join(" ")).toBe(inPlace);
  // The move works on a filtered copy, so the caller's list stays as it was.
  expect(ids).toEqual(["a", "b", "c"]);
});

test("an id moves to the front unless it is there", () => {
  expect(promoteId(["a", "b", "c"], "c")).toEqual(["c", "a", "b"]);
  expect(promoteId(["a", "b"], "a")).toBeUndefined();
});
