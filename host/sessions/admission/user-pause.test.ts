/*
 * Checks what becomes of a turn stopped by the user once a second host is opened on the same
 * folder. The shared helper starts a turn, queues a prompt behind it, records the pause, persists
 * and opens that second host. The tests then drive it through prompts, the inbox and the
 * scheduler, and read the order of work from the turns that have begun.
 */
import { expect, test } from "vitest";
import { eventually } from "../../../shared/eventually.fixture.ts";
import { openHost } from "./working-host.fixture.ts";

/** A thread whose turn the user had stopped, with another prompt behind it, as the next start finds it. */
async function restartWithPausedTurn() {
  const last = openHost();
  const { id } = last.host.createSessionDraft();
  await last.ask(id, "stopped");
  await last.ask(id, "behind");
  // The pause needs the ids of the running turn, which the test can read only once that turn has
  // begun.
  await eventually(() => expect(last.turns).toHaveLength(1));
  const { submissionId, operationId } = last.turns[0]!;
  last.host.sessionRuntimeRegistry.require(id).setPauseReason("user_pause", { submissionId, operationId });
  last.host.persist();
  // The spread brings the new host's own empty list of turns, so begun() leaves out the turn from
  // before the restart.
  return { id, submissionId, operationId, ...openHost(last.folder) };
}

test("a thread that the user had stopped is still stopped after a restart", async () => {
  const { id, host, begun, statuses } = await restartWithPausedTurn();
  await host.inferenceScheduler.waitForIdle();
  expect(begun()).toEqual([]);
  expect(statuses(id)).toEqual({ stopped: "paused", behind: "queued" });
  expect(host.buildSessionLifecycleProjection(id)).toMatchObject({
    userPaused: true,
    lifecycleState: "paused",
    terminal: false,
    execution: { state: "paused" },
    runtimeSummary: { currentPhase: "Paused" },
  });
});

test("a new prompt ends the stopped turn and lets the thread go on; an empty one does not", async () => {
  const { id, host, ask, begun, statuses } = await restartWithPausedTurn();
  expect(await ask(id, " ")).toMatchObject({ status: "rejected", reason: "queue_full", submission: null });
  expect(host.isUserPauseConfirmed(id)).toBe(true);
  await ask(id, "new");
  expect(host.userPausedSessions.size + host.supersededPausedSubmissions.size).toBe(0);
  await eventually(() => expect(begun()).toHaveLength(1));
  expect(statuses(id)).toMatchObject({ stopped: "completed" });
});

test("a resumed turn that had to wait goes on before everything else of its thread", async () => {
  const { id, host, ask, turns, begun, submissionId, operationId } = await restartWithPausedTurn();
  host.pendingCompactionsBySession.set(id, { mutationId: "m", operationId: "o", requestId: "r" });
  // With its id in this set, resumeDeferredCompaction gives the compaction no job, so it stays
  // pending and holds the thread until the test deletes it.
  host.scheduledCompactionOperationIds.add("o");
  host.releaseUserPause(id, true);
  const resumption = { mutationId: "resume", expectedOperationId: operationId, operationId: "resumed" };
  host.getSessionInbox(id).resumePaused(submissionId, resumption);
  const { submission } = await ask(id, "steered");
  host.steerQueuedSubmission({ sessionId: id, submissionId: submission!.submissionId, mutationId: "steer" });
  const others = ["a", "b", "c", "d"];
  for (const prompt of others) await ask(host.createSessionDraft().id, prompt);
  await eventually(() => expect(begun()).toEqual(others));

  host.pendingCompactionsBySession.delete(id);
  host.resumePausedSessionQueue(id);
  // Ending one of the four other turns lets a fifth begin, which must be the resumed one and not
  // the steered prompt.
  turns[0]!.end();
  await eventually(() => expect(turns).toHaveLength(5));
  // The submission stays the same, but the turn now runs under the operation id that the
  // resumption gave.
  expect(turns[4]).toMatchObject({ prompt: "stopped", submissionId, operationId: "resumed" });
  turns[4]!.end();
  await eventually(() => expect(begun().slice(4)).toEqual(["stopped", "steered"]));
});
