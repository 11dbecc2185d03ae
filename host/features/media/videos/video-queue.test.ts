/*
 * Tests the video queue with workers that the test itself ends, so that the order of starts, the
 * slots and the saved states can be checked step by step. A helper opens a queue and records each
 * started job's context by id. After each drain or end it waits one turn of the event loop, in
 * which the queue's microtasks settle.
 */
import { setImmediate as nextTurn } from "node:timers/promises";
import { expect, test } from "vitest";
import { videoOrder } from "../gateway/media-host.fixture.ts";
import {
  createPromptCorvantaVideoGenerationQueue,
  type PromptCorvantaVideoQueueWorkerContext,
  type VideoQueueOptions,
  type VideoWorker,
} from "./video-queue.ts";

function openQueue(options?: VideoQueueOptions) {
  const queue = createPromptCorvantaVideoGenerationQueue(options);
  const runs = new Map<string, PromptCorvantaVideoQueueWorkerContext & { end(): void }>();
  // The promise stays pending until the test calls end, which keeps the job "running" and its slot
  // taken.
  const worker: VideoWorker = ({ id }, context) => new Promise((end) => runs.set(id, { ...context, end }));
  return {
    queue,
    runs,
    add: (id: string, ownerId = "a") =>
      queue.enqueue({
        id,
        ownerId,
        fingerprint: id,
        request: videoOrder(),
        sessionId: id,
        projectPath: "",
        outputDirectory: "",
      }),
    async drain(ownerId = "a") {
      // Not awaited, since the pass ends only when its running jobs do.
      void queue.drain(worker, ownerId);
      await nextTurn();
    },
    async end(id: string) {
      runs.get(id)!.end();
      await nextTurn();
    },
    statuses: () => queue.snapshot().jobs.map(({ status }) => status),
  };
}

test("an owner has five open jobs and runs two; one whose fate is unknown keeps its place and its slot", async () => {
  const { queue, runs, add, drain, end, statuses } = openQueue();
  for (const id of "12345") add(id);
  add("6", "b");
  await drain();
  // Returns the pass that already serves owner "a", so job 6 stays queued throughout.
  await drain("b");
  runs.get("1")!.markUnknown("still at work");
  await end("1");
  expect(statuses()).toEqual(["unknown", "running", "queued", "queued", "queued", "queued"]);
  await expect(queue.waitFor("a", "1")).resolves.toMatchObject({ mustResume: true });
  // Job 1 is "unknown" and counts as unfinished, so owner "a" still has five. Once job 2 succeeds
  // there are four, and the same call passes.
  expect(() => add("7")).toThrow("video_queue_full");
  await end("2");
  expect(statuses()).toEqual(["unknown", "succeeded", "running", "queued", "queued", "queued"]);
  expect(add("7").status).toBe("queued");
});

test("after a stop, only a job whose submission had started is resumed, and it goes first", async () => {
  const before = openQueue();
  for (const id of "12") before.add(id);
  await before.drain();
  before.runs.get("2")!.markSubmissionStarted();
  // Ending job 2 after the stop leaves its status "running", just as a crash would.
  before.queue.stop();
  await before.end("2");
  const { runs, drain, end } = openQueue({ initial: before.queue.snapshot(), concurrency: 1 });
  await drain();
  // With one slot, job 1 can start only after job 2 has ended.
  await end("2");
  expect([...runs].map(([id, { resumeOnly }]) => [id, resumeOnly])).toEqual([
    ["2", true],
    ["1", false],
  ]);
});

test("a store that fails stops the submission and leaves no pass or waiter hanging", async () => {
  let isFull = false;
  const { queue, add } = openQueue({
    persist() {
      if (isFull) throw new Error("disk full");
    },
  });
  add("1");
  // Set only after the job was added, because adding it would throw as well.
  isFull = true;
  const waiting = queue.waitFor("a", "1");
  // The failed save throws inside the worker, which fails the job. The save of that failure is
  // swallowed, so the waiter is still resolved.
  await queue.drain(async (_, context) => context.markSubmissionStarted());
  await expect(waiting).resolves.toMatchObject({ status: "failed", errorMessage: "disk full" });
});
