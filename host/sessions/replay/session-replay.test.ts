/*
 * Checks how a session's log is replayed into state, into a retained tool result and into the
 * context history, by building small events and comparing the answers. The event helper numbers
 * events from one shared counter, so they stand in the log in the order of their creation unless a
 * test sets the sequence itself. The count of appliedEvents tells events with an effect from those
 * passed over. The checkpoint tests share one base checkpoint and vary single members of it.
 */
import { expect, test } from "vitest";
import { createProviderContinuationCheckpoint, turnOfPrompt } from "../../agent/checkpoints/continuation-checkpoint.ts";
import { replayContextItems } from "../../context/history/context-replay.ts";
import type { SessionEvent } from "../../core/session-log/session-event.ts";
import { replaySessionEvents } from "./session-replay.ts";
import { readRetainedToolResult } from "./tool-loop-replay.ts";

const at = "2026-01-01T00:00:00.000Z";
let sequence = 0;

/**
 * The id doubles as the mutation id and the counter makes it unique, so two events count as
 * repeats only when a test says so through change, which is spread last to win.
 */
function event(type: string, payload: Record<string, unknown>, change: Partial<SessionEvent> = {}): SessionEvent {
  sequence += 1;
  const id = `${type}-${sequence}`;
  return { schemaVersion: 1, eventId: id, mutationId: id, sessionId: "a", type, at, payload, sequence, ...change };
}

const replay = (...events: SessionEvent[]) => replaySessionEvents(events, "a");

const message = { messageId: "m1", role: "user", title: "You", content: "Hello", timestampLabel: "", blocks: [] };
const step = { id: "s1", title: "Read", detail: "", timestampLabel: "10:00", kind: "command", status: "active" };

// The events arrive as 1002, 1001 and 1003. Replay sorts them, so Hello is stored first and Edited
// takes its place under the id m1. Again shares the mutation id of Edited and is passed over,
// which leaves two effects. The empty timestampLabel becomes the time of the event.
test("events apply once, in the order of their numbers, and a later replay goes on from there", () => {
  const second = event("message.user", { ...message, content: "Edited" }, { sequence: 1002 });
  const first = event("message.user", message, { sequence: 1001 });
  const repeated = event("message.user", { ...message, content: "Again" }, { mutationId: second.mutationId });
  const unknown = event("note", {});
  const foreign = event("message.user", message, { sessionId: "b" });
  const events = [second, first, { ...repeated, sequence: 1003 }, unknown, foreign];
  const seen: string[] = [];
  const { state, appliedEvents } = replaySessionEvents(events, "a", { onEvent: ({ eventId }) => seen.push(eventId) });
  expect(state.messages).toEqual([
    { id: "m1", role: "user", title: "You", content: "Edited", timestampLabel: at, blocks: [] },
  ]);
  expect(seen).toEqual([first.eventId, second.eventId]);
  expect(appliedEvents).toBe(2);
  // A type without a reducer has no effect, yet its id is kept so that a later replay skips it.
  expect(state.appliedEventIds).toContain(unknown.eventId);

  // The earlier events are given again, but their ids or mutation ids are in the state, so the
  // step alone counts. Its number is far below 1001, which does no harm: ids decide what is
  // skipped, not numbers.
  const later = replaySessionEvents([...events, event("runtime.step", { step })], "a", { initialState: state });
  expect(later.appliedEvents).toBe(1);
  expect(later.state).toMatchObject({ messages: state.messages, runtimeSteps: [step] });
});

// Each payload fails the check of its reducer. The first has the role user under the type
// message.system; the third loses its valid step too, as a list of steps is taken whole or not at
// all.
test.each([
  ["a message of another role", event("message.system", message)],
  ["a message with an unknown block", event("message.user", { ...message, blocks: [{ kind: "poem" }] })],
  ["one invalid step among others", event("runtime.steps", { runtimeSteps: [step, { ...step, id: "" }] })],
  ["a receipt of another session", event("receipt.upsert", { receipt: { sessionId: "b" } })],
  ["a settled approval without an id", event("approval.resolved", { approval: { sessionId: "a" } })],
])("%s changes nothing", (_, ignored) => {
  expect(replay(ignored).appliedEvents).toBe(0);
});

