/*
 * Checks how the store of sent prompts follows the host. Each test starts from one prompt,
 * "submission-1", whose message has the id "sent". The first group feeds queue snapshots to
 * reconcileQueue and reads two results: forSession for what is under way, and values for what the
 * conversation shows. The later tests change the same prompt through markStatus, bindTurn, rekey
 * and deleteByMessageIds.
 */
import { beforeEach, describe, expect, it } from "vitest";
import type { SessionSubmissionSnapshot } from "../../../shared/session/queue/submission.ts";
import type { SessionMessage } from "../../../shared/session/session.ts";
import { queue, sessionId, submission } from "../session-records.fixture.ts";
import { PendingSubmissionStore } from "./pending-submissions.ts";

const message = (id: string): SessionMessage => ({ id, role: "user", title: "You", content: "", timestampLabel: "" });

/**
 * Renewed for each test because the store also remembers queue revisions: after one test's
 * revision 3, another's revision 1 would be ignored.
 */
let store: PendingSubmissionStore;
beforeEach(() => {
  store = new PendingSubmissionStore();
  // No status is given, so the prompt starts as "queued": under way, but not among the shown
  // messages.
  store.set("submission-1", sessionId, message("sent"), "token");
});

describe("reconciling with the host's queue", () => {
  const started = { operationId: "operation-1", turnMessageId: "turn-a" };

  // A paused prompt is stored as "queued", and so hidden, only while it has neither id. With a
  // turn it stays "paused" and shows. An end without a turn removes the entry, and a cancellation
  // removes it even with one.
  it.each<[string, Partial<SessionSubmissionSnapshot>, { pending: string[]; shown: string[] }]>([
    ["a running prompt", { status: "running", ...started }, { pending: ["running"], shown: ["turn-a"] }],
    ["one paused before it began", { status: "paused" }, { pending: ["queued"], shown: [] }],
    ["one paused at work", { status: "paused", turnMessageId: "turn-a" }, { pending: ["paused"], shown: ["turn-a"] }],
    ["a completed turn", { status: "completed", ...started }, { pending: [], shown: ["turn-a"] }],
    ["a failure before any turn", { status: "failed" }, { pending: [], shown: [] }],
    ["a cancelled turn", { status: "cancelled", ...started }, { pending: [], shown: [] }],
  ])("follows %s", (_, changes, { pending, shown }) => {
    store.reconcileQueue(queue(1, submission(changes)));
    expect(store.forSession(sessionId).map(({ status }) => status)).toEqual(pending);
    // The id is "turn-a" and no longer "sent", because reconciling puts the host's turn id on the
    // message.
    expect(store.values().map(({ id }) => id)).toEqual(shown);
  });

  it("takes an equal revision again but no older one, and leaves alone what the queue doesn't list", () => {
    store.reconcileQueue(queue(2));
    store.reconcileQueue(queue(2, submission({ status: "running", displayPrompt: "Shown" })));
    // Revision 1 is below the held 2, so it is dropped before its items are read. Taken up, it
    // would delete the prompt and leave the last list empty.
    store.reconcileQueue(queue(1, submission({ status: "cancelled" })));
    store.reconcileQueue(queue(3));
    // The id stays "sent" as no turn id came with the update, while the display prompt has
    // replaced the content.
    expect(store.values(sessionId)).toEqual([{ ...message("sent"), content: "Shown" }]);
  });
});

it("keeps an end, but takes up a cancelled prompt again", () => {
  store.markStatus("submission-1", "cancelled");
  // Only "completed" and "failed" block a later status, so "running" overwrites "cancelled" here
  // but not "completed" below.
  store.markStatus("submission-1", "running");
  expect(store.forSession(sessionId)).toHaveLength(1);
  store.markStatus("submission-1", "completed");
  store.markStatus("submission-1", "running");
  expect(store.forSession(sessionId)).toHaveLength(0);
});

it("follows a prompt to the host's ids until the session holds its message", () => {
  // The prompt belongs to another session than "session-2", so the binding does nothing and the id
  // remains "sent".
  store.bindTurn("submission-1", "session-2", "turn-b");
  expect(store.get("submission-1")?.id).toBe("sent");
  // The entry moves to the new key with its message and token, so later calls must use
  // "submission-9".
  store.rekey("submission-1", "submission-9");
  store.bindTurn("submission-9", sessionId, "turn-a");
  expect([store.get("submission-1"), store.get("submission-9")?.id]).toEqual([null, "turn-a"]);
  expect(store.token("submission-9")).toBe("token");
  // Matches the message's id, not the submission's, and so finds the prompt only because bindTurn
  // has set "turn-a".
  store.deleteByMessageIds(new Set(["turn-a"]));
  expect(store.get("submission-9")).toBeNull();
});
