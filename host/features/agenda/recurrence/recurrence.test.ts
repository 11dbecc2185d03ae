/*
 * Pins down how recurrence rules become occurrences. The table and single tests run a rule through
 * `expandRecurrence` in New York time, where clock changes matter, and compare the resulting ISO
 * strings. The last test goes one level up, to `queryOccurrences`, which merges a series with its
 * overrides.
 */
import { expect, test } from "vitest";
import { processorMs } from "../../../../shared/processor-time.fixture.ts";
import { sampleItem } from "../agenda.fixture.ts";
import { expandRecurrence } from "./expand-series.ts";
import { queryOccurrences } from "./occurrences.ts";

/**
 * Rules without an end stop at three results, so the expected lists stay short.
 */
function expand(rrule: string, originalStart: string, windowStart = "2026-01-01T00:00:00Z"): string[] {
  const recurrence = { rrule, timezone: "America/New_York" };
  return expandRecurrence({ recurrence, originalStart, windowStart, windowEnd: "2029-01-01T00:00:00Z", maxResults: 3 });
}

// A wall time that the clock change skips is no occurrence and uses up no COUNT: 02:30 on March 8
// doesn't exist, so COUNT=2 gives March 7 and 9. Likewise FREQ=MONTHLY from the 31st passes over
// February and April.
test.for([
  [
    "rrule:freq=weekly;byday=mo,we",
    "2026-03-02T09:00:00.250-05:00",
    "2026-03-02T09:00:00-05:00 2026-03-04T09:00:00-05:00 2026-03-09T09:00:00-04:00",
  ],
  ["FREQ=DAILY;COUNT=2", "2026-03-07T02:30:00-05:00", "2026-03-07T02:30:00-05:00 2026-03-09T02:30:00-04:00"],
  [
    "FREQ=DAILY;UNTIL=20261101T053000Z",
    "2026-10-31T01:30:00-04:00",
    "2026-10-31T01:30:00-04:00 2026-11-01T01:30:00-04:00",
  ],
  ["FREQ=YEARLY;BYMONTH=11;BYDAY=1SU;COUNT=1", "2026-01-01T01:30:00-05:00", "2026-11-01T01:30:00-05:00"],
  [
    "FREQ=MONTHLY",
    "2026-01-31T14:00:00Z",
    "2026-01-31T09:00:00-05:00 2026-03-31T09:00:00-04:00 2026-05-31T09:00:00-04:00",
  ],
  [
    "FREQ=MONTHLY;BYDAY=MO,TU,WE,TH,FR;BYSETPOS=-1;COUNT=2",
    "2026-01-01T09:00:00-05:00",
    "2026-01-30T09:00:00-05:00 2026-02-27T09:00:00-05:00",
  ],
  ["FREQ=YEARLY;BYMONTH=2;BYMONTHDAY=29", "2026-01-01T09:00:00-05:00", "2028-02-29T09:00:00-05:00"],
  ["FREQ=DAILY;BYHOUR=18,9;COUNT=1", "2026-01-01T08:00:00-05:00", "2026-01-01T09:00:00-05:00"],
] as const)("expands %s from %s", ([rule, start, expected]) => {
  expect(expand(rule, start).join(" ")).toBe(expected);
});

test("COUNT runs from the start of the series, not of the window", () => {
  // The series is January 1, 2 and 3, and only the third lies in the window. Counting from the
  // window would give January 3, 4 and 5.
  expect(expand("FREQ=DAILY;COUNT=3", "2026-01-01T09:00:00-05:00", "2026-01-03T00:00:00Z")).toEqual([
    "2026-01-03T09:00:00-05:00",
  ]);
});

test("a rule that never occurs doesn't hold the host", async () => {
  const took = await processorMs(() =>
    expect(expand("FREQ=DAILY;BYMONTH=2;BYMONTHDAY=30", "2026-01-01T09:00:00-05:00")).toEqual([]),
  );
  expect(took).toBeLessThan(2500);
});

// The last rule is well formed, but asks for 8 × 8 = 64 times a day.
test.for([
  "FREQ=HOURLY",
  "FREQ=DAILY;FREQ=WEEKLY",
  "FREQ=DAILY;COUNT=2;UNTIL=20270101T000000Z",
  "FREQ=DAILY;UNTIL=20270101",
  "FREQ=DAILY;TZID=UTC",
  "FREQ=DAILY\nCOUNT=2",
  "FREQ=DAILY;INTERVAL=0",
  "FREQ=WEEKLY;BYDAY=XX",
  "FREQ=MONTHLY;BYMONTHDAY=0",
  "FREQ=DAILY;BYHOUR=1,2,3,4,5,6,7,8;BYMINUTE=1,2,3,4,5,6,7,8",
])("refuses %j", (rule) => {
  expect(() => expand(rule, "2026-01-01T09:00:00-05:00")).toThrow("agenda.invalidRecurrenceRule");
});

test("overrides replace their occurrences, wherever those were", () => {
  const at = (day: string, hour = "09") => `2026-03-${day}T${hour}:00:00+08:00`;
  const recurrence = {
    rrule: "FREQ=DAILY",
    timezone: "Asia/Shanghai",
    excludedStarts: [at("11"), at("12")],
    readOnly: false,
  };
  const series = sampleItem({ id: "series", scheduledStart: at("01"), scheduledEnd: at("01", "11"), recurrence });
  const override = (id: string, day: string, scheduledStart: string) =>
    sampleItem({ id, recurrenceParentId: "series", recurrenceOriginalStart: at(day), scheduledStart });
  const overrides = [
    override("in", "02", at("10", "07")),
    override("out", "13", at("20")),
    override("excluded", "12", at("12", "15")),
  ];

  // March 11 is excluded and March 13 has moved out to the 20th, so neither appears. An override
  // still shows when its original start is excluded, and a moved one keeps the occurrence id of
  // its original day.
  expect(queryOccurrences({ series, overrides, start: at("10", "00"), end: at("14") })).toMatchObject([
    { itemId: "in", occurrenceId: `series:${at("02")}` },
    { itemId: "series", scheduledStart: at("10"), scheduledEnd: at("10", "11") },
    { itemId: "excluded", scheduledStart: at("12", "15") },
  ]);
});
