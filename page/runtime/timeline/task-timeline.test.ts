/*
 * Checks how the raw entries of a timeline become the ones a turn shows. First the latest revision
 * of each id is picked, then a turn's entries are filtered, folded and ordered, and last the one
 * entry at work is found. The entries come from builders, with ids made from kind and sequence, so
 * most expectations are plain lists of ids.
 */
import { describe, expect, it, test } from "vitest";
import { taskChain, turnMessageId } from "../session-records.fixture.ts";
import { projectLatestById, projectTaskTimeline, resolveVisibleActiveEntry } from "./task-timeline.ts";
import { answer, toolEntry } from "./timeline-records.fixture.ts";

const ended = taskChain({ state: "completed" });
const live = taskChain();
const running = (sequence: number) => toolEntry({ sequence, status: "running" });

/**
 * Only the middle segment has a message id, so it is the one left when an ordinary answer is
 * folded.
 */
const segments = [answer(1, "I look."), answer(2, "Done.", { messageId: "message-1" }), answer(3, "Bye.")];
const ids = (entries: readonly { id: string }[]) => entries.map(({ id }) => id);

test("the latest revision of an entry counts, and of equal ones the later", () => {
  const older = toolEntry({ sequence: 2, revision: 2, title: "older" });
  // The last item has the lower revision 1 and loses although it comes later; between the two of
  // revision 2, the later wins.
  const entries = [older, answer(1, "first"), { ...older, title: "newest" }, { ...older, revision: 1 }];
  expect(projectLatestById(entries).map(({ title, text }) => title ?? text)).toEqual(["first", "newest"]);
});

describe("a turn's entries", () => {
  // A single running entry moves to the end, so "tool:1" comes after "tool:2". With two running,
  // neither moves and the sequence decides.
  it.each([
    ["fold an ordinary answer into its stored message", segments, false, ["assistant:2"]],
    ["keep every segment among steering messages", segments, true, ids(segments)],
    [
      "keep every segment around the work of tools",
      [...segments, toolEntry({ sequence: 4 })],
      false,
      [...ids(segments), "tool:4"],
    ],
    ["leave out blank segments", [answer(1, " "), toolEntry({ sequence: 2 })], false, ["tool:2"]],
    ["end with the one at work", [running(1), toolEntry({ sequence: 2 })], false, ["tool:2", "tool:1"]],
    [
      "stay in order while several are at work",
      [running(1), running(2), segments[2]!],
      false,
      ["tool:1", "tool:2", "assistant:3"],
    ],
  ])("%s", (_, entries, preserveAssistantSegments, expected) => {
    const projection = projectTaskTimeline(entries, null, { turnMessageId, preserveAssistantSegments });
    expect(ids(projection.entries)).toEqual(expected);
    expect(projection.legacyFallback).toBe(false);
  });

  it("are missing in an older turn", () => {
    // The only entry belongs to "turn-2", so the turn asked for has none, and the flag tells the
    // caller to fall back on legacy entries.
    const projection = projectTaskTimeline([toolEntry({ turnMessageId: "turn-2" })], null, { turnMessageId });
    expect(projection).toEqual({ entries: [], legacyFallback: true });
  });
});

// An entry may still say "running" after its task has ended or without a task chain; neither makes
// it active. Two at work give no single answer, so the result is undefined.
test.each([
  ["the only one at work", [running(1), toolEntry({ sequence: 2 })], live, "tool:1"],
  ["none of several", [running(1), running(2)], live, undefined],
  ["none after the end of the task", [running(1)], ended, undefined],
  ["none without a turn", [running(1)], null, undefined],
])("the active entry is %s", (_, entries, chain, expected) => {
  expect(resolveVisibleActiveEntry(entries, chain)?.id).toBe(expected);
});
