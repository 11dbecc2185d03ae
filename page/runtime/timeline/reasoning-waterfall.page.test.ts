/*
 * Runs the waterfall on a real document: rendering gives an element, the test mounts it, and a
 * patch then changes its text in place. A patch needs exactly one mounted place for its stream and
 * otherwise returns false without touching the page. The waterfall is shared by the tests, so its
 * views and the page are cleared after each.
 */
import { afterEach, expect, test } from "vitest";
import { createExpertTaskWaterfall, type ReasoningSegment } from "./reasoning-waterfall.ts";

const waterfall = createExpertTaskWaterfall(document);
const segment = (changes: Partial<ReasoningSegment> = {}): ReasoningSegment => ({
  sessionId: "session-1",
  turnMessageId: "turn-1",
  streams: [{ streamId: "stream-1", text: "First I look.", done: false }],
  status: "active",
  ...changes,
});
/**
 * Rendering doesn't mount anything; appending here is what lets a later patch find the element.
 */
const show = (changes?: Partial<ReasoningSegment>) => {
  const element = waterfall.render(segment(changes));
  if (element) document.body.append(element);
  return element;
};

afterEach(() => {
  waterfall.reset();
  document.body.replaceChildren();
});

test("a segment's element keeps its id from render to render, and each segment has its own", () => {
  const first = show();
  // The second element is not mounted. It is a new node, but takes its id from the view remembered
  // for the same session, turn and segment.
  const again = waterfall.render(segment());
  const steered = show({ segmentId: "steering-1" });
  expect(again).not.toBe(first);
  expect(again?.dataset.expertWaterfallId).toBe(first?.dataset.expertWaterfallId);
  expect(steered?.dataset.expertWaterfallId).not.toBe(first?.dataset.expertWaterfallId);
});

test("a running stream grows in place beside the finished ones", () => {
  const done = { streamId: "stream-0", text: "I **know** this.", done: true };
  const element = show({ streams: [done, ...segment().streams] });
  expect(waterfall.patchStream("stream-1", "First I look. Then I write.")).toBe(true);
  // The markdown marks are gone, and textContent puts no break between the two paragraphs.
  expect(element?.textContent).toBe("I know this.First I look. Then I write.");
  expect(waterfall.patchStream("stream-0", "Changed")).toBe(false);
});

// In the last case the render has no streams and shows nothing, but it still makes "session-2" the
// current session, so the mounted stream no longer qualifies.
test.each([
  ["of an unknown place", () => waterfall.render(segment())],
  ["in two places", () => document.body.append(show()!.cloneNode(true))],
  ["of two segments", () => [show(), show({ segmentId: "steering-1" })]],
  ["named twice in one segment", () => show({ streams: [...segment().streams, ...segment().streams] })],
  ["of another session", () => [show(), waterfall.render(segment({ sessionId: "session-2", streams: [] }))]],
])("a stream %s is left to the next render", (_, prepare) => {
  prepare();
  const before = document.body.textContent;
  expect(waterfall.patchStream("stream-1", "More")).toBe(false);
  expect(document.body.textContent).toBe(before);
});

test("what has no reasoning any more leaves the page at once", () => {
  show();
  // Blank text counts as no reasoning, so the mounted element is removed too.
  expect(show({ streams: [{ streamId: "stream-1", text: " ", done: true }] })).toBeUndefined();
  expect(document.body.children).toHaveLength(0);

  show();
  const kept = show({ turnMessageId: "turn-2" });
  waterfall.retain("session-1", ["turn-2"]);
  expect([...document.body.children]).toEqual([kept]);
  // The turn is listed, but its view belongs to another session, and that is enough to drop it.
  waterfall.retain("session-2", ["turn-2"]);
  expect(document.body.children).toHaveLength(0);
});
