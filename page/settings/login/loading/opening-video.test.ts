/*
 * Drives playAccountOpeningVideo with a fake video element and fake timers, so that the tests
 * decide when the window can be seen, which media events arrive and how much time passes. The
 * reports are gathered in a list that is emptied before each test. Awaiting `finished` also shows
 * that the promise resolves after an end, a timeout, a failure and a cancellation.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { type OpeningVideoReport, playAccountOpeningVideo } from "./opening-video.ts";

/** As much of a video element as a playback uses; what happens to it, the test decides. */
class FakeVideo extends EventTarget {
  /**
   * Not 0, so that the first test can see the rewind.
   */
  currentTime = 5;
  /**
   * A media element gives NaN until it knows its length; a report turns that into null.
   */
  duration = Number.NaN;
  readyState = 4;
  error = null;
  muted = false;
  pause = vi.fn();
  play = vi.fn(async () => {});
}

let video: FakeVideo;
let reports: OpeningVideoReport[];
beforeEach(() => {
  // The fake clock also drives performance.now, which is why elapsedMs can be compared exactly.
  vi.useFakeTimers();
  video = new FakeVideo();
  reports = [];
});
afterEach(() => {
  vi.useRealTimers();
});

const play = (waitForPresentation = async () => {}) =>
  playAccountOpeningVideo(video as unknown as HTMLVideoElement, {
    waitForPresentation,
    report: (report) => void reports.push(report),
  });
const events = () => reports.map(({ event }) => event);

test("a video plays once, from its beginning and without sound", async () => {
  const { finished, cancel } = play();
  // Advancing by 0 ms lets pending promises settle, so that start gets past its wait and reaches
  // play().
  await vi.advanceTimersByTimeAsync(0);
  expect(video).toMatchObject({ currentTime: 0, muted: true });
  // The second "playing" goes unreported because that listener runs once, and "error" and cancel
  // come after "ended" has already completed the playback.
  for (const event of ["playing", "playing", "ended", "error"]) video.dispatchEvent(new Event(event));
  cancel();
  await finished;
  expect(events()).toEqual(["opening_video_started", "opening_video_ended"]);
});

test("the time limit begins when playing does, not while the window is hidden", async () => {
  const shown = Promise.withResolvers<void>();
  const { finished } = play(() => shown.promise);
  await vi.advanceTimersByTimeAsync(60_000);
  expect(video.play).not.toHaveBeenCalled();
  shown.resolve();
  // One millisecond short of the limit, counted from the moment the window was shown; the hidden
  // minute before it doesn't count.
  await vi.advanceTimersByTimeAsync(7_999);
  expect(events()).toEqual([]);
  await vi.advanceTimersByTimeAsync(1);
  await finished;
  expect(reports).toMatchObject([{ event: "opening_video_timeout", elapsedMs: 8_000, duration: null }]);
});

test("a video that can't start ends at once", async () => {
  video.play.mockRejectedValue(new DOMException("No such format", "NotSupportedError"));
  await play().finished;
  expect(reports).toMatchObject([{ event: "opening_video_failed", errorName: "NotSupportedError" }]);
});

test("a playback that is cancelled before it can be seen never starts", async () => {
  const shown = Promise.withResolvers<void>();
  const { finished, cancel } = play(() => shown.promise);
  cancel();
  shown.resolve();
  await finished;
  await vi.advanceTimersByTimeAsync(0);
  expect(video.play).not.toHaveBeenCalled();
});
