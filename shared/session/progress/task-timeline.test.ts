/*
 * Checks how the segments of an ordinary answer fold into one and how a stored value becomes a
 * valid entry or null. Both groups start from the same valid entry and change only the members
 * that a case is about. The fold cases compare the ids left over, in input order.
 */
import { expect, test } from "vitest";
import {
  collapseOrdinaryAssistantTimelineSegments,
  MAX_LABEL_LENGTH,
  normalizeEntry,
  type TaskTimelineEntry,
} from "./task-timeline.ts";

const time = "2026-01-01T00:00:00.000Z";

/**
 * Without overrides the entry has no `messageId`, so it counts as not linked.
 */
function entry(id: string, members: Partial<TaskTimelineEntry> = {}): TaskTimelineEntry {
  return {
    id,
    turnMessageId: "turn",
    sequence: 1,
    revision: 1,
    kind: "assistant_segment",
    status: "completed",
    createdAt: time,
    updatedAt: time,
    visibility: "user",
    text: id,
    ...members,
  };
}

const linked = { messageId: "message" };

// In the last row "a" gives way to the linked "b", while "x" and "y" both stay because their turn
// has no linked segment.
test.each([
  ["an ordinary answer to its last linked segment", [entry("a", linked), entry("b", linked), entry("c")], ["b"]],
  ["nothing while no segment is linked", [entry("a"), entry("b")], ["a", "b"]],
  [
    "nothing around a tool event",
    [entry("a"), entry("t", { kind: "tool_event" }), entry("b", linked)],
    ["a", "t", "b"],
  ],
  ["nothing beside a cancelled segment", [entry("a", { status: "cancelled" }), entry("b", linked)], ["a", "b"]],
  [
    "each turn by itself",
    [entry("a"), entry("x", { turnMessageId: "other" }), entry("b", linked), entry("y", { turnMessageId: "other" })],
    ["x", "b", "y"],
  ],
])("folds %s", (_, entries, expected) => {
  expect(collapseOrdinaryAssistantTimelineSegments(entries).map(({ id }) => id)).toEqual(expected);
});

test("folds only the named turn, to the preferred segment, and not at all while that one is not linked", () => {
  const other = { turnMessageId: "other" };
  const entries = [entry("a", linked), entry("b", linked), entry("x", other), entry("y", { ...other, ...linked })];
  const ids = (preferred: string) =>
    collapseOrdinaryAssistantTimelineSegments(entries, "turn", preferred).map(({ id }) => id);
  expect(ids("a")).toEqual(["a", "x", "y"]);
  // "x" is found but not linked, and the search does not fall back to the linked "y".
  expect(collapseOrdinaryAssistantTimelineSegments(entries, "other", "x")).toEqual(entries);
});

// In the last row the empty `toolRef` and the `approvalRef` without a kind both count as absent,
// so nothing is left to show.
test.each([
  ["another visibility", { visibility: "debug" }],
  ["an unknown kind", { kind: "note" }],
  ["a sequence below 1", { sequence: 0 }],
  ["no time", { updatedAt: "" }],
  ["no content", { text: "", toolRef: {}, approvalRef: { approvalId: "a" } }],
])("refuses a stored entry with %s", (_, members) => {
  expect(normalizeEntry({ ...entry("a"), ...members })).toBeNull();
});

test("a stored entry keeps only known members, cut to their limits", () => {
  const stored = {
    ...entry(" a "),
    extra: 1,
    title: "",
    legacyProjection: false,
    toolRef: { name: "read_file", target: "x".repeat(MAX_LABEL_LENGTH + 1), secret: "s" },
  };
  // The strict comparison also fails on a member that is present but undefined, such as the empty
  // title.
  expect(normalizeEntry(stored)).toStrictEqual({
    ...entry("a", { text: " a " }),
    toolRef: { name: "read_file", target: "x".repeat(MAX_LABEL_LENGTH) },
  });
});
