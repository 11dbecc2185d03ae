/*
 * Drives the queue's mutations through a working host and checks which prompts run, and in what
 * order. The tests start from one running turn with three prompts behind it; most then change the
 * queue, end the turns one by one and compare the prompts that began. Mutation ids matter here:
 * using one again stands for a late repeat of the same request.
 */
import { expect, test } from "vitest";
import { eventually } from "../../../../shared/eventually.fixture.ts";
import { openHost } from "../working-host.fixture.ts";

/** A thread that works on "first" while "a", "b" and "c" wait. */
async function threadWithQueue() {
  const opened = openHost();
  const { host, ask, turns } = opened;
  const { id: sessionId } = host.createSessionDraft();
  await ask(sessionId, "first");
  const ids: Record<string, string> = {};
  for (const prompt of ["a", "b", "c"]) ids[prompt] = (await ask(sessionId, prompt)).submission!.submissionId;
  // Once the first turn has begun, the other prompts are sure to be waiting behind it.
  await eventually(() => expect(turns).toHaveLength(1));
  const change = (prompt: string, mutationId: string) => ({ sessionId, submissionId: ids[prompt]!, mutationId });
  /** Ends one turn after the other and returns the order in which they came. */
  const runAll = async () => {
    // The list grows while the loop runs, as ending a turn lets the next prompt begin.
    for (let next = 0; next < turns.length; next++) {
      turns[next]!.end();
      // Either the next turn has begun or no job is left, which ends the loop.
      await eventually(() => expect(turns.length > next + 1 || host.registeredSubmissionJobs.size === 0).toBe(true));
    }
    return opened.begun();
  };
  return { ...opened, sessionId, ids, change, runAll };
}

test("prompts run in the order that the user gives them", async () => {
  const { host, sessionId, ids, runAll } = await threadWithQueue();
  const reorder = (...prompts: string[]) =>
    host.reorderQueuedSubmissions({
      sessionId,
      orderedSubmissionIds: prompts.map((prompt) => ids[prompt]!),
      mutationId: "reorder",
    });
  // An order must name every waiting prompt; this one leaves out b.
  expect(() => reorder("c", "a")).toThrow("Queued submission order is stale");
  reorder("c", "a", "b");
  expect(await runAll()).toEqual(["first", "c", "a", "b"]);
});

test("a steered prompt runs next, and in its old place when that is taken back", async () => {
  const { host, change, runAll } = await threadWithQueue();
  host.steerQueuedSubmission(change("b", "steer b"));
  host.steerQueuedSubmission(change("c", "steer c"));
  // b loses its steer and falls back behind a, while c stays ahead of both.
  host.unsteerQueuedSubmission(change("b", "unsteer b"));
  expect(await runAll()).toEqual(["first", "c", "a", "b"]);
});

test("a cancelled prompt never runs, a restored one does, even when the cancellation is repeated late", async () => {
  const { host, sessionId, ids, change, runAll } = await threadWithQueue();
  for (const prompt of ["a", "b"]) host.cancelQueuedSubmission(change(prompt, `cancel ${prompt}`));
  host.restoreQueuedSubmission(change("b", "restore b"));
  // Has the mutation id of the first cancellation, so it must not undo the restore.
  host.cancelQueuedSubmission(change("b", "cancel b"));
  expect(host.inferenceScheduler.snapshot().queuedJobIds).toEqual([`inference-${ids.b}`, `inference-${ids.c}`]);
  expect(await runAll()).toEqual(["first", "b", "c"]);
  // The answers come in the order of asking: first, a, b, c.
  const states = [...host.inferenceAcceptances.get(sessionId)!.values()].map(({ execution }) => execution.state);
  expect(states).toEqual(["completed", "cancelled", "completed", "completed"]);
});

test("the page hears of a prompt as soon as it leaves the queue", async () => {
  const { events, ids, turns } = await threadWithQueue();
  turns[0]!.end();
  await eventually(() => expect(turns).toHaveLength(2));
  expect(events.at(-1)?.sessionProjection).toMatchObject({
    lifecycleState: "active",
    queue: { activeSubmissionId: ids.a },
    execution: { turnMessageId: turns[1]!.turnMessageId },
  });
});

test("an edited prompt runs as edited; one that has begun can't be changed any more", async () => {
  const { host, sessionId, change, turns, runAll } = await threadWithQueue();
  host.editQueuedSubmission({ ...change("a", "edit"), prompt: "better", attachments: [] });
  const begun = { sessionId, submissionId: turns[0]!.submissionId, mutationId: "late" };
  // The running prompt is known to the queue but can't be changed; an unknown id fails earlier, at
  // the ownership check.
  expect(() => host.cancelQueuedSubmission(begun)).toThrow("Queue mutation failed: not_mutable");
  expect(() => host.cancelQueuedSubmission({ ...begun, submissionId: "other" })).toThrow(
    `Submission other is not owned by session ${sessionId}.`,
  );
  expect(await runAll()).toEqual(["first", "better", "b", "c"]);
});
