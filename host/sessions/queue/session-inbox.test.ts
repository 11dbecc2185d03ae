/*
 * Tests the queue of one session through the public methods of `DurableSessionInbox`, from
 * enqueueing and claiming to pausing, undoing and reloading. Each test opens its own inbox with
 * `openInbox`, whose helpers bring prompts into the state a case needs. Most checks look at the
 * returned result, which holds either the changed prompt or a reason, and some at the whole
 * snapshot.
 */
import { expect, test } from "vitest";
import type { PromptAttachmentSnapshot } from "../../../shared/session/queue/submission.ts";
import { DurableSessionInbox, type SessionInboxOptions } from "./session-inbox.ts";

const attachment: PromptAttachmentSnapshot = {
  id: "a",
  name: "plan.pdf",
  path: "/w/plan.pdf",
  kind: "file",
  source: "drop",
  mimeType: null,
  size: 1,
};

/** An inbox whose clock stands still until it is moved and whose prompts are named after their text. */
function openInbox(options: Partial<SessionInboxOptions> = {}) {
  const clock = { time: Date.parse("2026-01-01T08:00:00.000Z") };
  const now = () => new Date(clock.time).toISOString();
  const inbox = new DurableSessionInbox({ sessionId: "thread", now, ...options });
  let changes = 0;
  // Each call gives a new id, since a repeated one would get the stored answer and change nothing.
  const next = () => `change-${++changes}`;
  const add = (prompt: string) => {
    // The id follows from the text, so a test can repeat this very change: "one" is added under
    // "add-one".
    const result = inbox.enqueue({ mutationId: `add-${prompt}`, prompt, attachments: [] });
    if (!result.ok) throw new Error(result.reason);
    return result.submission.submissionId;
  };
  // The default operation id is the one that the test of failed preparations expects later.
  const claim = (id: string, operationId = "operation") =>
    inbox.claim(id, { mutationId: next(), operationId, turnMessageId: `turn-${id}` });
  // A prompt has to be claimed before it can run. The results aren't checked here, so a refusal
  // shows only in a later assertion.
  const run = (id: string, operationId?: string) => {
    claim(id, operationId);
    inbox.markRunning(id, next());
  };
  return { inbox, clock, next, add, claim, run };
}

const shown = (inbox: DurableSessionInbox) => inbox.snapshot().items.map(({ prompt, status }) => `${prompt} ${status}`);

test("a repeated change gets the first answer and the queue of today", () => {
  // With room for one active prompt, "one" fills the queue and "two" is refused.
  const { inbox, add, run, next } = openInbox({ maxActiveSubmissions: 1 });
  const first = add("one");
  const refused = inbox.enqueue({ mutationId: "two", prompt: "two", attachments: [] });
  expect(refused).toMatchObject({ ok: false, reason: "queue_full" });
  run(first);
  // Completing "one" frees the place, so the second refusal of "two" can come only from the stored
  // answer.
  inbox.settle(first, "completed", next());

  expect(inbox.enqueue({ mutationId: "two", prompt: "two", attachments: [] })).toMatchObject({ reason: "queue_full" });
  // Whichever change asks: the id has its answer. The host stores the queue that comes with it, so it must not be old.
  expect(inbox.cancel(first, "add-one")).toEqual({
    ok: true,
    submission: expect.objectContaining({ submissionId: first, status: "queued" }),
    snapshot: inbox.snapshot(),
  });
  // The cancel under a used id has changed nothing: "one" is still completed, though the answer
  // shows it as queued.
  expect(shown(inbox)).toEqual(["one completed"]);
});

test("a change without an id is refused and leaves no trace", () => {
  const { inbox } = openInbox();
  // An id of nothing but spaces counts as missing, and the refusal isn't stored either.
  expect(inbox.enqueue({ mutationId: " ", prompt: "one", attachments: [] })).toMatchObject({ reason: "empty" });
  expect(inbox.mutationResultsSnapshot()).toEqual({});
});

test("a prompt comes in without text only when it brings an attachment", () => {
  const { inbox, next } = openInbox();
  const enqueue = (attachments: PromptAttachmentSnapshot[]) =>
    inbox.enqueue({ mutationId: next(), prompt: " ", attachments });
  expect(enqueue([])).toMatchObject({ reason: "empty" });
  expect(enqueue([attachment])).toMatchObject({ submission: { attachments: [attachment] } });
});

