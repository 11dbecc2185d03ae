/*
 * Checks the way from a time to its label and back, the fallback to the time in a record's id, and
 * the wording of durations.
 */
import { expect, it } from "vitest";
import { formatElapsedMs, labelTime, messageTimeLabel, recordTime } from "./time-labels.ts";

/**
 * Built from local parts, with month 0 for January, so the expected label holds in whatever time
 * zone the tests run.
 */
const moment = new Date(2026, 0, 5, 9, 3, 4);

it("writes and reads the label of a message", () => {
  expect(messageTimeLabel(moment)).toBe("2026-01-05 09:03:04");
  expect(labelTime("2026-01-05 09:03:04")).toBe(moment.getTime());
});

// "09:03" has no four-digit year, so the 13 digits in the id give the time. Fourteen digits don't
// match, and the result is 0.
it.each([
  ["an ISO time", "message", moment.toISOString(), moment.getTime()],
  ["an English date", "message", "1/5/2026, 9:03:04 AM", moment.getTime()],
  ["a clock time by the record's id", "step-1767603784000-2", "09:03", 1_767_603_784_000],
  ["a clock time alone", "step-12345678901234", "09:03", 0],
  ["a text with a number", "step", "Step 5", 0],
])("reads %s", (_, id, timestampLabel, time) => {
  expect(recordTime({ id, timestampLabel })).toBe(time);
});

it("shows the two largest units of a duration, in whole seconds", () => {
  // Rounding down keeps 59,999 ms at "59s", and a negative duration is raised to 0.
  const labels = [-1, 59_999, 61_000, 3_600_000].map(formatElapsedMs);
  expect(labels).toEqual(["0s", "59s", "1m 1s", "1h 0m"]);
});
