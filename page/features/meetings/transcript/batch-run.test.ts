/*
 * Checks how `BatchRun` queues, retries, drops and cancels batches, with a fake transcription
 * service in place of the host. The helper hands in its batches without a pause, so the first is
 * in flight while the others wait, and each test then waits for the queue to settle before it
 * looks at statuses, texts and prompts.
 */
import { expect, test, vi } from "vitest";
import type { MeetingResult } from "../../../../shared/meetings/records.ts";
import { BatchRun } from "./batch-run.ts";

/**
 * A failure arrives as a resolved answer, not as a rejection; `as const` keeps `ok` the literal
 * false.
 */
const failure = { ok: false, error: "offline" } as const;

function startRun(batchCount: number, answer: (call: number) => Promise<MeetingResult<{ text: string }>>) {
  const prompts: string[] = [];
  // `push` returns the new length, so `answer` receives the number of the request, counted from 1
  // and including second attempts.
  const run = new BatchRun(
    "",
    (_, prompt) => answer(prompts.push(prompt)),
    () => {},
  );
  for (let index = 0; index < batchCount; index++) run.handleLiveBatchBlob(new Blob(["sound"]), index * 20_000);
  return { run, prompts, statuses: () => run.batches.map(({ status }) => status) };
}

// Of eight batches the first is in flight and six wait, so the eighth pushes out the second, at
// 00:20. The third is therefore the second request.
test("a slow service costs the oldest waiting batch, and each request carries the text before it", async () => {
  const { run, prompts } = startRun(8, async (call) => ({ ok: true, text: ` text ${call}` }));
  await run.waitForLiveBatchesSettled();
  expect(run.markdown.split("\n").slice(0, 3)).toEqual([
    "[00:00] text 1",
    "[00:20] （该片段未转写）",
    "[00:40] text 2",
  ]);
  expect(prompts.slice(0, 3)).toEqual(["", "text 1", "text 2"]);
});

test("a batch fails after two attempts and can be retried, while only the newest failures keep their sound", async () => {
  const answer = vi.fn<Parameters<typeof startRun>[1]>().mockResolvedValue(failure);
  const { run, prompts } = startRun(0, answer);
  // Waiting after each batch keeps the queue empty, so none is dropped: 21 batches with two
  // attempts make 42 requests. The sound of 20 is kept, which leaves the first without any.
  for (let index = 0; index < 21; index++) {
    run.handleLiveBatchBlob(new Blob(["sound"]), index);
    await run.waitForLiveBatchesSettled();
  }
  expect([prompts.length, run.hasWords, run.lastFailure]).toEqual([42, false, "offline"]);
  answer.mockResolvedValue({ ok: true, text: "back" });
  for (const batch of run.batches.slice(0, 2)) run.retryLiveBatch(batch);
  await run.waitForLiveBatchesSettled();
  expect([run.batches[0]!.status, run.batches[1]!.text, run.lastFailure]).toEqual(["failed", "back", ""]);
});

test("once a recording is over, what a service that was away or slow has missed is sent again", async () => {
  const answer = vi.fn<Parameters<typeof startRun>[1]>().mockResolvedValue(failure);
  const { run, statuses } = startRun(9, answer);
  await run.waitForLiveBatchesSettled();
  // The eighth and ninth batches push out the second and third, which are dropped; the other seven
  // fail.
  expect([run.hasGaps, new Set(statuses())]).toEqual([true, new Set(["failed", "dropped"])]);
  answer.mockResolvedValue({ ok: true, text: "back" });
  await run.settleWithRetries();
  expect([run.hasGaps, new Set(statuses())]).toEqual([false, new Set(["done"])]);
});

test("after a cancel the batch in flight is finished and no other is sent", async () => {
  const { run, statuses } = startRun(3, async () => ({ ok: true, text: "said" }));
  run.cancel();
  await run.waitForLiveBatchesSettled();
  expect(statuses()).toEqual(["done", "discarded", "discarded"]);
});
