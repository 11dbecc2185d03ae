/*
 * Drives the projection store with a recorded run of two turns and with single made-up reports.
 * The recorded run is repeated and shuffled to show that late and doubled events do no harm. The
 * other tests set one source of information against another, such as events, acceptances,
 * bootstrap data and lifecycle projections, and check which of them wins. The last group goes
 * through the order in which `isRunning` weighs its signs.
 */
import { describe, expect, it } from "vitest";
import type { CompactionSnapshot } from "../../../shared/context/compaction-snapshot.ts";
import type { BootstrapData } from "../../../shared/session/bootstrap-data.ts";
import type { SessionLifecycleProjection } from "../../../shared/session/progress/lifecycle-projection.ts";
import type { RuntimeEvent, UnstampedRuntimeEvent } from "../../../shared/session/progress/runtime-event.ts";
import type { InferenceAcceptance } from "../../../shared/session/session-requests.ts";
import { recordedTurns as recorded } from "../recorded-turns.fixture.ts";
import {
  event,
  execution,
  moment,
  operationId,
  queue,
  sessionId,
  submission,
  summary,
} from "../session-records.fixture.ts";
import { SessionRuntimeProjectionStore } from "./projection-store.ts";

/**
 * Sequences count from 1 and the array from 0. The event asked for must carry a lifecycle
 * projection, as events 2, 5 and 6 do.
 */
const lifecycleAt = (sequence: number): SessionLifecycleProjection => recorded[sequence - 1]!.sessionProjection!;
const approval = lifecycleAt(5).pendingApproval!;

/**
 * The store passes `currentSurfaceRevision` to its gate, so that number and not the state decides
 * whether a snapshot counts as newer.
 */
const compaction = (state: CompactionSnapshot["state"], currentSurfaceRevision = 1): CompactionSnapshot => ({
  requestId: "compaction-1",
  state,
  reason: "manual",
  attempts: 1,
  queuePaused: false,
  previousSurfaceRevision: 1,
  currentSurfaceRevision,
  rawEventsDeleted: false,
  error: null,
});

/**
 * By default a running operation that was accepted at moment 1; each test changes what it is
 * about.
 */
const acceptance = (changes: Partial<InferenceAcceptance>): InferenceAcceptance => ({
  status: "running",
  reason: null,
  submission: null,
  queue: queue(1),
  execution: execution(),
  acceptedAt: moment(1),
  ...changes,
});

/**
 * Refused events are passed over silently here, so a test that cares about `accepted` has to call
 * `applyEvent` itself.
 */
function storeAfter(...events: readonly UnstampedRuntimeEvent[]): SessionRuntimeProjectionStore {
  const store = new SessionRuntimeProjectionStore();
  for (const each of events) store.applyEvent(each);
  return store;
}

const recordAfter = (events: readonly UnstampedRuntimeEvent[]) => storeAfter(...events).get(sessionId)!;

describe("recorded turns", () => {
  // The copies are separate objects, so a repeat has to be recognised by its id or sequence and
  // not by being the same object.
  const twice = recorded.flatMap((each) => [each, structuredClone(each)]);

  it("give the same record when every event comes twice and all of them once more", () => {
    expect(recordAfter([...twice, ...recorded])).toEqual(recordAfter(recorded));
  });

  it("say the same of the session in whatever order their events come", () => {
    // The event log and the ids are left out of the comparison: an event that comes after one with
    // a higher sequence is refused, so what they hold depends on the order.
    const { events: _, eventIds: __, ...inOrder } = recordAfter(recorded);
    expect(inOrder).toMatchObject({ lastSequence: 10, activeOperationId: null, activeTurnMessageId: "turn-2" });
    for (let seed = 1; seed <= 50; seed += 1) {
      // The seed is in the message, so that a failing order can be repeated.
      expect(recordAfter(shuffled(twice, seed)), `order ${seed}`).toMatchObject(inOrder);
    }
  });
});

