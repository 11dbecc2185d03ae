/*
 * Sends prompts through the queue of a host whose turns the test ends or fails by hand, so that it
 * can look at the state while work is under way. `ask` queues a prompt and resolves with its
 * acceptance, `begun` lists the prompts whose turns have started, and `statuses` gives the state
 * of a session's prompts. A turn starts after its acceptance, so the tests wait with `eventually`
 * before they reach into `turns`. They use `waitForIdle` where the consequences of an ended turn
 * must be complete.
 */
import { AsyncLocalStorage } from "node:async_hooks";
import { expect, test } from "vitest";
import type { ApprovalRequest } from "../../../shared/approvals/approval-request.ts";
import { eventually } from "../../../shared/eventually.fixture.ts";
import { executionAbortContext, executionContext } from "../../core/call-contexts.ts";
import { createTestDesktop } from "../../test-desktop.fixture.ts";
import { openHost } from "./working-host.fixture.ts";

test("an accepted prompt runs at once, and its end is told once", async () => {
  const { host, events, turns, ask, statuses } = openHost();
  const { id } = host.createSessionDraft();
  // The two states differ on purpose: the prompt has its slot already, hence "running", but its
  // turn hasn't begun, so the submission is still "queued".
  expect(await ask(id, "hello")).toMatchObject({
    status: "running",
    reason: null,
    submission: { prompt: "hello", status: "queued" },
    execution: { state: "queued", activeSlot: true, maxActiveSlots: 4, queueRevision: 1 },
  });
  await eventually(() => expect(turns).toHaveLength(1));
  expect(statuses(id)).toEqual({ hello: "running" });
  turns[0]!.end();
  await host.inferenceScheduler.waitForIdle();

  const settled = events.filter(({ step }) => step.title === "Submission settled");
  expect(settled).toHaveLength(1);
  expect(settled[0]!.sessionProjection).toMatchObject({
    terminal: true,
    lifecycleState: "completed",
    operationId: null,
    runtimeSummary: { nextStep: 'Look at "hello".' },
  });
  expect(statuses(id)).toEqual({ hello: "completed" });
  // Sizes can't be negative, so a sum of 0 means that none of the three keeps anything of the
  // ended turn.
  expect(host.operationIdBySession.size + host.submissionIdBySession.size + host.registeredSubmissionJobs.size).toBe(0);
});

test("while a turn runs, the user's quit asks", async () => {
  const { host, turns, ask } = openHost();
  const desktop = createTestDesktop();
  // `guardRunningWork` reads the desktop from the options at each call, so one that is put in
  // after the host was opened still gets the guard when the turn begins.
  Object.assign(host.options, { desktop });
  await ask(host.createSessionDraft().id, "hello");
  await eventually(() => expect(turns).toHaveLength(1));
  expect(await desktop.tryQuitting()).toBe(false);
  // 0 is the index of the button that quits. Any other result, as in the attempt before, keeps the
  // program running.
  desktop.answers.push(0);
  expect(await desktop.tryQuitting()).toBe(true);
  turns[0]!.end();
  await host.inferenceScheduler.waitForIdle();
  // With no work left the guard is gone, so this attempt succeeds without a third dialog. The
  // count is read after the attempt because it comes second in the array.
  expect([await desktop.tryQuitting(), desktop.dialogs.length]).toEqual([true, 2]);
});

test("a repeated request is one prompt, whether the first is still under way or not", async () => {
  const { host, ask } = openHost();
  const { id } = host.createSessionDraft();
  const [first, second] = await Promise.all([ask(id, "hello", "same"), ask(id, "hello", "same")]);
  expect(second).toEqual(first);
  // The callers get equal answers but not the same object.
  expect(second).not.toBe(first);
  const later = await ask(id, "hello", "same");
  expect(later.submission?.submissionId).toBe(first.submission?.submissionId);
  expect(later.queue.items).toHaveLength(1);
});

test("four sessions work at once; the fifth begins when one of them ends", async () => {
  const { host, ask, turns, begun } = openHost();
  const prompts = ["one", "two", "three", "four", "five"];
  const answers = [];
  for (const prompt of prompts) answers.push(await ask(host.createSessionDraft().id, prompt));
  expect(answers.map(({ status }) => status)).toEqual(["running", "running", "running", "running", "queued"]);
  expect(answers[4]).toMatchObject({ reason: "global_limit", execution: { activeSlot: false } });
  await eventually(() => expect(begun()).toEqual(prompts.slice(0, 4)));
  // It needn't be the oldest turn that ends: the slot of "three" is as good for the fifth prompt.
  turns[2]!.end();
  await eventually(() => expect(begun()).toEqual(prompts));
});

