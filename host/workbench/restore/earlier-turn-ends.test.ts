/*
 * Checks how the end of a turn is derived from the traces in an older thread: its replies, its
 * task timeline and its queue. Each row supplies these for a single prompt with the id `turn`, and
 * the result must map that id to the expected end.
 */
import { expect, test } from "vitest";
import { failureBlock } from "../../../shared/session/message-block.ts";
import type { TaskTimelineEntry } from "../../../shared/session/progress/task-timeline.ts";
import type { SessionQueueSnapshot } from "../../../shared/session/queue/submission.ts";
import type { Session } from "../../../shared/session/session.ts";
import { stoppedNoteTitle } from "../../../shared/session/stopped-note.ts";
import { createMessage } from "../../core/records/session-message.ts";
import { earlierTurnEnds } from "./earlier-turn-ends.ts";

const cutOff = createMessage("system", "Provider continuation paused", "", [failureBlock({ code: "limited" })]);
const answer = createMessage("assistant", "Corvanta", "Here it is.");

// The order of replies matters: a failure followed by an answer is completed, a failure alone is
// failed. The stopped note outranks an answer, and in the last row the queue's status outranks a
// failure.
test.each([
  ["completed", [answer]],
  ["completed", [cutOff, answer]],
  ["failed", [cutOff]],
  ["stopped", [answer, createMessage("system", stoppedNoteTitle, "")]],
  ["cancelled", [], { taskTimeline: [{ turnMessageId: "turn", status: "rejected" } as TaskTimelineEntry] }],
  ["paused", [cutOff], {}, "paused"],
] as const)("a thread of an earlier release has a turn that %s", (end, replies, more = {}, status = undefined) => {
  const prompt = { ...createMessage("user", "You", "Write it"), id: "turn" };
  const session = { messages: [prompt, ...replies], ...more } as Partial<Session> as Session;
  // Without a status the queue is empty, so the replies or the timeline decide.
  const queue = { items: status ? [{ turnMessageId: "turn", status }] : [] } as unknown as SessionQueueSnapshot;
  expect(earlierTurnEnds(session, queue)).toEqual({ turn: end });
});