test("an approval stays pending until it is settled itself", () => {
  const requested = event("approval.requested", { approval: { id: "p1", sessionId: "a" } });
  const other = event("approval.resolved", { approval: { id: "p2", sessionId: "a" } });
  const own = event("approval.cancelled", { approval: { id: "p1", sessionId: "a" } });
  expect(replay(requested, other).state.pendingApproval).toEqual({ id: "p1", sessionId: "a" });
  expect(replay(requested, other, own)).toMatchObject({ appliedEvents: 2, state: { pendingApproval: null } });
  // With nothing pending, the settlement is compared with its own id, so it still counts as an
  // effect.
  expect(replay(own).appliedEvents).toBe(1);
});

test("a settled skill keeps its status", () => {
  const invocation = {
    skillId: "deck",
    title: "Deck",
    operationId: "o",
    submissionId: "s",
    turnMessageId: "m1",
    goal: "",
    status: "running",
    createdAt: at,
  };
  // The first running adds the invocation, the second equals it and changes nothing, succeeded
  // settles it, and failed comes too late. That makes two effects.
  const events = ["running", "running", "succeeded", "failed"].map((status) =>
    event("skill.invocation", { invocation: { ...invocation, status } }),
  );
  expect(replay(...events)).toMatchObject({
    appliedEvents: 2,
    state: { skillInvocations: [{ ...invocation, status: "succeeded" }] },
  });
});

// The last value tells whether compactionState is taken. The compaction snapshot beside it is
// taken in all these cases, because the two are checked apart.
test.each([
  ["compaction.running", "waiting", true],
  ["compaction.requested", "waiting", true],
  ["compaction.requested", "measuring", false],
  ["compaction.completed", "completed", true],
  ["compaction.failed", "completed", false],
  ["compaction.provider_usage", "measuring", false],
])("%s takes the state %s: %s", (type, state, taken) => {
  const snapshot = {
    requestId: "r",
    reason: "manual",
    attempts: 1,
    queuePaused: true,
    previousSurfaceRevision: 1,
    currentSurfaceRevision: 2,
    rawEventsDeleted: false,
    error: null,
  };
  // The revision equals currentSurfaceRevision and the session is the event's, so the match of
  // type and state is what decides here.
  const surface = { revision: 2, sessionId: "a", updatedAt: at };
  const compactionState = { snapshot: { ...snapshot, state, surface }, requestSequence: 1 };
  const compaction = { ...snapshot, state: "requested" };
  const replayed = replay(event(type, { compaction, compactionState })).state;
  expect(replayed.compactionSnapshot).toEqual(compaction);
  expect(replayed.compactionState).toEqual(taken ? compactionState : null);
});

const continuation = {
  previousAssistantContent: "",
  previousToolCalls: [{ id: "c1", name: "read_file", input: {} }],
  toolResults: [{ tool_use_id: "c1", content: "first" }],
};
/**
 * The trailing slash of the workspace path is there for the test of retained results, which asks
 * with "/projects/Site" and must still find them.
 */
const checkpoint = {
  schemaVersion: 1,
  sessionId: "a",
  submissionId: "s",
  operationId: "o",
  turnMessageId: "m1",
  prompt: "",
  workspacePath: "/projects/Site/",
  frozenRoute: null,
  ...continuation,
  completedToolCallIds: ["c1"],
  toolLoopCount: 1,
  createdAt: at,
  status: "ready",
};
/**
 * The first argument alters the checkpoint itself, the second adds members beside it, such as
 * resumeQueue.
 */
const checkpointEvent = (change: object, payload: object = {}) =>
  event("tool_loop.checkpoint", { checkpoint: { ...checkpoint, ...change }, ...payload });

test("the newest checkpoint of a turn is the one to resume from until it is consumed", () => {
  const newest = checkpointEvent({ revision: 3 });
  const outdated = checkpointEvent({ revision: 2 });
  expect(replay(newest, outdated)).toMatchObject({ appliedEvents: 1, state: { toolLoopCheckpoint: { revision: 3 } } });
  // Consuming revision 2 must not clear revision 3, which is still to be resumed.
  expect(replay(newest, checkpointEvent({ revision: 2, status: "consumed" })).state.toolLoopCheckpoint).not.toBeNull();
  // The highest revision stays 3 after the checkpoint is consumed, so revision 3 arriving once
  // more can't bring it back.
  const consumed = replay(
    newest,
    checkpointEvent({ revision: 3, status: "consumed" }),
    checkpointEvent({ revision: 3 }),
  );
  expect(consumed).toMatchObject({ appliedEvents: 2, state: { toolLoopCheckpoint: null } });
  // Another operation starts another line of checkpoints, so revision 3 of the first line doesn't
  // hold this one back.
  expect(replay(newest, checkpointEvent({ operationId: "o2" })).state.toolLoopCheckpoint?.operationId).toBe("o2");
});

