/*
 * Drives the scheduler with jobs that run until the test ends them, so each test decides when a
 * slot, a session, a provider or a lease becomes free. What `enqueue` returns tells whether a job
 * started or why it waits; `startedJobIds()`, `snapshot()` and the ids of running jobs then show
 * what was started in its place. Leases taken outside jobs, cancellation, waiting and disposal are
 * checked against the same kind of open-ended work.
 */
import { AsyncLocalStorage } from "node:async_hooks";
import { setImmediate as nextTick } from "node:timers/promises";
import { expect, test } from "vitest";
import type { InferenceJob, SchedulerSnapshot } from "./inference-job.ts";
import { InferenceScheduler, type InferenceSchedulerOptions } from "./inference-scheduler.ts";

/** A scheduler whose jobs are sessions' only ones and run until they are ended by their id. */
function openScheduler(options: InferenceSchedulerOptions = {}) {
  const scheduler = new InferenceScheduler(options);
  // Holds a job from the moment its `run` is called until its work settles, in the order of
  // starting.
  const running = new Map<string, PromiseWithResolvers<void>>();
  const enqueue = (id: string, change: Partial<InferenceJob> = {}) =>
    scheduler.enqueue({
      id,
      sessionId: id,
      submissionId: id,
      operationId: `operation-${id}`,
      providerId: "provider",
      priority: "submission",
      resource: { workspacePath: "/w", ownedPaths: [], access: "read" },
      run: () => {
        const work = Promise.withResolvers<void>();
        running.set(id, work);
        return work.promise.finally(() => running.delete(id));
      },
      ...change,
    });
  const end = async (id: string, error?: Error) => {
    if (error) running.get(id)?.reject(error);
    else running.get(id)?.resolve();
    // The scheduler reacts to the end of work in promise callbacks; waiting for `setImmediate`
    // lets them run before the test looks.
    await nextTick();
  };
  return { scheduler, enqueue, end, runningIds: () => [...running.keys()] };
}

const started = { status: "running", reason: null, position: null };
const queued = (reason: string, position = 0) => ({ status: "queued", reason, position });

test("four sessions work at once; the fifth starts when one ends, however it ends", async () => {
  const { enqueue, end, runningIds } = openScheduler();
  expect(["a", "b", "c", "d"].map((id) => enqueue(id))).toEqual([started, started, started, started]);
  // Four is the default number of slots, as no option is given here.
  expect(enqueue("e")).toEqual(queued("global_limit"));
  await end("b", new Error("The provider is down"));
  expect(runningIds()).toEqual(["a", "c", "d", "e"]);
});

test("a session has one job, a provider no more than its cap", async () => {
  // Caps are brought into the range from 1 to the number of slots: 0 counts as 1 and 9 as 4, while
  // a provider without a cap gets 4.
  const { scheduler, enqueue, end } = openScheduler({ providerCaps: { small: 0, big: 9 } });
  enqueue("a", { providerId: "small" });
  // This job uses another provider than "a", so the shared session is its only obstacle.
  expect(enqueue("a2", { sessionId: "a" })).toEqual(queued("session_busy"));
  expect(enqueue("b", { providerId: "small" })).toEqual(queued("provider_limit", 1));
  // Starts past the two jobs in the queue, since what blocks them doesn't concern it.
  expect(enqueue("c")).toEqual(started);
  expect(scheduler.snapshot()).toMatchObject({
    activeSlots: 2,
    providerStates: { small: { cap: 1, active: 1, queued: 1 }, big: { cap: 4 }, provider: { cap: 4, queued: 1 } },
    queuedReasons: { a2: "session_busy", b: "provider_limit" },
  });
  // Frees both the session for "a2" and the one place at "small" for "b", so the queue empties in
  // one go.
  await end("a");
  expect(scheduler.snapshot().queuedJobIds).toEqual([]);
});