test("a turn that waits for an approval keeps its slot, and the session's next prompt waits with it", async () => {
  const { host, ask, turns, statuses, begun } = openHost();
  const { id } = host.createSessionDraft();
  await ask(id, "build");
  await eventually(() => expect(turns).toHaveLength(1));
  const [{ submissionId, operationId, end }] = turns as [(typeof turns)[0]];
  const approval = { id: "approval", kind: "command", sessionId: id, detail: "", submissionId, operationId };
  // The approval must be there before `end()`, since it makes the ending turn count as paused and
  // not as completed.
  executionContext.run(id, () => {
    host.pendingApproval = approval as ApprovalRequest;
  });
  end();
  await host.inferenceScheduler.waitForIdle();
  // One of four slots is taken, so the limit isn't the reason for waiting; the session itself is
  // occupied. Idle above means that no turn is running, though the paused one still counts as an
  // active slot.
  expect(await ask(id, "next")).toMatchObject({ status: "queued", reason: "resource_conflict" });
  expect(statuses(id)).toEqual({ build: "paused", next: "queued" });
  expect(host.inferenceScheduler.snapshot().activeSlots).toBe(1);
  expect(host.registeredSubmissionJobs.size).toBe(0);

  // What follows stands in for the approved action's end: the approval goes from both places that
  // hold it, then the submission is settled, its slot given back under the job's id, and the queue
  // resumed.
  host.sessionRuntimeRegistry.require(id).setPendingApproval(null);
  host.pendingApprovalBySession.delete(id);
  const end2 = { submissionId, status: "completed", mutationId: "approved", expectedOperationId: operationId } as const;
  host.settleSubmission(id, end2);
  host.inferenceScheduler.releaseRetainedSlot(`inference-${submissionId}`);
  host.resumePausedSessionQueue(id);
  await eventually(() => expect(begun()).toEqual(["build", "next"]));
});

// Both prompts are in the same session, so the second turn begins after the first has ended, and
// its failure must replace the "completed" that the first one left.
test("a failed turn says so, even where the one before it was a success", async () => {
  const { host, ask, turns, statuses } = openHost();
  const { id } = host.createSessionDraft();
  await ask(id, "good");
  await ask(id, "bad");
  await eventually(() => expect(turns).toHaveLength(1));
  turns[0]!.end();
  await eventually(() => expect(turns).toHaveLength(2));
  turns[1]!.fail(new Error("no model"));
  await host.inferenceScheduler.waitForIdle();
  expect(statuses(id)).toEqual({ good: "completed", bad: "failed" });
  expect(host.sessions.get(id)).toMatchObject({ lifecycleState: "failed", runtimeSummary: { currentPhase: "Failed" } });
});

test("what one session starts in another gets neither its signal nor its permissions", async () => {
  const { host, ask } = openHost();
  const [first, second] = [host.createSessionDraft().id, host.createSessionDraft().id];
  const permission = new AsyncLocalStorage<string>();
  const seen = Promise.withResolvers<unknown>();
  // The first turn queues a prompt in the other session from within its own contexts and then
  // aborts its own tasks. If contexts were inherited, the second turn would see the permission and
  // an aborted signal.
  host.runTurn = async ({ sessionId }) => {
    if (sessionId === first) {
      await permission.run("first", () => ask(second, "from within"));
      for (const { controller } of host.interruptibleSessionTasks.get(first)!) controller.abort();
    } else {
      // Gives the first turn time to abort before the second looks. The expected `false` also
      // shows that the second has a signal of its own, as a missing one would give `undefined`.
      await new Promise(setImmediate);
      seen.resolve([executionContext.getStore(), executionAbortContext.getStore()?.aborted, permission.getStore()]);
    }
    return undefined as never;
  };
  await ask(first, "start");
  expect(await seen.promise).toEqual([second, false, undefined]);
});

// A killed host is simply left as it stands, with its turns open; one that quits is disposed of
// and its turns fail. The next host opens the same folder and must find the same states either
// way.
test.each(["killed", "quit"])(
  "what was accepted outlives a host that is %s, and nothing runs twice",
  async (ending) => {
    const last = openHost();
    const [first, second] = [last.host.createSessionDraft().id, last.host.createSessionDraft().id];
    await last.ask(first, "long");
    await last.ask(first, "waiting");
    // The last to be written is that this one has begun.
    await last.ask(second, "begun");
    await eventually(() => expect(last.begun()).toEqual(["long", "begun"]));
    if (ending === "quit") {
      last.host.dispose();
      for (const { fail } of last.turns) fail(new Error("aborted"));
      // Lets the failed turns be dealt with before the folder is opened again; they must not turn
      // "paused" into "failed".
      await new Promise(setImmediate);
    }
    const next = openHost(last.folder);
    expect(next.statuses(first)).toEqual({ long: "paused", waiting: "queued" });
    // A new prompt ends the paused turn. "waiting" was accepted earlier and therefore begins
    // before "instead", while "long" isn't started again.
    await next.ask(first, "instead");
    await eventually(() => expect(next.begun()).toEqual(["waiting"]));
    expect(next.statuses(second)).toEqual({ begun: "paused" });
  },
);
