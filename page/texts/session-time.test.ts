/*
 * Checks session labels against a fixed noon, in Chinese because nothing here sets another
 * language.
 */
import { expect, test } from "vitest";
import { formatSessionTime } from "./session-time.ts";

test("times are relative up to a day", () => {
  // Months count from zero, so 2 is March, the 3月 expected below.
  const now = new Date(2026, 2, 7, 12).getTime();
  const label = (...date: [number, number, number, number?, number?]) =>
    formatSessionTime(new Date(...date).toISOString(), now);
  expect([label(2026, 2, 7, 11, 59), label(2026, 2, 7, 11, 15), label(2026, 2, 6, 13)]).toEqual([
    "1分钟",
    "45分钟",
    "23小时",
  ]);
  expect([label(2026, 2, 5), label(2025, 2, 5), formatSessionTime("soon", now)]).toEqual(["3月5日", "2025/3/5", ""]);
});
