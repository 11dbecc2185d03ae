/*
 * Checks the generation queue through its public methods: waiting and retries, polling,
 * cancelling, file checks, one job per attempt, recovery and stopping. startQueue gives a test its
 * queue, with a clock set by hand and a log of the changes. The workers take the gateway's place
 * by throwing or by answering a file. No test sleeps: wait moves the clock, and the next drain
 * sees which jobs have become due.
 */
import { writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { gatewayBilling } from "../../../../shared/account/media-billing.ts";
import type { DramaGenerationJob } from "../../../../shared/drama/generation-records.ts";
import { StoredRecords } from "../../../core/storage/stored-records.ts";
import { createTestFolder } from "../../../test-folder.fixture.ts";
import type { NewDramaJob } from "./frozen-request.ts";
import {
  createPromptCorvantaDramaGenerationQueue,
  type DramaQueueWorker,
  DramaVideoPendingError,
  RetryableDramaError,
} from "./generation-queue.ts";
import { storedDramaJobs } from "./restore-jobs.ts";

/**
 * The ids of shot and attempt derive from the job's id, so orders with different ids clash only
 * when a test overrides these.
 */
const order = (id: string, members: Partial<NewDramaJob> = {}): NewDramaJob => ({
  ...{ id, projectId: "project", shotId: `shot-${id}`, attemptId: `attempt-${id}`, providerId: "velmora" },
  ...{ prompt: "海浪", durationMs: 5_000, mode: "H3" },
  request: { ...gatewayBilling, providerId: "velmora", prompt: "海浪", ratio: "9:16", durationSeconds: 5 },
  ...members,
});

/** A queue whose clock only moves when it is told to. */
function startQueue(initial?: DramaGenerationJob[]) {
  let now = Date.parse("2026-01-01T00:00:00.000Z");
  const changes: string[] = [];
  const queue = createPromptCorvantaDramaGenerationQueue({
    now: () => new Date(now).toISOString(),
    initial: initial && { jobs: initial },
    onChange: ({ id, status }) => changes.push(`${id} ${status}`),
  });
  const dueIn = (id: string) => Date.parse(queue.get(id)!.nextAttemptAt!) - now;
  return { queue, changes, dueIn, wait: (ms: number) => (now += ms) };
}

/**
 * Throws the given errors one by one, one per run, across several drains.
 */
const failing =
  (...errors: Error[]): DramaQueueWorker =>
  async () => {
    throw errors.shift()!;
  };

test("a passing failure is met with a longer wait each time, and the third one ends the job", async () => {
  const { queue, dueIn, wait } = startQueue();
  queue.enqueue(order("one"));
  const worker = failing(...[1, 2, 3].map((count) => new RetryableDramaError(`busy ${count}`)));
  await queue.drain(worker);
  expect(dueIn("one")).toBe(1_000);
  // The clock hasn't moved, so this drain finds nothing due and runCount stays 1.
  await queue.drain(worker);
  expect(queue.get("one")).toMatchObject({ runCount: 1, errorMessage: "busy 1" });
  wait(1_000);
  await queue.drain(worker);
  // The wait doubles: 1000 ms after the first failure, 2000 after the second.
  expect(dueIn("one")).toBe(2_000);
  wait(2_000);
  await queue.drain(worker);
  expect(queue.get("one")).toMatchObject({ status: "failed", errorMessage: "busy 3", nextAttemptAt: null });
});

test("a video that is still being made uses up no try, and the next job runs meanwhile", async () => {
  const { queue, wait, dueIn } = startQueue();
  for (const id of ["one", "two"]) queue.enqueue(order(id));
  const resumed: boolean[] = [];
  const pending: DramaQueueWorker = async ({ jobId }, context) => {
    resumed.push(context.resumed);
    throw new DramaVideoPendingError(`task of ${jobId}`);
  };
  for (let poll = 0; poll < 5; poll += 1) {
    await queue.drain(pending);
    wait(1_000);
  }
  // Both jobs run once in each of five rounds. The first round orders them, and the other four
  // make eight resumed runs.
  expect(resumed).toEqual([false, false, ...Array(8).fill(true)]);
  // Job one has now run six times with five polls, which counts as a single failure and gives the
  // first wait of 1000 ms. Job two gets a plain error, which isn't retryable, and ends.
  await queue.drain(failing(new RetryableDramaError("busy"), new Error("refused")));
  expect(dueIn("one")).toBe(1_000);
  expect(queue.list()).toMatchObject([{ status: "queued", pendingPollCount: 5 }, { status: "failed" }]);
});

test("a cancelled job stays cancelled, whatever its run still brings", async () => {
  const { queue, changes } = startQueue();
  const file = join(createTestFolder(), "video.mp4");
  writeFileSync(file, "film");
  queue.enqueue(order("one"));
  await queue.drain(async ({ id, jobId }, { signal }) => {
    // The cancel comes from inside the run, so the worker still answers a good file afterwards.
    // succeed then finds the job cancelled and leaves it alone.
    queue.cancel(id);
    expect(signal.aborted).toBe(true);
    return { jobId, outputUri: file };
  });
  expect(changes).toEqual(["one queued", "one running", "one cancelled"]);
  expect(queue.get("one")).toMatchObject({ errorMessage: "Generation cancelled", outputUri: null });
});

test.each([
  ["relative.mp4", "must be an absolute local file"],
  ["/nowhere/video.mp4", "missing or empty"],
  ["", "no local video artifact"],
])("a run that answers the file %j fails its job", async (outputUri, message) => {
  const { queue } = startQueue();
  queue.enqueue(order("one"));
  // succeed throws while it checks the file, and the drain turns that into a failure without a
  // retry.
  const [job] = await queue.drain(async ({ jobId }) => ({ jobId, outputUri }));
  expect(job).toMatchObject({ status: "failed", errorMessage: expect.stringContaining(message) });
});

test("an attempt has one job for ever", () => {
  const { queue, changes } = startQueue();
  const job = queue.enqueue(order("one"));
  expect(queue.enqueue(order("one"))).toBe(job);
  // A new id doesn't help: the project and attempt lead to the first job.
  expect(queue.enqueue(order("two", { attemptId: "attempt-one", shotId: "shot-one" }))).toBe(job);
  expect(changes).toHaveLength(1);
  expect(() => queue.enqueue(order("one", { attemptId: "other" }))).toThrow("another project or attempt");
  expect(() => queue.enqueue(order("two", { attemptId: "attempt-one" }))).toThrow("belongs to another shot");
  expect(() => queue.retry("one")).toThrow("Create a new generation attempt");
});

test("after a crash the interrupted job is due at once and only resumed", async () => {
  const first = startQueue().queue;
  first.enqueue(order("one"));
  // Claimed and never finished, the job is left in the state that a crash would store.
  const running = first.claimNext()!;
  const { queue } = startQueue([running]);
  expect(queue.get("one")).toMatchObject({ status: "queued", errorMessage: "Recovered after host restart" });
  let wasResumed = false;
  await queue.drain(async (_, { resumed }) => {
    wasResumed = resumed;
    throw new Error("refused");
  });
  expect(wasResumed).toBe(true);
});

test("a stopped queue starts nothing and changes nothing", async () => {
  const { queue, changes } = startQueue();
  queue.enqueue(order("one"));
  queue.stop();
  // The worker has no errors to throw and isn't called at all.
  expect(await queue.drain(failing())).toEqual([]);
  expect(queue.cancel("one").status).toBe("queued");
  expect(queue.nextWakeAt()).toBeUndefined();
  expect(() => queue.enqueue(order("two"))).toThrow("stopped");
  expect(changes).toHaveLength(1);
});

test("a damaged job is left out, and the others are restored", () => {
  const job = startQueue().queue.enqueue(order("one"));
  // The four entries are a request bound to another job, a good job, an unknown status and no job
  // at all. Only the second survives.
  const jobs = [{ ...job, request: { ...job.request, jobId: "two" } }, job, { ...job, id: "three", status: "?" }, null];
  const stored = new StoredRecords({ promptCorvantaDramaGenerationQueue: { schemaVersion: 1, jobs } }, () => true);
  expect(storedDramaJobs(stored)).toEqual([job]);
  expect(startQueue(storedDramaJobs(stored)).queue.list()).toEqual([job]);
});
