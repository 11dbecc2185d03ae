/*
 * Checks that a number counted up to a share of itself keeps the notation of its text, such as
 * decimal places and separators, and that chart values keep their decimals.
 */
import { expect, test } from "vitest";
import { counted, countedValue } from "./kit/motion.ts";

test.each([
  ["12,5 % mehr Umsatz", 0.5, "6,3 % mehr Umsatz"],
  ["12,5 % mehr Umsatz", 0.001, "0,0 % mehr Umsatz"],
  ["1.250.000 Kunden", 0.5, "625.000 Kunden"],
  ["$1,250.50 saved", 0.9, "$1,125.45 saved"],
  ["0.125 s", 0.5, "0.063 s"],
  ["1\u202f250 clients", 0.1, "125 clients"],
  ["12,50,000 users", 1, "12,50,000 users"],
  ["100%", 0.25, "25%"],
])("%s is counted to %d as it is written", (text, share, shown) => expect(counted(text, share)).toBe(shown));

// Half of 1.125 is 0.5625, shown with the three decimals of the full value.
test.each([
  [1.125, 0.5, "0.563"],
  [1250, 0.1, "125"],
])("a chart's %d is counted to %d without thousands", (value, share, shown) =>
  expect(countedValue(value, share)).toBe(shown),
);
