import { existsSync, readdirSync } from "node:fs";
import { dirname, join } from "node:path";
import { expect, onTestFinished, test, vi } from "vitest";
import { type Answer, bytes, json, refusal } from "../../../../dev/gateway/answer.ts";
import { practiceKey, type StandInGateway } from "../../../../dev/gateway/stand-in-gateway.ts";
import { eventually } from "../../../../shared/eventually.fixture.ts";
import { PROMPT_CORVANTA_IMAGE_FEEDBACK as feedback } from "../../../../shared/media/image-feedback.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import { shownItems, startMediaHost, videoOrder } from "../gateway/media-host.fixture.ts";

/**
 * The first bytes of an MP4: a big-endian box length of 0x18, which is 24, then "ftyp" and the
 * brand "isom". Latin-1 turns each character into one byte, so the zeros and the length survive.
 */
const film = Buffer.from("\0\0\0\x18ftypisom and the rest of a film", "latin1");
const jobsOf = (host: CorvantaBackendHost) => host.promptCorvantaVideoGenerationQueue.snapshot().jobs;
/**
 * Counts status reads only. The download has a longer path, which the exact comparison leaves out.
 */
const polls = (gateway: StandInGateway) => gateway.asked.filter(({ path }) => path === "/v1/videos/task-1");

/** The next creation gets a task whose reads meet these answers first, and then succeed. */
function scriptTask(gateway: StandInGateway, first: { status?: Answer[]; content?: Answer[] } = {}): void {
  // The order of the answers matters: the given failures come first and the success last, so a job
  // must read again to get past them.
  gateway.scriptAnswers("/v1/videos", json({ id: "task-1", status: "queued" }));
  gateway.scriptAnswers("/v1/videos/task-1", ...(first.status ?? []), json({ status: "completed" }));
  gateway.scriptAnswers("/v1/videos/task-1/content", ...(first.content ?? []), bytes(film, "video/mp4"));
}

/** A task whose first status read stays open until the returned function is called. */
function holdTask(gateway: StandInGateway): () => void {
  // The answer itself carries the promise, so the gateway has the request but doesn't reply yet.
  // After the release this read says "in_progress", and it takes another one to see the task
  // completed.
  const { promise: heldUntil, resolve } = Promise.withResolvers<void>();
  scriptTask(gateway, { status: [{ ...json({ status: "in_progress" }), heldUntil }] });
  return resolve;
}

test("a video that is ordered later doesn't wait for the first, and a repeated order joins its job", async () => {
  const { host, gateway, folder, submissions } = await startMediaHost();
  const release = holdTask(gateway);
  const statuses: string[] = [];
  const first = host.enqueuePromptCorvantaVideoGeneration(videoOrder(), ({ job }) => statuses.push(job.status));
  const again = host.enqueuePromptCorvantaVideoGeneration(videoOrder());
  // One poll means that the first job is now stuck in its held read. Without this wait the second
  // order could overtake it and prove nothing.
  await eventually(() => expect(polls(gateway)).toHaveLength(1));
  // This await can only end while the first job is still held, since the release comes after it.
  const second = await host.enqueuePromptCorvantaVideoGeneration(videoOrder({ jobId: "video-job-two" }));
  expect(second.promptCorvantaVideoJob).toMatchObject({ status: "succeeded", outputMimeType: "video/mp4" });
  release();
  expect((await again).session.id).toBe((await first).session.id);
  // Progress may repeat a status. The set drops repeats and keeps the order in which they first
  // appeared.
  expect([...new Set(statuses)]).toEqual(["queued", "running", "succeeded"]);
  expect(shownItems(host).map(({ path }) => dirname(path))).toEqual([1, 2].map(() => join(folder, "generated_videos")));
  // The same job id with another prompt is refused as a different request instead of joining the
  // job.
  const changed = await host.enqueuePromptCorvantaVideoGeneration(videoOrder({ prompt: "别的" }));
  expect(changed.runtimeSummary.blockingReason).toContain("另一个请求");
  // Four orders, but two submissions: one for the first job and one for "video-job-two". The
  // repeated and the changed order add none.
  expect(submissions()).toHaveLength(2);
});

