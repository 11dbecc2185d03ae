/*
 * Runs PersistScheduler against a fake clock to pin down when it writes. Requests are gathered
 * into one write, failures lengthen the wait, and dispose makes a last write at once. The
 * scheduler takes a direct write, an error handler, a delay in milliseconds and an optional
 * background write, and the tests differ mainly in which of these they give.
 */
import { beforeEach, expect, test, vi } from "vitest";
import { PersistScheduler } from "./persist-scheduler.ts";

beforeEach(() => {
  vi.useFakeTimers();
  // Vitest runs the returned function after each test.
  return () => vi.useRealTimers();
});

const failure = new Error("The disk is full");
const failing = () => {
  throw failure;
};

test("many requests become one write, 25 ms after the first", () => {
  const write = vi.fn();
  const scheduler = new PersistScheduler(write);
  // The requests come at 0 to 18 ms and the loop ends at 20, so 5 ms more reach 25. If each
  // request began the wait anew, the write would come at 43.
  for (let request = 0; request < 10; request++) {
    scheduler.request();
    vi.advanceTimersByTime(2);
  }
  expect(write).not.toHaveBeenCalled();
  vi.advanceTimersByTime(5);
  expect(write).toHaveBeenCalledTimes(1);
  vi.advanceTimersByTime(60_000);
  expect(write).toHaveBeenCalledTimes(1);
});

test("a failing write is tried again by itself, ever more rarely, until it succeeds", async () => {
  const times: number[] = [];
  const onError = vi.fn();
  const start = performance.now();
  const write = vi.fn(async () => {
    times.push(Math.round((performance.now() - start) / 1000));
    if (times.length < 9) throw failure;
  });
  // The direct write throws, so the recorded times come from the background one.
  const scheduler = new PersistScheduler(failing, onError, 25, write);
  scheduler.request();
  await vi.advanceTimersByTimeAsync(500_000);
  // The gaps are 1, 2, 4, 8 and 16 seconds, then 30 each time. Eight writes fail and the ninth
  // ends the retries.
  expect(times).toEqual([0, 1, 3, 7, 15, 31, 61, 91, 121]);
  expect(onError.mock.calls).toEqual(Array(8).fill([failure]));
  // Success resets the wait, so the next write comes after 25 ms again.
  scheduler.request();
  await vi.advanceTimersByTimeAsync(25);
  expect(write).toHaveBeenCalledTimes(10);
});

test("a change during a write is written after it, one write at a time", async () => {
  const writes: PromiseWithResolvers<void>[] = [];
  const scheduler = new PersistScheduler(vi.fn(), undefined, 25, () => {
    const write = Promise.withResolvers<void>();
    writes.push(write);
    return write.promise;
  });
  scheduler.request();
  await vi.advanceTimersByTimeAsync(25);
  // Asked for while the first write is still open, so it must be kept until that one ends.
  scheduler.request();
  await vi.advanceTimersByTimeAsync(1_000);
  expect(writes).toHaveLength(1);
  writes[0]?.resolve();
  // A write that took long is followed by a rest.
  await vi.advanceTimersByTimeAsync(1_000);
  expect(writes).toHaveLength(1);
  await vi.advanceTimersByTimeAsync(5_000);
  expect(writes).toHaveLength(2);
});

test("the last write doesn't wait for the one in flight, and nothing follows it", async () => {
  const write = vi.fn();
  const slow = Promise.withResolvers<void>();
  const writeDeferred = vi.fn(() => slow.promise);
  const scheduler = new PersistScheduler(write, vi.fn(), 25, writeDeferred);
  scheduler.request();
  await vi.advanceTimersByTimeAsync(25);
  // Dispose uses the direct write at once, although the background write hasn't ended. Neither its
  // later failure nor a new request may lead to another.
  scheduler.dispose();
  expect(write).toHaveBeenCalledTimes(1);
  slow.reject(failure);
  scheduler.request();
  await vi.advanceTimersByTimeAsync(60_000);
  expect([write.mock.calls.length, writeDeferred.mock.calls.length]).toEqual([1, 1]);
});

test("without a background write, a failed one waits for the next request or the end", () => {
  const write = vi.fn(failing);
  const scheduler = new PersistScheduler(write, vi.fn());
  scheduler.request();
  vi.advanceTimersByTime(500);
  scheduler.request();
  // The write failed at 25 ms and the next may come a second later, at 1025. Neither the new
  // request nor flush shortens that, so nothing happens up to 1000.
  scheduler.flush();
  vi.advanceTimersByTime(500);
  expect(write).toHaveBeenCalledTimes(1);
  vi.advanceTimersByTime(25);
  expect(write).toHaveBeenCalledTimes(2);
  // The change is still unsaved after two failures, so the end tries once more without waiting.
  scheduler.dispose();
  expect(write).toHaveBeenCalledTimes(3);
});
