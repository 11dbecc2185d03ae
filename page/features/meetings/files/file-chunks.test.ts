/*
 * Pins the cuts around a half-second remainder: 40.5 seconds give two chunks, 40.6 give three.
 */
import { expect, test } from "vitest";
import { planFileChunks } from "./file-chunks.ts";

test.each([
  [0, []],
  [0.3, [0.3]],
  [40, [20, 40]],
  [40.5, [20, 40.5]],
  [40.6, [20, 40, 40.6]],
])("%f seconds are cut at %j", (durationSec, ends) => {
  expect(planFileChunks(durationSec).map(({ endSec }) => endSec)).toEqual(ends);
});
