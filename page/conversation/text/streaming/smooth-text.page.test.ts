/*
 * Drives a text stream on a fake clock and checks both ways in which it gives out text. `text`
 * takes an id, the whole text so far and whether it is complete, and returns what may show at
 * once; the rest arrives through `paint` as time advances. Each test starts with a new stream and
 * a cleared `paint`, so ids can be reused.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import {
  createSmoothTextStream,
  type SmoothTextStream,
  STREAM_TEXT_MOTION,
  turnHasBufferedText,
} from "./smooth-text.ts";

const { batch, speed } = STREAM_TEXT_MOTION;
const interval = 300 / speed;
/**
 * Three emoji with joiners between them: one character to a reader, eight code units in the
 * string. A batch counted in code units would cut it apart.
 */
const family = "👨‍👩‍👧";
const paint = vi.fn();
let stream: SmoothTextStream;

beforeEach(() => {
  // Clock and frames are faked together, so nothing is painted until a test advances the time.
  vi.useFakeTimers({ toFake: ["performance", "requestAnimationFrame", "cancelAnimationFrame"] });
  paint.mockClear();
  stream = createSmoothTextStream(paint);
});
afterEach(() => {
  vi.useRealTimers();
  document.documentElement.removeAttribute("data-reduce-motion");
});

test("a growing text appears in batches of whole characters", () => {
  const text = family.repeat(batch + 2);
  expect(stream.text("a", text, false)).toBe("");
  vi.advanceTimersByTime(270);
  expect(paint).not.toHaveBeenCalled();
  // Past 300 ms in total, with room for the next frame, the first batch is out and two characters
  // still wait.
  vi.advanceTimersByTime(32);
  expect(paint.mock.lastCall).toEqual(["a", family.repeat(batch), false]);
  expect(stream.pending("a")).toBe(true);

  stream.text("a", text, true);
  vi.advanceTimersByTime(interval + 32);
  expect(paint.mock.lastCall).toEqual(["a", text, true]);
  expect(paint).toHaveBeenCalledTimes(2);
  // An incomplete text that comes after the end doesn't take back what is shown.
  expect(stream.text("a", "late", false)).toBe(text);
});

test("a long text that has arrived is read soon after", () => {
  stream.text("a", "x", false);
  // All but one of the 30,000 characters come with the end, and none may still be waiting 3.5
  // seconds later.
  stream.text("a", "x".repeat(30_000), true);
  vi.advanceTimersByTime(3_500);
  expect(stream.pending("a")).toBe(false);
});

test("text that is complete on arrival is never paced", () => {
  expect(stream.text("a", "whole", true)).toBe("whole");
  // Nothing was paced before, so this starts like a new text, with nothing shown yet.
  expect(stream.text("a", "wh", false)).toBe("");
});

test("a changed beginning shows the text whole and counts once as a revision", () => {
  stream.text("a", "one two", false);
  vi.advanceTimersByTime(400);
  expect(stream.text("a", "one two three", false)).toBe("one two");
  expect(stream.revised("a")).toBe(false);
  expect(stream.text("a", "two three", true)).toBe("two three");
  // Asking clears the answer, so a caller gets each revision once.
  expect([stream.revised("a"), stream.revised("a")]).toEqual([true, false]);
  // The text had already ended, so even words added at its end count as a revision and show at
  // once.
  expect(stream.text("a", "two three four", true)).toBe("two three four");
  expect(stream.revised("a")).toBe(true);
});

test("a frozen text stands still until it resumes", () => {
  stream.text("a", "word ".repeat(batch), false);
  vi.advanceTimersByTime(300);
  // The second call finds the text frozen already, and a frozen text can't be settled either.
  expect([stream.freeze("a", ""), stream.freeze("a", ""), stream.settle("a")]).toEqual([true, false, false]);
  const shown = stream.text("a", "other", false);
  vi.advanceTimersByTime(1_000);
  expect(stream.text("a", "other", true)).toBe(shown);
  expect(stream.pending("a")).toBe(false);
  expect([stream.resume("a"), stream.resume("a")]).toEqual([true, false]);
  vi.advanceTimersByTime(5_000);
  // What was passed in while the text was frozen is dropped: it goes on with the words it had
  // before, not with "other".
  expect(paint.mock.lastCall![1]).toBe("word ".repeat(batch));
  // For an id without any text, the second argument is what stays on show.
  stream.freeze("b", "kept");
  expect(stream.text("b", "more", false)).toBe("kept");
});

test("a text that had ended grows on from what is shown of it", () => {
  stream.text("a", "one two th", true);
  // Goes back to the last whole word, so "three" is paced as new text although "th" had been
  // shown. Without this call, growth after the end would count as a revision.
  stream.reopen("a", "one two ");
  expect(stream.text("a", "one two three", false)).toBe("one two ");
  vi.advanceTimersByTime(400);
  expect(paint.mock.lastCall).toEqual(["a", "one two three", false]);
});

test("a settled text and one without motion show whole, another session starts anew", () => {
  // Settling works before any text has come, and from then on even an incomplete text shows whole.
  expect([stream.settle("a"), stream.settle("a")]).toEqual([true, false]);
  expect(stream.text("a", "now", false)).toBe("now");
  stream.session("other");
  expect(stream.text("a", "now", false)).toBe("");
  document.documentElement.setAttribute("data-reduce-motion", "");
  expect(stream.text("a", "now", false)).toBe("now");
});

test("a turn has buffered text while one of its streams or segments is pending", () => {
  stream.text("stream:s", "answer", false);
  // The stream's key is the turn's `streamId` with "stream:" before it.
  expect(turnHasBufferedText(stream, [{ streamId: "s" }], [])).toBe(true);
  expect(turnHasBufferedText(stream, [{ streamId: "other" }], [])).toBe(false);
  // This segment was never passed to the stream. It counts as pending because it is still
  // streaming and has text that hasn't been shown.
  const segment = { id: "e", kind: "assistant_segment", text: "more to come", status: "streaming" } as const;
  expect(turnHasBufferedText(stream, [], [segment])).toBe(true);
});