test("a cancelled steering prompt comes back to its place within five seconds", () => {
  const { inbox, clock, add, next } = openInbox();
  add("one");
  const id = add("two");
  const anchor = { turnMessageId: "turn", afterSequence: 3, submittedAt: "2026-01-01T08:00:00.000Z" };
  expect(inbox.steer(id, next(), anchor)).toMatchObject({
    submission: { status: "steering", steeringMessage: anchor },
  });

  // The undo time is the clock's 08:00:00 plus five seconds.
  expect(inbox.cancel(id, next())).toMatchObject({ submission: { undoExpiresAt: "2026-01-01T08:00:05.000Z" } });
  // One millisecond before the end the undo still works, and the prompt gets back its steering
  // state and its sequence number 1.
  clock.time += 4_999;
  expect(inbox.restore(id, next())).toMatchObject({ submission: { status: "steering", steerSequence: 1 } });

  inbox.cancel(id, next());
  expect(shown(inbox)).toEqual(["one queued", "two cancelled"]);
  // The second cancel came at 4,999 ms, so its time ends at 9,999 ms. The clock now stands exactly
  // there, which is already too late.
  clock.time += 5_000;
  expect(inbox.restore(id, next())).toMatchObject({ reason: "undo_expired" });
  // After the expired attempt the prompt is hidden instead of cancelled.
  expect(shown(inbox)).toEqual(["one queued", "two hidden"]);
});

test("an operation claims the next prompt or the one it was started for, while no other is at work", () => {
  const { inbox, add, claim, next } = openInbox();
  const [one, two, three] = ["one", "two", "three"].map(add) as [string, string, string];
  // Steering puts "three" ahead of "one" and "two", though it was added last.
  inbox.steer(three, next());
  const claimNext = () => inbox.claimNext({ mutationId: next(), operationId: "o", turnMessageId: "t" });
  expect(claimNext()).toMatchObject({ submission: { prompt: "three", status: "claimed", operationId: "o" } });
  expect(claimNext()).toMatchObject({ reason: "not_mutable" });
  // A claim by id is held back by running work just as `claimNext` is.
  expect(claim(one)).toMatchObject({ reason: "not_mutable" });
  inbox.settle(three, "failed", next());

  // A claim by id may pass over "one", which still waits in front.
  expect(claim(two)).toMatchObject({ submission: { prompt: "two", status: "claimed" } });
  inbox.settle(two, "failed", next());
  expect(claim(two)).toMatchObject({ reason: "not_mutable" });
  claim(one);
  inbox.settle(one, "failed", next());
  // All three have failed, so nothing is left to claim. That is `not_found`, while `not_mutable`
  // above meant that another prompt was at work.
  expect(claimNext()).toMatchObject({ reason: "not_found" });
});

test("a paused prompt goes on under a new operation or ends where it is", () => {
  const { inbox, add, run, next } = openInbox();
  const id = add("one");
  run(id, "first");
  // The last argument names the operation that settles, which lets the inbox turn away one that no
  // longer owns the prompt.
  inbox.settle(id, "paused", next(), "first");
  expect(inbox.edit(id, { mutationId: next(), prompt: "new", attachments: [] })).toMatchObject({
    reason: "not_mutable",
  });
  expect(
    inbox.resumePaused(id, { mutationId: next(), expectedOperationId: "first", operationId: "second" }),
  ).toMatchObject({ submission: { status: "claimed", operationId: "second", parentOperationId: "first" } });
  // The resumed prompt is claimed but not yet running, so it can't be completed, though it can be
  // paused again.
  expect(inbox.settle(id, "completed", next())).toMatchObject({ reason: "not_mutable" });
  // Operation "first" lost the prompt to "second" and may no longer settle it.
  expect(inbox.settle(id, "paused", next(), "first")).toMatchObject({ reason: "not_mutable" });
  inbox.settle(id, "paused", next(), "second");
  // `settlePaused` ends a prompt straight from its pause, without a resume in between.
  expect(inbox.settlePaused(id, "completed", next(), "second")).toMatchObject({ submission: { status: "completed" } });
});

test("a prompt that failed before the model was asked is reopened as paused, but not beside running work", () => {
  const { inbox, add, run, next } = openInbox();
  const [failed, other] = ["one", "two"].map(add) as [string, string];
  run(failed);
  inbox.settle(failed, "failed", next());
  // The second prompt is at work, which blocks the retry until it is settled.
  run(other);
  const retry = () => inbox.retryFailedPreparation(failed, { mutationId: next(), expectedOperationId: "operation" });
  expect(retry()).toMatchObject({ reason: "not_mutable" });
  inbox.settle(other, "completed", next());
  // The reopened prompt keeps the turn message of its first claim, so it goes on in the same turn.
  expect(retry()).toMatchObject({ submission: { status: "paused", turnMessageId: `turn-${failed}` } });
});

