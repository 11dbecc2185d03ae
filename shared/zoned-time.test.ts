/*
 * Checks the conversions between wall clocks, instants and dates on fixed days around clock
 * changes and the turn of a year.
 */
import { expect, test } from "vitest";
import {
  instantOfLocalTime,
  isCalendarDate,
  isoInZone,
  localDate,
  wallTimeToInstant,
  weekBounds,
} from "./zoned-time.ts";

// New York skips 02:30 in March and has 01:30 twice in November, where the preferred offset
// decides. In July the offset -300 would show 10:00 instead of 09:00, so it is passed over. Lord
// Howe moves its clock by only 30 minutes.
test.for([
  ["2026-03-08 02:30", "America/New_York", undefined, null],
  ["2026-03-08 03:00", "America/New_York", undefined, "2026-03-08T03:00:00-04:00"],
  ["2026-11-01 01:30", "America/New_York", -240, "2026-11-01T01:30:00-04:00"],
  ["2026-11-01 01:30", "America/New_York", -300, "2026-11-01T01:30:00-05:00"],
  ["2026-07-01 09:00", "America/New_York", -300, "2026-07-01T09:00:00-04:00"],
  ["2026-10-04 02:15", "Australia/Lord_Howe", undefined, null],
  ["2026-01-01 00:00", "Asia/Kathmandu", undefined, "2026-01-01T00:00:00+05:45"],
  ["2026-01-01 00:00", "Europe/London", undefined, "2026-01-01T00:00:00+00:00"],
] as const)("finds %s in %s, preferring the offset %s", ([wall, zone, preferred, expected]) => {
  // The Z yields the floating time, whatever zone the machine is in.
  const instant = wallTimeToInstant(Date.parse(`${wall}Z`), zone, preferred);
  expect(instant === null ? null : isoInZone(instant, zone)).toBe(expected);
});

test("reads the date on the zone's calendar", () => {
  expect(localDate(Date.parse("2026-03-08T23:30:00Z"), "Asia/Shanghai")).toBe("2026-03-09");
});

// Both have the right shape: only the calendar rules out 30 February, and Date.parse alone would
// accept 24:00.
test("refuses dates and times that don't exist", () => {
  expect(isCalendarDate("2026-02-30")).toBe(false);
  expect(instantOfLocalTime("2026-02-28", "24:00", "UTC")).toBeNull();
});

// Sunday counts as day 7, not 0, so 3 January goes back six days.
test.for(["2026-12-28", "2027-01-03"])("the week of %s runs from Monday to Sunday", (date) => {
  expect(weekBounds(date)).toEqual({ first: "2026-12-28", last: "2027-01-03" });
});
