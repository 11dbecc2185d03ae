/*
 * Gives a real thread jobs that throw, use up memory, exit or never end, and checks that the
 * worker still answers afterwards.
 */
import { expect, onTestFinished, test } from "vitest";
import { TimeLimitedWorker } from "./time-limited-worker.ts";

function startWorker(timeLimitMs = 60_000) {
  const worker = new TimeLimitedWorker<string, string>({
    script: new URL("./unruly-worker.fixture.ts", import.meta.url),
    timeLimitMs,
    memoryLimitMb: 64,
    messages: { timedOut: "Too slow", outOfMemory: "Too large" },
  });
  onTestFinished(() => worker.stop());
  return worker;
}

test.each([
  ["throw", "Not a document"],
  ["hoard", "Too large"],
  ["exit", "The worker was stopped."],
])("the job %s fails alone", async (job, message) => {
  const worker = startWorker();
  // The jobs run in turn. After "throw" the same thread goes on, while "hoard" and "exit" end
  // theirs, so "b" gets a new one.
  const outcomes = await Promise.allSettled([worker.run("a"), worker.run(job), worker.run("b")]);
  expect(outcomes).toMatchObject([{ value: "A" }, { reason: { message } }, { value: "B" }]);
});

test("an endless job ends at the time limit", async () => {
  await expect(startWorker(50).run("spin")).rejects.toThrow("Too slow");
});

test("an endless job ends with its signal", async () => {
  const worker = startWorker();
  await expect(worker.run("spin", AbortSignal.timeout(50))).rejects.toMatchObject({ name: "TimeoutError" });
  // The signal has ended the thread, so this job also shows that a new one is started.
  await expect(worker.run("a")).resolves.toBe("A");
});
