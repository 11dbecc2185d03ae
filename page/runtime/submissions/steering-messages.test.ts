/*
 * Checks how steering prompts become messages inside a turn. The first test covers which prompts
 * are projected, their order and the message built from each; the second joins the queue's
 * steering with prompts that the page has sent but the queue doesn't hold yet.
 */
import { expect, it } from "vitest";
import type { SessionSubmissionSnapshot } from "../../../shared/session/queue/submission.ts";
import { moment, sessionId, submission } from "../session-records.fixture.ts";
import { messageTimeLabel } from "../time-labels.ts";
import { projectSteeringMessages, steeringMessagesForSession } from "./steering-messages.ts";

/**
 * The changes are spread last and so can override "completed", a status in which steering keeps
 * its place.
 */
const steer = (submissionId: string, afterSequence: number, second: number, changes = {}): SessionSubmissionSnapshot =>
  submission({
    submissionId,
    steeringMessage: { turnMessageId: "turn-a", afterSequence, submittedAt: moment(second) },
    status: "completed",
    ...changes,
  });

it("orders steering by its place in the turn and then by time", () => {
  // "a" and "b" share sequence 1, so their times decide, 5 before 9. "c" has the earliest time but
  // sequence 3 and comes last. The failed prompt and the one without a steering message drop out.
  const items = [
    steer("c", 3, 0),
    steer("b", 1, 9),
    steer("a", 1, 5),
    steer("x", 0, 0, { status: "failed" }),
    submission(),
  ];
  expect(projectSteeringMessages(items).map(({ message }) => message.id)).toEqual([
    "steering-a",
    "steering-b",
    "steering-c",
  ]);
  expect(projectSteeringMessages([steer("a", 1, 5)]).map(({ message }) => message)).toEqual([
    {
      id: "steering-a",
      role: "user",
      title: "You",
      content: "Run the tests",
      timestampLabel: messageTimeLabel(moment(5)),
    },
  ]);
});

it("adds steering that is still on its way, once", () => {
  const [queued] = steeringMessagesForSession(sessionId, [steer("a", 1, 5)], []);
  const sent = (submissionId: string, session = sessionId) => ({
    ...queued!,
    sessionId: session,
    submissionId,
    message: { ...queued!.message, id: `steering-${submissionId}` },
  });
  // "a" is already queued under the id "steering-a" and isn't added twice, "b" is appended, and
  // "c" belongs to another session.
  const shown = steeringMessagesForSession(
    sessionId,
    [steer("a", 1, 5)],
    [sent("a"), sent("b"), sent("c", "session-2")],
  );
  expect(shown.map(({ message }) => message.id)).toEqual(["steering-a", "steering-b"]);
  expect(steeringMessagesForSession(null, [steer("a", 1, 5)], [sent("b")])).toEqual([]);
});
