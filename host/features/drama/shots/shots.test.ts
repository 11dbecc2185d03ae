/*
 * Exercises the ordering of shot videos from the confirmed order to the finished take, mostly
 * against a scripted gateway. A test lays out the gateway's answers by path, orders shots through
 * the host, and waits with `eventually` while the queue works in the background. What counts in
 * the end is the number of submissions, since each one is a video that is paid for. Several tests
 * restart the host or change the project halfway, to show that an order is neither lost nor placed
 * twice.
 */
import { existsSync } from "node:fs";
import { expect, test } from "vitest";
import { bytes, json, refusal } from "../../../../dev/gateway/answer.ts";
import type { StandInGateway } from "../../../../dev/gateway/stand-in-gateway.ts";
import { practiceKey } from "../../../../dev/gateway/stand-in-gateway.ts";
import { ownMediaModel } from "../../../../shared/account/media-models.ts";
import { ORDER_UNCERTAIN } from "../../../../shared/drama/project-records.ts";
import { eventually } from "../../../../shared/eventually.fixture.ts";
import { whenSaved } from "../../../core/storage/when-saved.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import { createTestHost } from "../../../test-host.fixture.ts";
import { findGalleryItem } from "../../media/gateway/gallery-session.ts";
import { startMediaHost } from "../../media/gateway/media-host.fixture.ts";
import { velmoraVideoInput } from "../../media/videos/video-request.ts";
import { watchDramaOrders } from "./cancel-shot.ts";
import { shotRequest } from "./shot-request.ts";

const film = Buffer.from("\0\0\0\x18ftypisom and the rest of a film", "latin1");
const pending = json({ status: "in_progress" });

/**
 * The tests never add shots themselves; they rely on a new project having some already.
 */
const createProject = (host: CorvantaBackendHost) =>
  host.createPromptCorvantaDramaProject({ brief: "雨夜里，一位邮差送出最后一封信。" });

/**
 * Reads the project anew at each call, so that `eventually` sees progress. It looks at the first
 * project only, which is enough as each test creates one.
 */
const attemptsOf = (host: CorvantaBackendHost) =>
  host.listPromptCorvantaDramaProjects().projects[0]!.generationAttempts;

/** The gateway's next videos, each ready after so many looks at it. */
function scriptVideos(gateway: StandInGateway, tasks: string[], polls = 1): void {
  for (const task of tasks) {
    gateway.scriptAnswers("/v1/videos", json({ id: task, status: "queued" }));
    // With `polls` at 1 the task is "in_progress" once and then "completed". A large number keeps
    // it unfinished for as long as a test needs.
    gateway.scriptAnswers(`/v1/videos/${task}`, ...Array(polls).fill(pending), json({ status: "completed" }));
    gateway.scriptAnswers(`/v1/videos/${task}/content`, bytes(film, "video/mp4"));
  }
}

test("the shots of an episode are made side by side, and each is paid once", async () => {
  const { host, gateway, submissions } = await startMediaHost();
  scriptVideos(gateway, ["task-1", "task-2", "task-3"]);
  const { id: projectId, shots } = createProject(host);
  const shotIds = shots.map(({ id }) => id);
  const order = { projectId, shotIds, confirmed: true };
  // The same order twice at once, like a double click. Both calls can plan all three shots, but
  // the one that comes second to the final check finds them queued and adds nothing, so both
  // answers together hold three attempts.
  const answers = await Promise.all([order, order].map(host.generatePromptCorvantaDramaShots));
  expect(answers.flatMap(({ attempts }) => attempts)).toHaveLength(3);
  // `toMatchObject` also compares the length of an array, so a fourth attempt would fail here.
  await eventually(() => expect(attemptsOf(host)).toMatchObject(Array(3).fill({ status: "succeeded" })));
  const paths = gateway.asked.map(({ method, path }) => `${method} ${path}`);
  // The last order went out before the first video was fetched: no shot waited for another to be
  // finished.
  expect(paths.lastIndexOf("POST /v1/videos")).toBeLessThan(paths.indexOf("GET /v1/videos/task-1/content"));
  expect(submissions()).toHaveLength(3);

  const project = host.listPromptCorvantaDramaProjects().projects[0]!;
  expect(project.takes!.every(({ uri }) => existsSync(uri))).toBe(true);
  // The clips follow the order of the shots, whichever video was ready first.
  expect(project.timeline.clips).toMatchObject(shotIds.map((shotId) => ({ shotId })));
  const { entries } = host.listPromptCorvantaDramaGenerationLogs({ projectId });
  expect(entries).toMatchObject(Array(3).fill({ type: "video", status: "succeeded", logAvailable: true }));
});