// The texts differ in what they say about money: after a 429 there is usually no charge, while
// after a 500 there may have been one. In the last two cases it stays uncertain whether the order
// arrived.
test.each<[string, Answer, string | RegExp]>([
  ["429", refusal(429, "rate_limited", "slow down"), /过于频繁.*通常不会扣费/],
  ["500", refusal(500, "oops", "oops"), "可能已经扣费"],
  ["a cut connection", { status: 200, cut: true }, feedback.submissionUncertain],
  ["an answer without a task id", json({ id: "not an id" }), feedback.submissionUncertain],
])("a creation that meets %s fails for good", async (_, answer, text) => {
  const { host, gateway, submissions } = await startMediaHost();
  gateway.scriptAnswers("/v1/videos", answer);
  const { promptCorvantaVideoJob } = await host.enqueuePromptCorvantaVideoGeneration(videoOrder());
  expect(promptCorvantaVideoJob!.errorMessage).toMatch(text);
  expect(jobsOf(host)).toMatchObject([{ status: "failed" }]);
  // Running the same order directly, past the queue, must not create a second task either.
  await host.runPromptCorvantaVideoGen(videoOrder());
  expect(submissions()).toHaveLength(1);
});

// In each case the task exists at the gateway and only reading it goes wrong, so the job has to go
// on with the same task.
test.each<[string, Parameters<typeof scriptTask>[1]]>([
  ["a poll that answers 500", { status: [refusal(500, "oops", "oops")] }],
  ["a poll that doesn't find the new task", { status: [refusal(404, "not_found", "not yet")] }],
  ["a cut download", { content: [{ status: 200, headers: { "content-type": "video/mp4" }, body: film, cut: true }] }],
])("after %s the video isn't shown as failed, and the next pass brings it", async (_, first) => {
  const { host, gateway, folder, submissions } = await startMediaHost();
  scriptTask(gateway, first);
  const { promptCorvantaVideoJob, runtimeSummary } = await host.enqueuePromptCorvantaVideoGeneration(videoOrder());
  const support = { velmoraTaskId: "task-1" };
  // The task id has to be kept here, because the next pass reads that task instead of ordering a
  // new one.
  expect(promptCorvantaVideoJob).toMatchObject({ status: "running", errorCode: "velmora_video_pending", support });
  expect(runtimeSummary.blockingReason).toContain("不会再次扣费");
  await host.drainPromptCorvantaVideoQueue();
  await eventually(() => expect(jobsOf(host)).toMatchObject([{ status: "succeeded" }]));
  // Exactly one file, also after the cut download, so no partial film is left beside the whole
  // one.
  expect(readdirSync(join(folder, "generated_videos"))).toEqual([expect.stringMatching(/\.mp4$/)]);
  expect(submissions()).toHaveLength(1);
});

// One task is reported as failed by the gateway. The other is reported as completed, but its bytes
// are HTML despite the "video/mp4" header, so the content itself must be checked.
test.each<[string, Parameters<typeof scriptTask>[1]]>([
  ["视频生成失败", { status: [json({ status: "failed" })] }],
  ["不是有效的 MP4", { content: [bytes(Buffer.from("<html>not a film</html>"), "video/mp4")] }],
])("a task that ends with %s is not tried again", async (text, first) => {
  const { host, gateway } = await startMediaHost();
  scriptTask(gateway, first);
  await host.enqueuePromptCorvantaVideoGeneration(videoOrder());
  expect(jobsOf(host)).toMatchObject([{ status: "failed", errorMessage: expect.stringContaining(text) }]);
});

test("a job waits for the account that paid for it", async () => {
  const { host, gateway, submissions } = await startMediaHost();
  const release = holdTask(gateway);
  const answer = host.enqueuePromptCorvantaVideoGeneration(videoOrder());
  await eventually(() => expect(polls(gateway)).toHaveLength(1));
  // The account goes away while the status read is open, so the job finds out only after the
  // release.
  await host.disconnectAccount();
  release();
  await eventually(() => expect(jobsOf(host)).toMatchObject([{ status: "deferred" }]));
  expect(host.sessions.get(jobsOf(host)[0]!.sessionId)!.summary).toMatch(/账号已更换.*不会再次扣费/);
  await host.connectAccount({ apiKey: practiceKey, siteId: "production" });
  // The promise of the original order is still open after the deferral and resolves once the same
  // account is back.
  expect((await answer).promptCorvantaVideoJob!.status).toBe("succeeded");
  expect(submissions()).toHaveLength(1);
});