test("a turn takes in a steering prompt only while it is one", () => {
  const { inbox, add, next } = openInbox();
  const id = add("one");
  const consume = (submissionId: string) =>
    inbox.consumeSteer(submissionId, { mutationId: next(), operationId: "o", turnMessageId: "t" });
  // A prompt that is merely queued and an unknown id get the same reason.
  expect([consume(id), consume("unknown")]).toMatchObject([{ reason: "not_mutable" }, { reason: "not_mutable" }]);
  inbox.steer(id, next());
  // The steering prompt is completed at once, without being claimed or run, and takes the ids of
  // the turn that took it in.
  expect(consume(id)).toMatchObject({ submission: { status: "completed", operationId: "o", turnMessageId: "t" } });
});

test("a new order names every waiting prompt once", () => {
  const { inbox, add, run, next } = openInbox();
  const [one, two, three] = ["one", "two", "three"].map(add) as [string, string, string];
  // A running prompt no longer waits, so a valid order names exactly "two" and "three".
  run(one);
  // In turn: a repeated id, a blank one, a list that lacks "three", and one that names the running
  // "one".
  for (const [ids, message] of [
    [[two, two], "Queued submission order contains duplicate ids."],
    [[two, " "], "Queued submission order contains empty ids."],
    [[two], "Queued submission order is stale; refresh the queue and try again."],
    [[one, two], "Queued submission order is stale; refresh the queue and try again."],
  ] as const) {
    expect(() => inbox.reorder(ids)).toThrow(message);
  }
  inbox.reorder([three, two]);
  // A prompt added after the reordering must not get in front of "three".
  add("four");
  inbox.settle(one, "completed", next());
  expect(inbox.claimNext({ mutationId: next(), operationId: "o", turnMessageId: "t" })).toMatchObject({
    submission: { prompt: "three", queueOrder: 0, revision: 3 },
  });
});

test("after a restart everything goes on where it stood", () => {
  const before = openInbox();
  const id = before.add("one");
  before.inbox.steer(id, "steer");
  before.inbox.cancel(before.add("two"), "cancel");
  // The round trip through JSON leaves only what a store could keep.
  const [queue, results] = JSON.parse(
    JSON.stringify([before.inbox.snapshot(), before.inbox.mutationResultsSnapshot()]),
  );

  // The twin shares its id with the first item, and the "broken" item has an unknown status; both
  // must be dropped on loading.
  const twin = { ...queue.items[0], prompt: "a twin" };
  const initial = { ...queue, items: [...queue.items, twin, { ...twin, submissionId: "broken", status: "lost" }] };
  // This result refers to a prompt that the queue doesn't hold, so it must be dropped too.
  const stray = { ...results.steer, snapshot: { ...results.steer.snapshot, items: [{ ...twin, submissionId: "x" }] } };
  const { inbox, add, next } = openInbox({ initial, initialMutationResults: { ...results, stray } });
  expect(inbox.snapshot()).toEqual(queue);
  expect(inbox.mutationResultsSnapshot()).toEqual(results);
  // The new clock starts at the same time as the old one, so the undo of "two" is still open.
  expect(inbox.restore(queue.items[1].submissionId, next())).toMatchObject({ ok: true });
  const third = add("three");
  // The counters go on from the loaded queue: two prompts and one steer came before, hence 3 and
  // 2.
  expect(inbox.steer(third, next())).toMatchObject({ submission: { enqueueSequence: 3, steerSequence: 2 } });
});

test("what is stored of the changes doesn't grow with the thread", () => {
  const { inbox, add, run, next } = openInbox();
  const complete = (prompt: string) => {
    const id = add(prompt);
    run(id);
    return inbox.settle(id, "completed", next()).snapshot;
  };
  // Sixty prompts come first, so the size is measured once the history is already long.
  for (let prompt = 1; prompt <= 60; prompt++) complete(`${prompt}`);
  const size = () => JSON.stringify(inbox.mutationResultsSnapshot()).length;
  const early = size();
  const before = inbox.snapshot();
  for (let prompt = 100; prompt < 200; prompt++) complete(`${prompt}`);
  // A hundred more prompts may add at most a tenth, which leaves room for longer ids but not for a
  // result kept per change.
  expect(size()).toBeLessThan(early * 1.1);
  // `toBe` compares identity: later changes must reuse the object of an untouched prompt instead
  // of copying it.
  expect(inbox.snapshot().items[0]).toBe(before.items[0]);
});

test("no caller can change a prompt behind the inbox's back", () => {
  const { inbox } = openInbox();
  const attachments = [attachment];
  const { snapshot } = inbox.enqueue({ mutationId: "m", prompt: "one", attachments });
  // Emptying the caller's array afterwards must not reach the queued prompt, which keeps its
  // attachment.
  attachments.pop();
  // Writing to a frozen object this way throws a TypeError. If the snapshot were empty, the plain
  // fallback object would accept the write and the test would fail.
  expect(() => Object.assign(snapshot.items[0] ?? {}, { status: "running" })).toThrow(TypeError);
  expect(inbox.snapshot().items[0]).toMatchObject({ status: "queued", attachments: [{ id: "a" }] });
});