test("a shot that is made again has its new video in the cut, also if it was edited meanwhile", async () => {
  const { host, gateway } = await startMediaHost();
  scriptVideos(gateway, ["task-1", "task-2"]);
  const { id: projectId, shots } = createProject(host);
  const order = { projectId, shotIds: [shots[0]!.id], confirmed: true };
  await host.generatePromptCorvantaDramaShots(order);
  await eventually(() => expect(attemptsOf(host)).toMatchObject([{ status: "succeeded" }]));
  // Without `regenerate` a shot whose latest attempt succeeded isn't needed, and no second attempt
  // would be made.
  await host.generatePromptCorvantaDramaShots({ ...order, regenerate: true });
  // The edit comes after the order was accepted, so it no longer stops it. It reaches the project
  // directly because the list hands out the live document.
  host.listPromptCorvantaDramaProjects().projects[0]!.shots[0]!.prompt = "别的画面";
  await eventually(() => expect(attemptsOf(host)[1]).toMatchObject({ status: "succeeded" }));
  const { timeline } = host.listPromptCorvantaDramaProjects().projects[0]!;
  // Exactly one clip, with the take of the second attempt: the new video replaces the old one in
  // the cut instead of following it.
  expect(timeline.clips).toMatchObject([{ takeId: attemptsOf(host)[1]!.takeId }]);
});

test("a video that was paid for arrives after failed looks, a missing account and a restart", async () => {
  const { host, gateway, submissions, restart } = await startMediaHost();
  gateway.scriptAnswers("/v1/videos", json({ id: "task-1", status: "queued" }));
  // Three kinds of failed looks and one plain "in_progress". Used twice with one more pending
  // answer they make 4 + 4 + 1 = 9 answers, which is why the wait below is for more than 8 polls.
  const setbacks = [refusal(503, "busy", "busy"), { status: 200, cut: true }, refusal(500, "oops", "oops"), pending];
  gateway.scriptAnswers("/v1/videos/task-1", ...setbacks, ...setbacks, pending);
  gateway.scriptAnswers("/v1/videos/task-1/content", bytes(film, "video/mp4"));
  const { id: projectId, shots } = createProject(host);
  await host.generatePromptCorvantaDramaShots({ projectId, shotIds: [shots[0]!.id], confirmed: true });
  // The count is absent until there has been a poll, which reads as 0.
  const polls = () => host.dramaGenerationQueue.list()[0]!.pendingPollCount ?? 0;
  await eventually(() => expect(polls()).toBeGreaterThan(8));

  await host.disconnectAccount();
  // Taken after the account is gone, so the further polls counted from here all happen without
  // one.
  const before = polls();
  await eventually(() => expect(polls()).toBeGreaterThan(before + 5));
  // A missing account doesn't fail the attempt. It stays "running" and its message tells the user
  // about the account.
  await eventually(() =>
    expect(attemptsOf(host)).toMatchObject([{ status: "running", errorMessage: expect.stringContaining("账号") }]),
  );
  // The restarted host is another object; from here on everything must be read through `next`.
  const next = await restart();
  gateway.scriptAnswers("/v1/videos/task-1", json({ status: "completed" }));
  await next.connectAccount({ apiKey: practiceKey, siteId: "production" });
  await eventually(() => expect(attemptsOf(next)).toMatchObject([{ status: "succeeded", takeId: expect.any(String) }]));
  // Still the one submission from before the restart: the job went back to its old task instead of
  // ordering again.
  expect(submissions()).toHaveLength(1);
});