test("the next start resumes a running job, and doesn't bring back the deleted thread of a finished one", async () => {
  const { host, gateway, submissions, restart, events } = await startMediaHost();
  const told = () => events.flatMap(({ step }) => (step?.title.startsWith("Prompt Corvanta") ? [step.title] : []));
  // The release function is dropped on purpose: the first host never gets its answer, and only the
  // restarted one can finish the job.
  holdTask(gateway);
  void host.enqueuePromptCorvantaVideoGeneration(videoOrder());
  await eventually(() => expect(polls(gateway)).toHaveLength(1));
  const next = await restart();
  await eventually(() => expect(jobsOf(next)).toMatchObject([{ status: "succeeded" }]));
  expect(shownItems(next)).toMatchObject([{ status: "completed" }]);
  // Two hosts worked on the job, yet its start and its end are each told once.
  expect(told()).toEqual(["Prompt Corvanta video started", "Prompt Corvanta video completed"]);
  expect(submissions()).toHaveLength(1);
  // The job has ended by now, so the next start must not rebuild its thread from what is still
  // stored about it.
  next.deleteSession({ sessionId: jobsOf(next)[0]!.sessionId });
  expect(shownItems(await restart())).toEqual([]);
});

test("a thread that was saved before its job ended catches up at the start", async () => {
  const { host, gateway, restart } = await startMediaHost();
  scriptTask(gateway);
  const { session } = await host.enqueuePromptCorvantaVideoGeneration(videoOrder());
  const [done] = shownItems(host);
  // Puts the finished item back to "generating" without a path, as if the thread had been saved
  // before the end of the job.
  host.saveVelmoraGallery(host.sessions.get(session.id)!, { ...done!, status: "generating", path: "" }, "video");
  expect(shownItems(await restart())).toEqual([done]);
});

test("a paid video still reaches the workspace when its thread is deleted", async () => {
  const { host, gateway } = await startMediaHost();
  const release = holdTask(gateway);
  const answer = host.enqueuePromptCorvantaVideoGeneration(videoOrder());
  await eventually(() => expect(polls(gateway)).toHaveLength(1));
  host.deleteSession({ sessionId: jobsOf(host)[0]!.sessionId });
  release();
  // The caller gets an error because there is no thread to answer in, but the job still counts as
  // succeeded and its receipt names an existing file.
  await expect(answer).rejects.toMatchObject({ code: "velmora_session_deleted" });
  expect(jobsOf(host)).toMatchObject([{ status: "succeeded" }]);
  expect(existsSync(host.velmoraMediaReceipts.receipts[0]!.verifiedOutputPath!)).toBe(true);
  expect(shownItems(host)).toEqual([]);
});

test("while the gateway keeps failing, a job is taken up ever more rarely", async () => {
  const { host, gateway } = await startMediaHost();
  // Eight refusals are enough for the seven delays checked below, so no success ends the series
  // early.
  scriptTask(gateway, { status: Array(8).fill(refusal(503, "down", "down")) });
  const timers = vi.spyOn(globalThis, "setTimeout");
  onTestFinished(() => timers.mockRestore());
  // Finds the queue's own timers by the identity of their callback, and turns milliseconds into
  // seconds.
  const wakes = () =>
    timers.mock.calls.filter(([run]) => run === host.drainPromptCorvantaVideoQueue).map(([, ms]) => ms! / 1_000);
  await host.enqueuePromptCorvantaVideoGeneration(videoOrder());
  await eventually(async () => {
    // Drains by hand instead of waiting minutes for the timers, and stops at seven, since a
    // further pass would add a delay and break the exact comparison.
    if (wakes().length < 7) await host.drainPromptCorvantaVideoQueue();
    // The delay doubles from 5 seconds up to 160; the next would be 320, but it is capped at 300.
    expect(wakes()).toEqual([5, 10, 20, 40, 80, 160, 300]);
  });
});