describe("pushed events", () => {
  it("are refused with an old sequence or a known id, and only kept without an identity", () => {
    const store = storeAfter(event(5));
    // Taking the id away leaves an event without an identity. Its failed summary must not reach
    // the record.
    const { eventId: _, ...unnumbered } = event(9, { runtimeSummary: summary("failed") });
    expect(store.applyEvent(event(5, { eventId: "new" })).accepted).toBe(false);
    // The sequence is new here, but the id is that of the event applied first.
    expect(store.applyEvent(event(6, { eventId: "plain-5" })).accepted).toBe(false);
    expect(store.applyEvent(unnumbered).accepted).toBe(false);
    const record = store.get(sessionId)!;
    expect(record).toMatchObject({ lastSequence: 5, runtimeSummary: { state: "executing" } });
    // The event without an identity is refused, yet it is kept apart from the numbered ones.
    expect(record.compatibility.legacy).toHaveLength(1);
  });

  it("are kept up to the last 200", () => {
    const { events, eventIds } = recordAfter(Array.from({ length: 201 }, (_, index) => event(index + 1)));
    // The 201st event pushes out the first, so the oldest id left is that of event 2.
    expect([events.length, eventIds.length, eventIds[0]]).toEqual([200, 200, "plain-2"]);
  });

  it("count when their lifecycle projection is stale, which then changes nothing", () => {
    const store = new SessionRuntimeProjectionStore();
    store.applySessionProjection(lifecycleAt(6));
    // The projection of event 5 still carries an approval, which the newer projection held by the
    // store no longer has.
    const late = event(9, { sessionProjection: lifecycleAt(5), turnMessageId: "message-2" });
    // Event and projection are judged apart: the sequence and the turn move on, while the approval
    // stays null and the revision stays 6.
    expect(store.applyEvent(late).accepted).toBe(true);
    expect(store.get(sessionId)).toMatchObject({
      lastSequence: 9,
      activeTurnMessageId: "message-2",
      pendingApproval: null,
      lifecycleProjection: { revision: 6 },
    });
  });

  it("of a finished operation are refused, but one that leaves the session idle brings its queue and execution", () => {
    const store = storeAfter(event(1, { operationId, runtimeSummary: summary("completed") }));
    const idle = execution({ operationId: null, activeSlot: false, state: "completed" });
    const busyQueue = queue(4, submission({ status: "running" }));
    expect(store.applyEvent(event(2, { operationId })).accepted).toBe(false);
    // The event is refused because its queue has an active submission. The queue itself is newer
    // and is taken before that check, which is why revision 4 shows up below while the execution
    // stays null.
    expect(store.applyEvent(event(3, { operationId, queue: busyQueue, execution: idle })).accepted).toBe(false);
    expect(store.get(sessionId)).toMatchObject({ lastSequence: 1, queue: busyQueue, execution: null });

    // The summary says "planning" on purpose: a closing event must not wake up the finished
    // operation.
    const closing = event(4, { operationId, queue: queue(5), execution: idle, runtimeSummary: summary("planning") });
    expect(store.applyEvent(closing).accepted).toBe(true);
    expect(store.get(sessionId)).toMatchObject({ lastSequence: 4, queue: { revision: 5 }, execution: idle });
    // The closing event moves the last sequence to 4 but doesn't join the log, which still holds
    // event 1 alone.
    expect(store.get(sessionId)).toMatchObject({ runtimeSummary: { state: "completed" }, events: [{ sequence: 1 }] });
  });

  it("of another operation are refused, but a compaction may announce itself", () => {
    const store = storeAfter(event(1, { operationId }));
    const other = { operationId: "operation-2", runtimeSummary: summary("planning") };
    expect(store.applyEvent(event(2, other)).accepted).toBe(false);
    // Of this event the compaction alone is taken. Its summary and its operation are left out,
    // since the first operation is still at work.
    expect(store.applyEvent(event(3, { ...other, compaction: compaction("requested") })).accepted).toBe(true);
    expect(store.get(sessionId)).toMatchObject({
      activeOperationId: operationId,
      runtimeSummary: { state: "executing" },
      compaction: { state: "requested" },
    });
  });

  it("settle their operation by their compaction where they carry one", () => {
    const after = (changes: Partial<RuntimeEvent>) => recordAfter([event(1, { operationId, ...changes })]);
    // The summary hasn't ended here; the finished compaction alone settles the operation.
    expect(after({ compaction: compaction("completed") }).activeOperationId).toBeNull();
    // The reverse case: the completed summary belongs to the turn before, and pruning is still
    // work.
    const compacting = after({ compaction: compaction("pruning"), runtimeSummary: summary("completed") });
    expect(compacting.activeOperationId).toBe(operationId);
  });

  it("can't bring back a resolved approval, but a lifecycle projection can", () => {
    const decided = { approvalId: approval.id, decision: "approved" };
    const actionResult = { approval: decided, taskId: null, turnMessageId: null } as RuntimeEvent["actionResult"];
    const store = storeAfter(event(1, { approval }));
    expect(store.get(sessionId)?.pendingApproval).toEqual(approval);
    // The decision clears the approval and remembers its id, so the same approval in event 3 is
    // ignored.
    store.apply(event(2, { actionResult }));
    store.apply(event(3, { approval }));
    expect(store.get(sessionId)?.pendingApproval).toBeNull();
    // A projection that names the approval as pending lifts that memory.
    store.applySessionProjection(lifecycleAt(5));
    expect(store.get(sessionId)?.pendingApproval).toEqual(approval);
  });
});

