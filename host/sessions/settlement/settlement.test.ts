/*
 * Checks what the queue, the runtime summary and the pushed events show once a prompt is settled,
 * an approval is pending or the user pauses a thread. Most tests start from threadAtWork, which
 * leaves one turn running under a known summary, and then either settle the prompt directly or let
 * the turn end by itself. The pause tests put their own records into host.userPausedSessions, so
 * they control when a pause is confirmed and released.
 */
import { expect, test, vi } from "vitest";
import type { ApprovalRequest } from "../../../shared/approvals/approval-request.ts";
import { eventually } from "../../../shared/eventually.fixture.ts";
import type { RuntimeState } from "../../../shared/session/progress/runtime-summary.ts";
import { executionAbortContext, executionContext } from "../../core/call-contexts.ts";
import { openHost } from "../admission/working-host.fixture.ts";
import { createUserPause } from "./user-pause.ts";

/** A thread in the middle of a turn whose summary says what the test wants. */
async function threadAtWork(state: RuntimeState = "executing") {
  const opened = openHost();
  const { host, ask, turns, events } = opened;
  const { id } = host.createSessionDraft();
  await ask(id, "work");
  // The ids below are read from the started turn, so it has to be there first.
  await eventually(() => expect(turns).toHaveLength(1));
  const { submissionId, operationId, turnMessageId } = turns[0]!;
  // The call names no session; the thread's id reaches it through the execution context.
  executionContext.run(id, () => host.setRuntimeSummary(state, { currentPhase: "own words" }));
  const settle = (status: "completed" | "failed" | "cancelled" | "paused") =>
    host.settleSubmission(id, {
      submissionId,
      status,
      mutationId: `settle-${status}`,
      expectedOperationId: operationId,
    });
  return { ...opened, id, submissionId, operationId, turnMessageId, settle, lastEvent: () => events.at(-1)! };
}

// Columns: the status settled with, the state the turn's summary claims, the phase shown
// afterwards. Own words survive a failure that the turn reported itself, and a completion on both
// sides. For "failed" over "completed", endSummary finds neither and takes the words from endings,
// hence "Failed". A cancellation replaces the words in either case, and a pause leaves the summary
// untouched.
test.each([
  ["completed", "executing", "Completed"],
  ["completed", "completed", "own words"],
  ["failed", "executing", "Failed"],
  ["failed", "failed", "own words"],
  ["failed", "completed", "Failed"],
  ["cancelled", "completed", "Cancelled"],
  ["cancelled", "failed", "Cancelled"],
  ["paused", "executing", "own words"],
] as const)("a prompt that is %s while its turn says %s shows %s", async (status, state, phase) => {
  const { host, id, settle, lastEvent } = await threadAtWork(state);
  await settle(status);
  expect(host.sessionRuntimeRegistry.require(id).getRuntimeSummary().currentPhase).toBe(phase);
  const { step, queue, sessionProjection } = lastEvent();
  expect(step).toMatchObject({ title: "Submission settled", status: status === "failed" ? "failed" : "done" });
  expect(queue?.items[0]?.status).toBe(status);
  // A paused prompt can still go on, so it alone must not mark the thread as terminal.
  expect(sessionProjection?.terminal).toBe(status !== "paused");
});

test("the page hears of the end of a turn also when it can't be saved at once", async () => {
  const { host, turns, lastEvent, statuses, id } = await threadAtWork();
  const schedulePersist = vi.spyOn(host, "schedulePersist");
  // Only the first write fails; later ones reach the real writer. settleSubmission swallows the
  // rejected save and publishes after it, which is why the event is still expected below.
  vi.spyOn(host.workbenchStateWriter, "writeAsync").mockRejectedValueOnce(new Error("The disk is full."));
  turns[0]!.end();
  await host.inferenceScheduler.waitForIdle();
  expect(statuses(id)).toEqual({ work: "completed" });
  expect(lastEvent()).toMatchObject({ step: { title: "Submission settled" }, sessionProjection: { terminal: true } });
  // Besides telling the page, the host must have asked for a save.
  expect(schedulePersist).toHaveBeenCalled();
});

