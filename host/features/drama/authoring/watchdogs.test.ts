/*
 * Runs the watchdogs on fake timers and checks which limit ends an answer, and after how many
 * seconds. Each row plays one kind of answer, then the clock runs until no timer is left.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { startWatchdogs } from "./watchdogs.ts";

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

type Watchdogs = ReturnType<typeof startWatchdogs>;

test.each<[string, boolean, (watchdogs: Watchdogs) => void, string, number]>([
  ["silence", true, () => {}, "first_response_timeout", 180],
  [
    "a stream that thinks for long and then stops",
    true,
    (watchdogs) => {
      // Pieces come at 60, 120, 180 and 240 seconds. The first disarms the 180-second limit, and
      // the idle limit of 150 seconds counts from the last: 240 + 150 = 390.
      for (let minute = 0; minute < 4; minute += 1) {
        vi.advanceTimersByTime(60_000);
        watchdogs.pieceCame();
      }
    },
    "stream_idle_timeout",
    4 * 60 + 150,
  ],
  ["an answer in one piece", true, (watchdogs) => watchdogs.expectWholeAnswer(), "overall_timeout", 600],
  ["a protocol without pieces", false, (watchdogs) => watchdogs.pieceCame(), "overall_timeout", 600],
])("%s ends in time", (_, comesInPieces, answer, reason, seconds) => {
  const startedAt = Date.now();
  const ends: [string, number][] = [];
  const watchdogs = startWatchdogs(comesInPieces, (ended) => {
    ends.push([ended, (Date.now() - startedAt) / 1000]);
    watchdogs.stop();
  });
  answer(watchdogs);
  vi.runAllTimers();
  expect(ends).toEqual([[reason, seconds]]);
});