/**
 * A resume queue is refused when its checkpoint has no resumeState, so one is made from the same
 * data.
 */
const { resumeState } = createProviderContinuationCheckpoint({
  ...checkpoint,
  turn: turnOfPrompt(checkpoint.prompt),
  requestPrompt: "",
  continuation,
});

// Each change breaks one condition of toolLoopResumeQueue. A queue that doesn't fit takes its
// checkpoint down with it, so both are compared with the same expectation.
test.each([
  ["fits", {}, true],
  ["is of another operation", { operationId: "o2" }, false],
  ["has another route", { frozenRoute: { providerId: "p", model: "m", requestProtocol: "openai" } }, false],
  ["runs already", { status: "running" }, false],
])("a checkpoint whose queue %s", (_, change, taken) => {
  // No frozenRoute is given, which counts as the same route as the checkpoint's null.
  const item = {
    submissionId: "s",
    sessionId: "a",
    prompt: "Go",
    displayPrompt: "Go",
    attachments: [],
    deliveryMode: "follow_up",
    status: "claimed",
    revision: 1,
    enqueueSequence: 1,
    steerSequence: null,
    parentOperationId: null,
    operationId: "o",
    turnMessageId: "m1",
    createdAt: at,
    updatedAt: at,
    undoExpiresAt: null,
    ...change,
  };
  const resumeQueue = {
    sessionId: "a",
    revision: 4,
    items: [item],
    activeSubmissionId: "s",
    queuedCount: 1,
    notice: null,
  };
  const { state } = replay(checkpointEvent({ resumeState }, { resumeQueue }));
  expect(state.queueSnapshot).toEqual(taken ? resumeQueue : null);
  expect(state.toolLoopCheckpoint !== null).toBe(taken);
});

test("a tool call's result is read from the newest checkpoint of its turn that holds it", () => {
  const next = {
    previousToolCalls: [{ id: "c2", name: "read_file", input: {} }],
    toolResults: [{ tool_use_id: "c2", content: "other" }],
    completedToolCallIds: ["c2"],
  };
  // The numbers decide which is newest, not the places in the list: the last entry has sequence 1
  // and is the oldest. The newest holds c2 alone, so the search goes on to the one before it and
  // finds "latest", although that checkpoint is consumed.
  const events = [
    checkpointEvent({ toolResults: [{ tool_use_id: "c1", content: "latest" }], status: "consumed", revision: 2 }),
    checkpointEvent({ ...next, revision: 3 }),
    { ...checkpointEvent({}), sequence: 1 },
  ];
  const request = { sessionId: "a", submissionId: "s", operationId: "o", turnMessageId: "m1", toolUseId: "c1" };
  expect(readRetainedToolResult(events, request, "/projects/Site")).toEqual({ tool_use_id: "c1", content: "latest" });
  expect(readRetainedToolResult(events, request, "/projects/other")).toBeNull();
  expect(readRetainedToolResult(events, { ...request, operationId: "" })).toBeNull();
  expect(readRetainedToolResult(events, { ...request, turnMessageId: "m2" })).toBeNull();
});

test("the context history follows its additions and replacements", () => {
  const item = (id: string) => ({ id, type: "message", role: "user", content: [] });
  const ids = (...events: SessionEvent[]) => replayContextItems(events, "a")?.map(({ id }) => id);
  // The entry without a type and role is dropped while its neighbours stay.
  const first = event("context.items", { items: [item("1"), item("2"), { id: "invalid" }] });
  const before = event("context.items", { items: [item("3"), item("1"), item("4")], beforeItemId: "2" });
  const replaced = event("context.replace", { items: [item("5")] });
  const after = event("context.items", { items: [item("6"), item("2")], beforeItemId: "1" });
  // Sorted by number, 1 and 2 come first. Then 3 and 4 go in before 2, and the 1 among them is
  // skipped because it is there already.
  expect(ids(before, first)).toEqual(["1", "3", "4", "2"]);
  // The replacement leaves 5 alone. The anchor 1 is gone by then, so 6 and 2 go to the end, and 2
  // may return because the replacement removed it.
  expect(ids(first, before, replaced, after)).toEqual(["5", "6", "2"]);
  expect(ids(event("context.items", { items: [{ id: "invalid" }] }))).toEqual([]);
  // Null means that the log tells nothing of the context, unlike the empty history above.
  expect(replayContextItems([event("note", {})], "a")).toBeNull();
});