test("settling a prompt leaves alone what another operation shows by now", async () => {
  const { host, id, operationId, settle } = await threadAtWork();
  const runtime = host.sessionRuntimeRegistry.require(id);
  // The runtime passes to another operation while the prompt is still running in the queue. The
  // prompt itself can be settled, since its own operation id still matches, but settle no longer
  // counts it as the runtime's owner and must not touch phase or summary.
  runtime.releaseOperation(operationId);
  runtime.claimOperation("next");
  // Not awaited: settleSubmission changes queue and runtime before its first await, so the check
  // below already sees the outcome.
  settle("completed");
  expect(runtime.snapshot()).toMatchObject({ state: "executing", runtimeSummary: { currentPhase: "own words" } });
});

// The kind of approval decides only the lifecycle state; the execution state is
// "awaiting_approval" for both.
test.each([
  ["command", "awaiting_approval"],
  ["wecom_authorization", "awaiting_authorization"],
])("a thread with a pending %s is %s", async (kind, lifecycleState) => {
  const { host, id } = await threadAtWork();
  const approval = { id: "approval", kind, sessionId: id, detail: "" } as ApprovalRequest;
  host.sessionRuntimeRegistry.require(id).setPendingApproval(approval);
  host.publishSessionLifecycleProjection(id, "The command waits.");
  expect(host.buildSessionLifecycleProjection(id)).toMatchObject({
    lifecycleState,
    terminal: false,
    execution: { state: "awaiting_approval", pendingApprovalId: "approval" },
  });
});

test("a pause first stops, then holds the thread; text streamed meanwhile comes when it ends", async () => {
  const { host, events, id, turns, turnMessageId, statuses } = await threadAtWork();
  // A stopping promise that never settles creates the pause unconfirmed, so the test itself
  // decides when the turn counts as stopped.
  const pause = createUserPause({ submissionId: null, operationId: null }, new Promise(() => {}));
  host.userPausedSessions.set(id, pause);
  const projected = () => host.buildSessionLifecycleProjection(id);
  expect(projected()).toMatchObject({ userPaused: false, lifecycleState: "active", execution: { activeSlot: true } });
  turns[0]!.end();
  await host.inferenceScheduler.waitForIdle();
  // It is the pause that says what becomes of the prompt.
  expect(statuses(id)).toEqual({ work: "running" });
  // Confirming is what turns the projection from active to paused; the record has been in the map
  // all along.
  pause.confirmed = true;
  expect(projected()).toMatchObject({ userPaused: true, lifecycleState: "paused", execution: { state: "paused" } });

  const delta = { streamId: "s", turnMessageId, phase: "answer", done: false } as const;
  const texts = () => events.flatMap(({ assistantDelta }) => assistantDelta?.textDelta ?? []);
  host.emitAssistantDelta(id, { ...delta, textDelta: "so" });
  host.emitAssistantDelta(id, { ...delta, textDelta: " far" });
  // Both pieces are held in the pause record, so nothing has been sent yet.
  expect(texts()).toEqual([]);
  host.releaseUserPause(id, true);
  // The held pieces of one stream arrive joined, as a single delta.
  expect(texts()).toEqual(["so far"]);
});

test("work that waits for a paused thread goes on with it, and ends with it or with its own task", async () => {
  const { host } = openHost();
  const pause = createUserPause({ submissionId: null, operationId: null });
  const waitPaused = () => {
    host.userPausedSessions.set("s", pause);
    return host.waitForSessionResume("s");
  };
  // Without a pause the wait returns at once.
  await host.waitForSessionResume("s");
  const resumed = waitPaused();
  // The waiter was added before the first await inside waitForSessionResume, so a release right
  // after the call finds it.
  host.releaseUserPause("s", true);
  await resumed;
  // The same record comes back when a resume fails.
  const deleted = waitPaused();
  host.releaseUserPause("s", false);
  await expect(deleted).rejects.toThrow("no longer available");
  const task = new AbortController();
  // The wait takes its abort signal from the context in which it starts, and rejects with the
  // signal's own reason.
  const aborted = executionAbortContext.run(task.signal, waitPaused);
  task.abort("session-deleted");
  await expect(aborted).rejects.toBe("session-deleted");
  // Nobody released this last pause, so the waiter is gone only because the aborted wait removed
  // it itself.
  expect(pause.waiters.size).toBe(0);
});