test("a run that failed before anything was sent is tried again, and then pays once", async () => {
  const { host, gateway, submissions } = await startMediaHost();
  scriptVideos(gateway, ["task-1"]);
  const { id: projectId, shots } = createProject(host);
  // The real method is kept before it is replaced, so that the second call can go through to it.
  const { assertVelmoraMediaCreation } = host;
  // Counts all calls, the one let through included. One failed run and one repeated run make 2.
  let refusals = 0;
  Object.assign(host, {
    assertVelmoraMediaCreation(...args: Parameters<typeof assertVelmoraMediaCreation>) {
      refusals += 1;
      if (refusals === 1) throw new Error("velmora_catalog_unavailable");
      return assertVelmoraMediaCreation(...args);
    },
  });
  await host.generatePromptCorvantaDramaShots({ projectId, shotIds: [shots[0]!.id], confirmed: true });
  await eventually(() => expect(attemptsOf(host)).toMatchObject([{ status: "succeeded" }]));
  expect(refusals).toBe(2);
  expect(submissions()).toHaveLength(1);
});

// After a broken answer or a 502 nobody can tell whether the gateway took the order, so the
// attempt carries `ORDER_UNCERTAIN`. A 400 is a clear no, and the attempt has no error code.
test.each([
  ["was cut off", { status: 200, cut: true }, ORDER_UNCERTAIN],
  ["the gateway gave up", refusal(502, "bad_gateway", "no"), ORDER_UNCERTAIN],
  ["was refused", refusal(400, "content_policy", "no"), undefined],
])("an order that %s says whether it may have been charged, also after a restart", async (_, answer, errorCode) => {
  const { host, gateway, restart } = await startMediaHost();
  gateway.scriptAnswers("/v1/videos", answer);
  const { id: projectId, shots } = createProject(host);
  await host.generatePromptCorvantaDramaShots({ projectId, shotIds: [shots[0]!.id], confirmed: true });
  await eventually(() => expect(attemptsOf(host)).toMatchObject([{ status: "failed" }]));
  // Read from the restarted host, so the code must have been stored with the attempt.
  expect(attemptsOf(await restart())[0]!.errorCode).toBe(errorCode);
});

test("the user's own model is asked for what it makes", () => {
  const project = createProject(createTestHost());
  const [shot] = project.shots;
  const own = ownMediaModel("video", "film");
  // The shot asks for 15 seconds at 1:1, but the only model on offer is the user's own. The
  // request is fitted to it and comes out as 12 seconds at 16:9.
  const request = shotRequest({ ...project, ratio: "1:1" }, { ...shot!, durationMs: 15_000 }, "", [own]);
  expect(velmoraVideoInput(request, [])).toMatchObject({ model: own.id, aspectRatio: "16:9", durationSeconds: 12 });
});

test("an order is refused when the storyboard changes while it is prepared", async () => {
  const { host, submissions } = await startMediaHost();
  const project = createProject(host);
  const { id } = project.shots[0]!;
  // Not awaited yet. The order copies the state of the storyboard before its first wait, so the
  // edit in the next line falls between that copy and the comparison at the end.
  const answer = host.generatePromptCorvantaDramaShots({ projectId: project.id, shotIds: [id], confirmed: true });
  host.listPromptCorvantaDramaProjects().projects[0]!.shots[0]!.prompt = "别的画面";
  await expect(answer).rejects.toThrow("分镜已发生变化，请重新确认生成");
  // The refusal comes before any attempt is added, so the project shows no trace of the order.
  expect(attemptsOf(host)).toEqual([]);
  expect(submissions()).toEqual([]);
});

test("notes that leave no room for a shot's text are named before anything is ordered", async () => {
  const { host, submissions } = await startMediaHost();
  const { id: projectId, shots } = createProject(host);
  // The notes alone stay below the limit of 20,000, but together with the shot's text and the
  // style line they pass it. So saving them works and only the order is refused.
  host.savePromptCorvantaDramaSettlement({ projectId, notes: { lighting: "光".repeat(19_999) } });
  const order = { projectId, shotIds: [shots[0]!.id], confirmed: true };
  await expect(host.generatePromptCorvantaDramaShots(order)).rejects.toThrow("创作总览的说明太长");
  expect(submissions()).toEqual([]);
});

