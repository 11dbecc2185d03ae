/*
 * Checks by identity which parts of a copy are taken over from the copy before, and by value that
 * each copy matches its document. Both tests change the original in place, as an owner would, and
 * copy it again with the earlier copy at hand.
 */
import { expect, test } from "vitest";
import { copyWithSharing } from "./shared-copy.ts";

test("a copy shares what is the same with the copy before, and only that", () => {
  const original = {
    shots: [
      { id: "a", ids: ["1"] },
      { id: "b", ids: [] as string[] },
    ],
    names: { a: "A" },
  };
  const first = copyWithSharing(original, undefined);
  expect(first).toEqual(original);
  expect(copyWithSharing(original, first)).toBe(first);

  // The push changes this list, so it, its shot, `shots` and the root are copied anew, while the
  // first shot and `names` stay shared.
  original.shots[1]!.ids.push("2");
  const second = copyWithSharing(original, first);
  expect([first.shots[1]!.ids, second.shots[1]!.ids]).toEqual([[], ["2"]]);
  expect([second.shots[0], second.names]).toEqual([first.shots[0], first.names]);
  expect(second.shots[0]).toBe(first.shots[0]);
  expect(second.names).toBe(first.names);
});

// In the first and last cases all that remains equals the earlier copy, so only the count tells: 2
// members against 3, or 1 entry against 2.
test.each<[string, (document: Record<string, unknown>) => void]>([
  ["a removed member", (document) => delete document.a],
  ["an added member", (document) => Object.assign(document, { c: 1 })],
  ["a member without a value", (document) => Object.assign(document, { c: undefined })],
  ["a list in place of a record", (document) => Object.assign(document, { b: [] })],
  ["a shorter list", (document) => (document.list as unknown[]).pop()],
])("%s is seen", (_, change) => {
  const document: Record<string, unknown> = { a: 1, b: {}, list: [{}, {}] };
  const before = copyWithSharing(document, undefined);
  change(document);
  expect(copyWithSharing(document, before)).toEqual(document);
  expect(before).toEqual({ a: 1, b: {}, list: [{}, {}] });
});
