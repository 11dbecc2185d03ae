/*
 * Steps a throttle through its interval on fake timers, to check its spacing, its cancelling and a
 * clock set back.
 */
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { createThrottledRefresh } from "./throttled-refresh.ts";

// The throttle reads its default clock and timers when it is created, so the fakes must be in
// place before that.
beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

it("runs at once, then keeps its interval however often it is asked", () => {
  const run = vi.fn();
  const refresh = createThrottledRefresh({ run, intervalMs: 250 });
  for (let call = 0; call < 10; call += 1) refresh.schedule();
  vi.advanceTimersByTime(0);
  expect(run).toHaveBeenCalledTimes(1);

  vi.advanceTimersByTime(100);
  // 100 ms have passed since the run, so the new timer gets 150: 149 fall just short.
  refresh.schedule();
  vi.advanceTimersByTime(149);
  expect(run).toHaveBeenCalledTimes(1);
  vi.advanceTimersByTime(1);
  expect(run).toHaveBeenCalledTimes(2);

  refresh.schedule();
  refresh.cancel();
  vi.advanceTimersByTime(1_000);
  expect(run).toHaveBeenCalledTimes(2);
});

it("isn't held up by a clock that was set back", () => {
  const run = vi.fn();
  const refresh = createThrottledRefresh({ run, intervalMs: 250 });
  refresh.schedule();
  vi.advanceTimersByTime(0);
  // The negative elapsed time counts as 0, so the delay is 250 and not 3,600,250.
  vi.setSystemTime(Date.now() - 3_600_000);
  refresh.schedule();
  vi.advanceTimersByTime(250);
  expect(run).toHaveBeenCalledTimes(2);
});