test("an order that the disk refused isn't placed later either", async () => {
  const { host, submissions } = await startMediaHost();
  const { id: projectId, shots } = createProject(host);
  const { saved } = host;
  // Wraps the operation so that its answer waits for the save, with `watchDramaOrders` to deal
  // with the orders when that save fails.
  const order = whenSaved(host, host.generatePromptCorvantaDramaShots, () => watchDramaOrders(host));
  Object.assign(host, { saved: () => Promise.reject(new Error("full")) });
  await expect(order({ projectId, shotIds: [shots[0]!.id], confirmed: true })).rejects.toThrow("full");
  // Saving works again before the queue is drained. Otherwise the failing disk, and not the
  // cancellation, might be what keeps the order from going out.
  Object.assign(host, { saved });
  await host.drainDramaQueue();
  expect([attemptsOf(host).map(({ status }) => status), submissions()]).toEqual([["cancelled"], []]);
});

test("of a deleted drama the ordered videos are fetched for the video studio, and no others are paid for", async () => {
  const { host, gateway, submissions } = await startMediaHost();
  gateway.scriptAnswers("/v1/videos", json({ id: "task-1", status: "queued" }));
  gateway.scriptAnswers("/v1/videos/task-1", pending);
  gateway.scriptAnswers("/v1/videos/task-1/content", bytes(film, "video/mp4"));
  const { id: projectId, shots } = createProject(host);
  const order = (shot: number) => ({ projectId, shotIds: [shots[shot]!.id], confirmed: true });
  await host.generatePromptCorvantaDramaShots(order(0));
  // Once the job is polling, the first video has been ordered and will be paid for. Only then is
  // the second shot ordered and the project deleted, so the two jobs are caught on either side of
  // the payment.
  await eventually(() => expect(host.dramaGenerationQueue.list()).toMatchObject([{ phase: "polling" }]));
  await host.generatePromptCorvantaDramaShots(order(1));
  host.deletePromptCorvantaDramaProject({ projectId, confirmed: true });
  // The task may finish only now, after its project is gone.
  gateway.scriptAnswers("/v1/videos/task-1", json({ status: "completed" }));
  const jobs = () => host.dramaGenerationQueue.list();
  await eventually(() => expect(jobs()).toMatchObject([{ status: "succeeded" }, { status: "cancelled" }]));
  expect(submissions()).toHaveLength(1);
  // With no project to take it, the video is found in the session of the video studio that bears
  // the job's id.
  const session = host.sessions.get(`prompt-corvanta-video-job-${jobs()[0]!.jobId}`);
  expect(findGalleryItem(session, "video", jobs()[0]!.jobId)).toMatchObject({ status: "completed" });
});

test("a cancelled shot keeps its attempt and can be ordered anew", async () => {
  const { host, gateway } = await startMediaHost();
  // So many pending answers that the first video can't finish before it is cancelled.
  scriptVideos(gateway, ["task-1"], 1_000);
  const { id: projectId, shots } = createProject(host);
  const order = { projectId, shotIds: [shots[0]!.id], confirmed: true };
  await host.generatePromptCorvantaDramaShots(order);
  await eventually(() => expect(host.dramaGenerationQueue.list()).toMatchObject([{ phase: "polling" }]));
  host.cancelPromptCorvantaDramaShot({ projectId, shotId: shots[0]!.id });
  const { entries } = host.listPromptCorvantaDramaGenerationLogs({ projectId });
  expect(entries).toMatchObject([{ status: "cancelled", errorMessage: "镜头视频生成已取消" }]);
  scriptVideos(gateway, ["task-2"]);
  // The same order without `regenerate` is enough, since a cancelled latest attempt counts as
  // needing a video.
  await host.generatePromptCorvantaDramaShots(order);
  await eventually(() => expect(attemptsOf(host)).toMatchObject([{ status: "cancelled" }, { status: "succeeded" }]));
});
