/*
 * Checks the timeline store as a value: each test builds one, applies a change and compares the
 * answer with the store before it. Refused changes are compared by identity, since callers rely on
 * getting the very same object back. The first half covers upserts, with sequences, revisions and
 * the entry limit; the second half follows a streamed answer from its first piece to its
 * completion or cancellation.
 */
import { expect, test } from "vitest";
import { TASK_TIMELINE_MAX_ENTRIES } from "../../../shared/session/progress/task-timeline.ts";
import {
  appendAssistantTimelineDelta,
  createTaskTimelineStore,
  type TaskTimelineEntryInput,
  type TaskTimelineStore,
  upsertTaskTimelineEntry,
} from "./timeline-store.ts";

const tool = (id: string, members: TaskTimelineEntryInput = {}): TaskTimelineEntryInput => ({
  id,
  turnMessageId: "turn",
  kind: "tool_event",
  status: "running",
  title: id,
  ...members,
});

/**
 * Feeds the inputs one after another through the upsert, so that sequences and revisions arise by
 * the store's own counting and need not be written out.
 */
const stored = (...inputs: TaskTimelineEntryInput[]) =>
  inputs.reduce<TaskTimelineStore>((store, input) => upsertTaskTimelineEntry(store, input), createTaskTimelineStore());

const answer = { streamId: "s", turnMessageId: "turn", phase: "answer", textDelta: "", done: false } as const;

test("an update keeps the place, the age and what it does not name, and raises the revision", () => {
  const before = stored(tool("a", { now: "2026-01-01T00:00:00.000Z", detail: "first" }), tool("b"));
  // A title that is present but undefined counts as not named, so the stored "a" has to survive
  // the merge. The later `now` may move just updatedAt, while createdAt stays with the first day.
  const later = tool("a", { status: "completed", title: undefined, text: "done", now: "2026-01-02T00:00:00.000Z" });
  expect(upsertTaskTimelineEntry(before, later).entries).toMatchObject([
    {
      id: "a",
      sequence: 1,
      revision: 2,
      status: "completed",
      title: "a",
      detail: "first",
      text: "done",
      createdAt: "2026-01-01T00:00:00.000Z",
      updatedAt: "2026-01-02T00:00:00.000Z",
    },
    { id: "b", sequence: 2, revision: 1 },
  ]);
});

// The stored entry has revision 1 and the turn "turn". Naming revision 1 again is therefore stale,
// and naming another turn is a clash even though the id fits. The last two cases pass those checks
// and are refused when the merged entry is validated.
test.each([
  ["a stale revision", tool("a", { revision: 1 })],
  ["an id of another turn", tool("a", { turnMessageId: "other" })],
  ["no id to derive", tool("", {})],
  ["an unknown status", tool("a", { status: "odd" as "running" })],
  ["no content", tool("a", { title: "" })],
])("a change with %s answers the very same store", (_, input) => {
  const store = stored(tool("a"));
  expect(upsertTaskTimelineEntry(store, input)).toBe(store);
});

test("sequences of a turn go on after a restart", () => {
  const before = stored(tool("a"), tool("b"), tool("x", { turnMessageId: "other" }));
  // The torn entry stands for a damaged record and must be dropped without harming the others.
  // Counting is per turn: "turn" has used 1 and 2, so "c" gets 3 although "x" of the other turn
  // comes last with 1.
  const restarted = createTaskTimelineStore([...before.entries, { id: "torn" }]);
  const after = upsertTaskTimelineEntry(restarted, tool("c"));
  expect(after.entries.map(({ id, sequence }) => [id, sequence])).toEqual([
    ["a", 1],
    ["b", 2],
    ["x", 1],
    ["c", 3],
  ]);
});

test("at the limit the current turn stays whole and the oldest entries of the others go", () => {
  // Each old entry comes from a store of its own, which is cheaper than growing one store entry by
  // entry.
  const many = Array.from({ length: TASK_TIMELINE_MAX_ENTRIES - 1 }, (_, index) => ({
    ...stored(tool(`old-${index}`, { turnMessageId: "old" })).entries[0],
  }));
  const full = createTaskTimelineStore([stored(tool("first")).entries[0], ...many]);
  // The store is exactly full, so one more entry makes one too many. "first" is the oldest but
  // shares its turn with "second" and stays; "old-0" is the oldest of the other turn and goes.
  const ids = upsertTaskTimelineEntry(full, tool("second")).entries.map(({ id }) => id);
  expect(ids).toHaveLength(TASK_TIMELINE_MAX_ENTRIES);
  expect([ids[0], ids[1], ids.at(-1)]).toEqual(["first", "old-1", "second"]);
});

// An offset says where the piece begins in the whole text: "lo world" at 3 keeps "Hel" and gives
// "Hello world". An offset of 99 lies past the five stored characters, and the piece is simply
// appended.
test.each([
  ["the next piece", { textDelta: " world" }, "Hello world"],
  ["a piece that overlaps", { textDelta: "lo world", textOffset: 3 }, "Hello world"],
  ["a piece beyond the end", { textDelta: "!", textOffset: 99 }, "Hello!"],
])("an answer grows by %s", (_, delta, text) => {
  const store = appendAssistantTimelineDelta(createTaskTimelineStore(), { ...answer, textDelta: "Hello" });
  const { entries } = appendAssistantTimelineDelta(store, { ...answer, ...delta });
  expect(entries).toMatchObject([{ id: "assistant:s", status: "streaming", text }]);
});

test("a streamed answer is linked by its last delta, and a linked one is not given up any more", () => {
  const streaming = appendAssistantTimelineDelta(createTaskTimelineStore(), { ...answer, textDelta: "Hello" });
  // "ell" at offset 1 is already part of "Hello", so a piece sent twice changes nothing.
  const repeated = { ...answer, textDelta: "ell", textOffset: 1 };
  expect(appendAssistantTimelineDelta(streaming, repeated)).toBe(streaming);
  expect(appendAssistantTimelineDelta(streaming, { ...answer, phase: "reasoning", textDelta: "?" })).toBe(streaming);

  const discarded = { ...answer, done: true, discarded: true };
  const cancelled = appendAssistantTimelineDelta(streaming, discarded);
  expect(cancelled.entries).toMatchObject([{ status: "cancelled", text: "Hello", revision: 2 }]);
  // Discarding a second time must not raise the revision again, otherwise the repeat would count
  // as a change.
  expect(appendAssistantTimelineDelta(cancelled, discarded)).toBe(cancelled);

  // This starts again from `streaming`, which the cancellation above has left as it was. The
  // closing delta brings no text, just the message id, and the text so far is kept.
  const linked = appendAssistantTimelineDelta(streaming, { ...answer, done: true, messageId: "message" });
  expect(linked.entries).toMatchObject([{ status: "completed", text: "Hello", messageId: "message" }]);
  expect(appendAssistantTimelineDelta(linked, discarded)).toBe(linked);
});
