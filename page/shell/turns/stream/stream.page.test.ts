/*
 * Checks how streamed answers and galleries end up in the page's state. The stream tests send
 * events through handleRuntimeEvent, so the intake's handling of repeats and of other sessions is
 * tested along with the joining of text; the gallery test calls withGallery directly. Each stream
 * test opens its own composer and gets a push function bound to that session.
 */
import { expect, test } from "vitest";
import type { AssistantDelta } from "../../../../shared/session/progress/runtime-event.ts";
import type { TaskTimelineEntry } from "../../../../shared/session/progress/task-timeline.ts";
import type { SessionMessage } from "../../../../shared/session/session.ts";
import { openComposer } from "../../../composer/composer.fixture.ts";
import { event, moment } from "../../../runtime/session-records.fixture.ts";
import { state } from "../../state.ts";
import { handleRuntimeEvent } from "../event-intake.ts";
import { withGallery } from "./galleries.ts";

/**
 * The id decides the role: turn-1 becomes a user message, a and image-gallery-g become the
 * assistant's.
 */
const message = (id: string): SessionMessage => ({
  id,
  role: id.startsWith("turn") ? "user" : "assistant",
  title: "",
  content: id,
  timestampLabel: "",
});

function openStream() {
  const sessionId = openComposer();
  state.session = { ...state.session!, messages: [message("turn-1")] };
  return (sequence: number, delta: Partial<AssistantDelta>, changes = {}) => {
    const assistantDelta = {
      streamId: "s",
      turnMessageId: "turn-1",
      phase: "answer",
      textDelta: "",
      done: false,
      ...delta,
    } as const;
    // The changes are spread last, so a test can replace the session id or add a timeline entry.
    handleRuntimeEvent(event(sequence, { type: "assistant_delta", sessionId, assistantDelta, ...changes }));
  };
}

test("a stream takes each piece once: not a repeat, not an overlap, not another thread's", () => {
  const push = openStream();
  push(1, { textDelta: "ab" });
  push(1, { textDelta: "ab" });
  // At offset 1, bcd overlaps ab by its b and yields abcd; g at offset 6 lies beyond those four
  // characters and is joined without filling the gap.
  push(2, { textDelta: "bcd", textOffset: 1 });
  push(3, { textDelta: "x" }, { sessionId: "other" });
  push(4, { textDelta: "g", textOffset: 6 });
  expect(state.streamingAnswers.s?.text).toBe("abcdg");
  // The answer was interrupted, and goes on.
  push(5, { textDelta: "abcd", textOffset: 0, replaces: true });
  push(6, { textDelta: "ef", textOffset: 4 });
  expect(state.streamingAnswers.s?.text).toBe("abcdef");
});

test.each([
  [undefined, "cancelled"],
  ["stored", "streaming"],
])("a discarded stream whose segment has the message %s leaves it %s", (messageId, status) => {
  const push = openStream();
  const timelineEntry: TaskTimelineEntry = {
    id: "assistant:s",
    turnMessageId: "turn-1",
    sequence: 1,
    revision: 1,
    kind: "assistant_segment",
    status: "streaming",
    createdAt: moment(0),
    updatedAt: moment(0),
    visibility: "user",
    text: "ab",
    messageId,
  };
  push(1, { textDelta: "ab" }, { timelineEntry });
  push(2, { discarded: true });
  expect([state.streamingAnswers, state.session?.taskTimeline?.[0]?.status]).toEqual([{}, status]);
  // The stream is gone by now, yet withdrawing still removes its segment, whether it has a message
  // or not.
  push(3, { discarded: true, withdrawn: true });
  expect(state.session?.taskTimeline).toEqual([]);
});

// The rows cover a new gallery, one already in its place, one behind the next turn, one ahead of
// its own turn and one whose turn is missing.
test.each([
  ["turn-1 a turn-2", "turn-1 a image-gallery-g turn-2"],
  ["turn-1 image-gallery-g a turn-2", "turn-1 image-gallery-g a turn-2"],
  ["turn-1 a turn-2 image-gallery-g", "turn-1 a image-gallery-g turn-2"],
  ["image-gallery-g turn-1 a", "turn-1 a image-gallery-g"],
  ["turn-0 a", "turn-0 a image-gallery-g"],
])("the first turn's gallery in %j", (before, after) => {
  const gallery = { turnMessageId: "turn-1", galleryId: "g", content: "", items: [] };
  const placed = withGallery(before.split(" ").map(message), gallery, "turn-1");
  expect(placed.map(({ id }) => id).join(" ")).toBe(after);
});