test("compaction goes before steering before prompts, each in its own order", async () => {
  const { scheduler, enqueue, end } = openScheduler({ maxActiveSlots: 1 });
  enqueue("now");
  enqueue("second", { prioritySequence: 2 });
  enqueue("first", { prioritySequence: 1 });
  // The sequence counts only within a priority: 9 among steering jobs still goes before 1 among
  // prompts.
  enqueue("steered", { priority: "steer", prioritySequence: 9 });
  enqueue("compaction", { priority: "compaction" });
  // Shares its sequence with "first", so the order of arrival decides between them.
  enqueue("also first", { prioritySequence: 1 });
  const order = ["compaction", "steered", "first", "also first", "second"];
  expect(scheduler.snapshot().queuedJobIds).toEqual(order);

  // Moves "second" ahead of "steered", whose sequence is 9; the job that already runs can't be
  // moved any more.
  expect(scheduler.reprioritize("second", "steer", 0)).toBe(true);
  expect(scheduler.reprioritize("now", "steer", 0)).toBe(false);
  for (const id of ["now", "compaction", "second"]) await end(id);
  expect(scheduler.startedJobIds()).toEqual(["now", "compaction", "second", "steered"]);
});

test("a turn that waits for an approval keeps slot and session, but nothing else", async () => {
  // With a cap of 1, "b" can start later only if the retained slot of "a" no longer counts for the
  // provider.
  const { scheduler, enqueue, end } = openScheduler({ maxActiveSlots: 2, providerCaps: { provider: 1 } });
  enqueue("a", { retainSlotAfterRun: () => true });
  const wholeWorkspace = { workspacePath: "/w", ownedPaths: [], access: "unknown" } as const;
  const events: string[] = [];
  // Access "unknown" to the workspace conflicts with the read lease of "a", so this has to wait
  // until that work ends.
  const lease = scheduler.withResourceLease(wholeWorkspace, async () => events.push("leased"));
  const ended = scheduler.waitForJob("a").then(() => events.push("ended"));
  await nextTick();
  expect(events).toEqual([]);

  await end("a");
  await Promise.all([lease, ended]);
  // Sorted because the test doesn't care which of the two comes first.
  expect(events.sort()).toEqual(["ended", "leased"]);
  // A retained slot doesn't keep the scheduler from being idle.
  await scheduler.waitForIdle();
  expect(enqueue("b")).toEqual(started);
  // The retained slot and "b" fill both slots; the other provider rules out the cap as the reason.
  expect(enqueue("c", { providerId: "other" })).toEqual(queued("global_limit"));
  expect(enqueue("a2", { sessionId: "a", providerId: "other" })).toEqual(queued("session_busy", 1));
  // The freed slot goes to "c", which is first in line; "a2" has its session free now but finds
  // both slots taken.
  expect(scheduler.releaseRetainedSlot("a")).toBe(true);
  expect(scheduler.releaseRetainedSlot("a")).toBe(false);
  expect(scheduler.startedJobIds()).toEqual(["a", "b", "c"]);
});

test("a cancelled job leaves the queue at once, or its slot when its work has ended", async () => {
  const { scheduler, enqueue, end } = openScheduler({ maxActiveSlots: 1 });
  let signal: AbortSignal | undefined;
  const work = Promise.withResolvers<void>();
  enqueue("a", {
    // Would keep the slot after a normal end; the start of "c" below shows that a cancelled job
    // gives it up all the same.
    retainSlotAfterRun: () => true,
    run: (given) => {
      signal = given;
      return work.promise;
    },
  });
  enqueue("b");
  enqueue("c");
  const waits = scheduler.waitForJob("b");
  expect(scheduler.cancel("b")).toBe("queued");
  // Waiting for a job that is cancelled in the queue resolves rather than rejects.
  await waits;

  expect(scheduler.cancel("a")).toBe("running");
  expect(signal?.aborted).toBe(true);
  // A second cancel finds nothing, although the work hasn't ended and still holds the only slot,
  // which is why "c" stays queued.
  expect(scheduler.cancel("a")).toBe("not_found");
  expect(scheduler.snapshot().queuedJobIds).toEqual(["c"]);
  work.resolve();
  await scheduler.waitForJob("a");
  await nextTick();
  expect(scheduler.startedJobIds()).toEqual(["a", "c"]);
  await end("c");
  await scheduler.waitForIdle();
});