describe("other reports of the host", () => {
  it("takes a lifecycle projection by its revision alone, and as a copy", () => {
    const store = new SessionRuntimeProjectionStore();
    const newer = structuredClone({
      ...lifecycleAt(6),
      execution: execution({ queueRevision: 1, state: "verifying" }),
    });
    store.applySessionProjection(lifecycleAt(5));
    // The revision is the same as before, so the failed summary is ignored.
    store.applySessionProjection({ ...lifecycleAt(5), runtimeSummary: summary("failed") });
    expect(store.get(sessionId)?.runtimeSummary?.state).toBe("awaiting_approval");
    store.applySessionProjection(newer);
    // Emptying the caller's list must not empty the one in the record.
    newer.runtimeSteps.length = 0;
    // The projection's execution had queue revision 1, so this event's execution with revision 0
    // is too old.
    store.apply(event(20, { execution: execution({ queueRevision: 0 }) }));
    expect(store.get(sessionId)).toMatchObject({
      execution: { state: "verifying" },
      runtimeSteps: lifecycleAt(6).runtimeSteps,
    });
  });

  it("keeps the working operation when a compaction is only queued", () => {
    const store = storeAfter(event(1, { operationId, execution: execution() }));
    const waiting = execution({ operationId: "operation-2", state: "queued", queueRevision: 9 });
    // The waiting execution isn't taken, because an operation is at work. The queue and the status
    // are.
    store.applyAcceptance(acceptance({ status: "queued", queue: queue(9), execution: waiting, acceptedAt: moment(5) }));
    // This answer was accepted a moment earlier, so its status comes too late, while its queue
    // with revision 10 is newer than 9. Each part is weighed on its own.
    store.applyAcceptance(acceptance({ status: "rejected", queue: queue(10), acceptedAt: moment(4) }));
    expect(store.get(sessionId)).toMatchObject({
      activeOperationId: operationId,
      execution: { operationId },
      queue: { revision: 10 },
      acceptanceStatus: "queued",
    });
    const idle = new SessionRuntimeProjectionStore();
    idle.applyAcceptance(acceptance({ status: "queued", execution: waiting }));
    // With nothing at work the waiting execution may be shown, but it doesn't become the active
    // operation.
    expect(idle.get(sessionId)).toMatchObject({ activeOperationId: null, execution: waiting });
  });

  it("refuses the late acceptance of a finished operation, until the host says that it goes on", () => {
    // After seven events the first operation is finished.
    const store = storeAfter(...recorded.slice(0, 7));
    const late = acceptance({ queue: queue(9) });
    expect(store.applyAcceptance(late)).toMatchObject({ activeOperationId: null, queue: { revision: 5 } });
    // A newer projection in which the operation isn't terminal takes the finished mark away, so
    // the same acceptance now goes through.
    store.applySessionProjection({ ...lifecycleAt(6), revision: 8 });
    expect(store.applyAcceptance(late)).toMatchObject({ activeOperationId: operationId, queue: { revision: 9 } });
  });

  it("lets bootstrap data settle a session, but not speak against a lifecycle projection", () => {
    // Holds the members that the store reads; the cast stands in for the rest of the type.
    const bootstrap = {
      sessionLifecycleProjections: [],
      activeSessionId: sessionId,
      queue: queue(7),
      compaction: null,
      runtimeSummary: summary("completed"),
      runtimeSteps: [],
      pendingApproval: null,
      starterSession: null,
    } as unknown as BootstrapData;
    const settled = storeAfter(event(1, { operationId, execution: execution() }));
    expect(settled.applyBootstrap(bootstrap)).toMatchObject({ activeOperationId: null, execution: null });
    // Settling by bootstrap data also marks the operation as finished, so its later events are
    // refused.
    expect(settled.applyEvent(event(2, { operationId })).accepted).toBe(false);

    const ahead = storeAfter(event(1, { operationId, queue: queue(8) }));
    // Queue 8 is ahead of the bootstrap's 7, so the completed summary is taken for outdated and
    // nothing settles.
    expect(ahead.applyBootstrap(bootstrap)).toMatchObject({ activeOperationId: operationId, queue: { revision: 8 } });

    const projected = storeAfter(recorded[1]!);
    // The lifecycle projection keeps its summary and operation, but the queue has its own revision
    // and is still taken.
    expect(projected.applyBootstrap(bootstrap)).toMatchObject({
      activeOperationId: operationId,
      runtimeSummary: { state: "executing" },
      queue: { revision: 7 },
    });
  });

  it("forgets a deleted session with all that it knew to be over", () => {
    const store = storeAfter(...recorded);
    store.delete(sessionId);
    expect(store.get(sessionId)).toBeNull();
    // Had the finished operation or the old queue revision been remembered, this event with queue
    // 1 would have been refused.
    expect(store.applyEvent(event(1, { operationId, queue: queue(1) })).projection.queue?.revision).toBe(1);
  });
});

