/*
 * Pins the clamp at zero, the rounding down and the switches to larger units.
 */
import { expect, test } from "vitest";
import { formatElapsedMs } from "./elapsed-label.ts";

test("a duration shows its two largest units, in whole seconds", () => {
  const labels = [-1, 59_999, 61_000, 3_600_000].map(formatElapsedMs);
  expect(labels).toEqual(["0s", "59s", "1m 1s", "1h 0m"]);
});