test("a job that waited acts in the name of whoever brought it", async () => {
  const { enqueue, end } = openScheduler({ maxActiveSlots: 1 });
  const caller = new AsyncLocalStorage<string>();
  const seen: (string | undefined)[] = [];
  caller.run("a", () => enqueue("a"));
  // This job is started by the end of "a", outside the `caller.run` that queued it, yet its `run`
  // must see the store from the time of `enqueue`.
  caller.run("b", () => enqueue("b", { run: async () => seen.push(caller.getStore()) }));
  await end("a");
  expect(seen).toEqual(["b"]);
});

test("waiting for a job can be given up", async () => {
  const { scheduler, enqueue } = openScheduler();
  enqueue("a");
  const abort = new AbortController();
  const waits = scheduler.waitForJob("a", abort.signal);
  abort.abort();
  await expect(waits).rejects.toThrow("Waiting for job a was cancelled");
  // An aborted signal rejects even for an unknown id; without a signal, waiting for an unknown job
  // resolves at once.
  await expect(scheduler.waitForJob("unknown", abort.signal)).rejects.toThrow("Waiting for job unknown was cancelled");
  await scheduler.waitForJob("unknown");
});

test("writes to the same files take turns, and a failed one gives way too", async () => {
  const { scheduler } = openScheduler();
  const write = (...ownedPaths: string[]) => ({ workspacePath: "/w", ownedPaths, access: "write" }) as const;
  const first = Promise.withResolvers<never>();
  const failing = scheduler.withResourceLease(write("src"), () => first.promise, "execution-1");
  const events: string[] = [];
  // "src/a.ts" lies inside "src", so this waits for the first lease, while "lib" overlaps with
  // neither and goes ahead.
  const second = scheduler.withResourceLease(write("src/a.ts"), async ({ jobId, ownedPaths }) => {
    events.push(`${jobId} ${ownedPaths}`);
  });
  await scheduler.withResourceLease(write("lib"), async () => events.push("elsewhere"));
  expect(events).toEqual(["elsewhere"]);
  first.reject(new Error("The disk is full"));
  await expect(failing).rejects.toThrow("The disk is full");
  await second;
  // Given no job id, the lease carries "resource-lease"; its path comes out absolute, resolved
  // against the workspace.
  expect(events).toEqual(["elsewhere", "resource-lease /w/src/a.ts"]);
  // One for each lease, the one whose work failed included.
  expect(scheduler.snapshot().releaseCount).toBe(3);
});

test("a disposed scheduler stops everything and takes nothing more", async () => {
  const reports: SchedulerSnapshot[] = [];
  const { scheduler, enqueue } = openScheduler({ maxActiveSlots: 1, onStateChanged: (state) => reports.push(state) });
  const signals: AbortSignal[] = [];
  enqueue("a", {
    run: (signal) => {
      signals.push(signal);
      // This work never settles and ignores its signal, so the waits below can end only if
      // disposal doesn't wait for it.
      return new Promise(() => {});
    },
  });
  enqueue("b");
  const unknown = { workspacePath: "/w", ownedPaths: [], access: "unknown" } as const;
  // Blocked by the read lease of "a", it is still in line at disposal and is therefore refused.
  const lease = scheduler.withResourceLease(unknown, async () => {});
  const waits = ["a", "b"].map((id) => scheduler.waitForJob(id));
  scheduler.dispose();
  await expect(lease).rejects.toThrow("scheduler disposed");
  // Waits for jobs resolve on disposal, both for the running one and for the queued one, whereas
  // requests for leases reject.
  await Promise.all([...waits, scheduler.waitForIdle()]);
  expect(signals[0]?.aborted).toBe(true);
  expect(reports.at(-1)).toMatchObject({ activeSlots: 0, queuedJobIds: [] });
  expect(enqueue("c")).toEqual({ status: "rejected", reason: "queue_full", position: null });
  await expect(scheduler.withResourceLease(unknown, async () => {})).rejects.toThrow("scheduler disposed");
});