describe("isRunning", () => {
  // Each case starts with a compaction at work, so that the changes show what outranks it: a pause
  // does, a pending approval doesn't.
  const lifecycle = (changes: Partial<SessionLifecycleProjection>) =>
    event(1, { sessionProjection: { ...lifecycleAt(2), ...changes }, compaction: compaction("summarizing") });

  it.each<[string, boolean | null, UnstampedRuntimeEvent[]]>([
    ["an unknown session", null, []],
    ["a paused session that compacts", false, [lifecycle({ userPaused: true })]],
    ["a compaction beside a pending approval", true, [lifecycle({ pendingApproval: approval })]],
    [
      "a compaction that only waits",
      false,
      [event(1, { runtimeSummary: summary("draft"), compaction: compaction("requested") })],
    ],
    ["a pending approval", false, recorded.slice(0, 5)],
    ["an operation", true, recorded.slice(0, 6)],
    ["a settled turn", false, [...recorded]],
    ["a plan without an operation", true, [event(1, { runtimeSummary: summary("planning") })]],
    ["a draft", false, [event(1, { runtimeSummary: summary("draft") })]],
  ])("answers for %s", (_, running, events) => {
    expect(storeAfter(...events).isRunning(sessionId)).toBe(running);
  });

  it("doesn't tell of a session of which only the queue is known", () => {
    const store = new SessionRuntimeProjectionStore();
    // A queue creates a record but brings no summary, and without one there is nothing to answer
    // from.
    store.applyQueueSnapshot(queue(1));
    expect(store.isRunning(sessionId)).toBeNull();
  });
});

/** The same order for the same seed. */
function shuffled<Value>(values: readonly Value[], seed: number): Value[] {
  // The same `twice` array is shuffled for each seed, so it has to stay as it is.
  const result = [...values];
  let random = seed;
  for (let last = result.length - 1; last > 0; last -= 1) {
    // A multiplicative generator: the seed must not be 0, or it would stay 0 forever. The product
    // stays far below 2^53, so the remainder is exact.
    random = (random * 48_271) % 2_147_483_647;
    // The range includes `last` itself, so a value may also keep its place.
    const other = random % (last + 1);
    [result[last], result[other]] = [result[other]!, result[last]!];
  }
  return result;
}
