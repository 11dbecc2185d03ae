import { existsSync, globSync, readdirSync, readFileSync, rmSync, symlinkSync, writeFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { expect, test, vi } from "vitest";
import { type Answer, json, refusal } from "../../../../dev/gateway/answer.ts";
import { drawPicture } from "../../../../dev/gateway/media/drawing.ts";
import { practiceKey } from "../../../../dev/gateway/stand-in-gateway.ts";
import { eventually } from "../../../../shared/eventually.fixture.ts";
import {
  CHARGED_WITHOUT_IMAGE,
  NOT_CHARGED_AGAIN,
  type PromptCorvantaImageProgress,
  type PromptCorvantaImageRequest,
  type PromptCorvantaMediaTask,
} from "../../../../shared/media/generation.ts";
import { PROMPT_CORVANTA_IMAGE_FEEDBACK as feedback } from "../../../../shared/media/image-feedback.ts";
import { revisionsOf } from "../../../../shared/media/targets/change-targets.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import { createTestDesktop } from "../../../test-desktop.fixture.ts";
import { createTestFolder } from "../../../test-folder.fixture.ts";
import { ResultFiles } from "../../../velmora/media-execution/result-files.ts";
import { imageOrder, shownItems, startMediaHost, videoOrder } from "../gateway/media-host.fixture.ts";

const generations = "/v1/images/generations";
/**
 * Never settles. An answer held by it leaves the request open, as when the app ends before the
 * gateway has replied.
 */
const never = new Promise(() => {});
const picture = await drawPicture("reference", { width: 64, height: 64 }, "");
/**
 * The answer carries the picture itself, so no download has to follow it.
 */
const inline = json({ data: [{ b64_json: picture.toString("base64") }] });
/**
 * Runs an order to its end and returns its first picture. Calling it again without members repeats
 * the same order, which several tests use to try again.
 */
const firstItem = async (host: CorvantaBackendHost, members?: PromptCorvantaImageRequest) =>
  (await host.runPromptCorvantaImageGen(imageOrder(members))).promptCorvantaBatch!.items[0]!;

test("four pictures arrive two at a time, each in its own thread, and their cost is looked up", async () => {
  const { host, folder, submissions, events } = await startMediaHost();
  const reference = join(folder, "cat.png");
  writeFileSync(reference, picture);
  const common = { prompt: "一只猫", aspectRatio: "1:1" };
  // The tasks cover a plain order, a reference with a role, a single reference in the other
  // member, and two further models.
  const tasks = [
    common,
    { ...common, referenceImagePaths: [reference], referenceImageRoles: ["style"] },
    { ...common, model: "gemini-nano-banana-2.1", referenceImagePath: reference },
    { ...common, model: "gpt-image-2.5-flare-c" },
  ];
  const reports: PromptCorvantaImageProgress[] = [];
  const { promptCorvantaBatch } = await host.runPromptCorvantaImageGen(imageOrder({ tasks }), (progress) =>
    reports.push(progress),
  );
  const { items, batchId } = promptCorvantaBatch!;

  // The first report comes before a job has started, so all four still wait.
  expect(reports[0]).toMatchObject({ queuedCount: 4 });
  // The highest count over all reports shows both that two did run together and that a third never
  // joined them.
  expect(Math.max(...reports.map(({ activeCount }) => activeCount))).toBe(2);
  expect(new Set(items.map(({ sessionId }) => sessionId)).size).toBe(4);
  for (const item of items) {
    expect(item).toMatchObject({ status: "completed", label: expect.stringMatching(/\.png · 1024x1024$/) });
    expect(dirname(item.path)).toBe(join(folder, "generated_images", batchId));
  }
  // The order with a reference is sent as a form to another address than the plain ones. The file
  // goes under a neutral name, so the user's own file name isn't passed on.
  const form = submissions().find(({ path }) => path.endsWith("edits"))!.body as FormData;
  expect(form.get("image[]")).toMatchObject({ name: "reference-0.png", size: picture.length });
  // The second item belongs to the task with the "style" role, which the check of the references
  // below relies on.
  const session = host.sessions.get(items[1]!.sessionId!)!;
  // The events of all four threads are mixed, so they are narrowed down to the steps of this one.
  const told = events.flatMap(({ step, sessionId }) => (step && sessionId === session.id ? [step.title] : []));
  expect(told).toEqual(["Prompt Corvanta image started", "Prompt Corvanta image completed"]);
  expect(session.runtimeSummary).toMatchObject({ state: "completed", currentPhase: "生成已完成" });
  // The reference is known by the id of the thread's own attachment, not by a path.
  expect(revisionsOf(session).imageTasks[items[1]!.id]!.context.references).toEqual([
    { id: session.attachmentMemory![0]!.id, name: "cat.png", kind: "image", role: "style" },
  ]);

  // The actual amounts are compared after the billing has been recovered, which is a step of its
  // own apart from the pictures' arrival.
  await host.recoverVelmoraMediaBilling();
  const billed = (await host.getPromptCorvantaMediaTasks()).map(({ billing }) => billing.actualAmount);
  expect(billed).toEqual([0.05, 0.05, 0.05, 0.05]);
  // The key is needed for the requests but must not reach the saved state.
  expect(readFileSync(host.storageFile, "utf8")).not.toContain(practiceKey);
});

test("what the page reads of a picture's thread while it is made is replaced by what it reads afterwards", async () => {
  const { host } = await startMediaHost();
  // Looks the thread up anew at each call, so that the same function serves during the run and
  // after it.
  const projected = () =>
    host.getBootstrapData().sessionLifecycleProjections.find(({ sessionId }) => sessionId.includes("-job-"));
  const meanwhile: ReturnType<typeof projected>[] = [];
  // The progress callback is the moment to look while the picture is still being made.
  await host.runPromptCorvantaImageGen(imageOrder(), () => meanwhile.push(projected()));
  expect(meanwhile[0]).toMatchObject({ terminal: false });
  expect(projected()).toMatchObject({ terminal: true });
  // The revision has to grow with the change, so that the later projection can be told from the
  // earlier one.
  expect(projected()!.revision).toBeGreaterThan(meanwhile[0]!.revision);
});

test("a repeated order is paid once, while it runs and after a restart; another prompt under its id is refused", async () => {
  const { host, submissions, restart } = await startMediaHost();
  // Both orders start before either has ended. The second must join the first and come back with
  // the same file and thread.
  const [first, second] = await Promise.all([firstItem(host), firstItem(host)]);
  expect(second).toMatchObject({ status: "completed", path: first.path, sessionId: first.sessionId });
  const next = await restart();
  expect(await firstItem(next)).toMatchObject({ path: first.path, sessionId: first.sessionId });
  // The id is the same but the prompt isn't, so this can't be answered with the earlier picture
  // and mustn't be ordered under its receipt either.
  const refused = await next.runPromptCorvantaImageGen(imageOrder({ prompt: "别的" }));
  expect(refused.runtimeSummary.blockingReason).toContain("另一个请求");
  expect(submissions()).toHaveLength(1);
  expect(shownItems(next)).toHaveLength(1);
});

// Each row spoils one part of an otherwise valid order. The batch id becomes the name of a folder,
// so one with path parts in it is refused, and two tasks under one id couldn't be told apart.
test.each<[PromptCorvantaImageRequest, string]>([
  [{ count: 5 }, "最多生成 4 张"],
  [{ batchId: "prompt-corvanta-../../x" }, "任务编号无效"],
  [{ tasks: [1, 2].map(() => ({ taskId: "same", prompt: "猫", aspectRatio: "1:1" })) }, "任务编号无效"],
  [{ model: "seedance-2.5" }, "图片模型"],
  [{ model: "gpt-image-2.5-flare-c", aspectRatio: "8:1" }, "不符合所选模型"],
  [{ continuationSessionId: "prompt-corvanta-job-gone" }, "会话已不存在"],
  [{ referenceImagePath: "/no/such/图.png" }, "找不到参考素材"],
])("%j is refused before anything is shown or sent", async (members, reason) => {
  const { host, submissions } = await startMediaHost();
  const { runtimeSummary } = await host.runPromptCorvantaImageGen(imageOrder(members));
  expect(runtimeSummary).toMatchObject({ state: "failed", blockingReason: expect.stringContaining(reason) });
  // The three lists are joined, so that one comparison shows that nothing was sent, shown or
  // accepted.
  expect([...submissions(), ...shownItems(host), ...host.velmoraAcceptedImages]).toEqual([]);
});

// The answers fall into three groups. After 429, 402 and 404 the text says that there is usually
// no charge, and after a 500 that there may be one. If a successful answer arrived but holds no
// usable picture, the text speaks of a charge that was made.
test.each<[string, Answer, string | RegExp]>([
  ["a cut connection", { status: 200, cut: true }, `连接中断。${feedback.submissionUncertain}`],
  ["429", refusal(429, "rate_limited", "slow down"), /过于频繁.*通常不会扣费/],
  ["402", refusal(402, "insufficient_balance", "top up"), /Velmora 余额不足.*通常不会扣费/],
  ["500", refusal(500, "oops", "oops"), /暂时不可用.*可能已经扣费/],
  ["an unknown model", refusal(404, "model_not_found", "gone"), /换一个模型.*通常不会扣费/],
  ["a cut body", { status: 200, body: ['{"data":'], cut: true }, CHARGED_WITHOUT_IMAGE],
  [
    "a damaged picture",
    json({ data: [{ b64_json: picture.subarray(0, 90).toString("base64") }] }),
    /已扣费.*不是有效的图片/,
  ],
  ["a foreign address", json({ data: [{ url: "https://elsewhere.invalid/a.png" }] }), /已扣费.*不受信任/],
])("after %s the picture says what happened, and trying again sends nothing", async (_, answer, text) => {
  const { host, gateway, submissions } = await startMediaHost();
  gateway.scriptAnswers(generations, answer);
  const item = await firstItem(host);
  expect(item.error).toMatch(text);
  expect(host.sessions.get(item.sessionId!)!.runtimeSummary).toMatchObject({
    state: "failed",
    blockingReason: item.error,
  });
  // The same order again. It must be answered from what is known of the first attempt, so it fails
  // as well and the count of submissions stays at one.
  const again = await firstItem(host);
  expect(again.status).toBe("failed");
  expect(submissions()).toHaveLength(1);
  // A refusal stays one, for whoever asks: the task centre reads the receipt.
  const isRefusal = String(text).includes("通常不会扣费");
  const [{ generation }] = (await host.getPromptCorvantaMediaTasks()) as [PromptCorvantaMediaTask];
  // The repeated answer and the task centre have to agree with the first message: both treat a
  // refusal as a failure without a charge, and neither does so for the other rows.
  expect([again.error?.includes("通常不会扣费"), generation === "failed"]).toEqual([isRefusal, isRefusal]);
});

test("an empty balance stops the order before it has a receipt", async () => {
  const { host, gateway, submissions } = await startMediaHost();
  const data = { account: { id: 7 }, balance: { currency: "USD", effective_remaining_amount: 0 } };
  // The balance is scripted and the generation isn't, so the order can only be stopped by the
  // check that precedes it.
  gateway.scriptAnswers("/api/usage/token/", json({ success: true, data }));
  expect((await firstItem(host)).error).toMatch(/余额不足.*未扣费/);
  expect(submissions()).toEqual([]);
  // The same order goes through at the next attempt. A receipt left by the first one would have
  // stood in its way.
  expect((await firstItem(host)).status).toBe("completed");
});

test("nothing is sent while the receipt can't be saved, and orders work again with the next save", async () => {
  const { host, submissions } = await startMediaHost();
  vi.spyOn(console, "warn").mockImplementation(() => {});
  // Carries the code of a full disk, from which the message about disk space is derived.
  const full = Object.assign(new Error("no space"), { code: "ENOSPC" });
  // Saving fails from here on. An order that was sent now would leave no trace after a crash, so
  // it has to stop before the submission.
  const write = vi.spyOn(host.workbenchStateWriter, "writeAsync").mockRejectedValue(full);
  expect((await firstItem(host)).error).toMatch(/磁盘空间.*未扣费/);
  expect(submissions()).toEqual([]);
  expect((await host.getPromptCorvantaMediaCatalog()).admission.status).toBe("paused");
  write.mockRestore();
  // Restoring the writer isn't enough: a save has to succeed before orders are admitted again, so
  // the test waits for one.
  await host.saved();
  // Another batch id makes this a new order and not a repetition of the one that failed.
  expect((await firstItem(host, { batchId: "prompt-corvanta-batch-two" })).status).toBe("completed");
});

test("a paid picture that the disk refuses is kept until it can be written", async () => {
  // Filled in after the start, because the hook below needs a path that is known only then.
  let folder = "";
  const { host, submissions, ...started } = await startMediaHost({
    // Puts a plain file where the output folder was, so that the picture which was paid for can't
    // be written.
    observe() {
      rmSync(folder, { recursive: true });
      writeFileSync(folder, "in the way");
    },
  });
  folder = join(started.folder, "generated_images");
  expect((await firstItem(host)).error).toMatch(/已扣费.*找回/);
  // With the file out of the way, the folder can be made again and the recovery can write the
  // picture that was kept.
  rmSync(folder);
  await host.recoverPendingVelmoraImages();
  expect(shownItems(host)).toMatchObject([{ status: "completed" }]);
  expect(submissions()).toHaveLength(1);
});

test("pictures whose addresses have expired don't keep a newer one from being fetched", async () => {
  // The answers hold addresses here, so each picture takes a download after the submission.
  const { host, submissions } = await startMediaHost({ byAddress: true });
  // Kept before the member is replaced below. The replacement passes other requests on to it and
  // would otherwise call itself.
  const { fetchImpl } = host.options.mediaGateway!;
  // Replaced later in the test. The function below reads it at each request, so the change takes
  // effect at once.
  let hasExpired = (_address: string) => true;
  host.options.mediaGateway!.fetchImpl = async (address, request) =>
    address.includes("/generated/") && hasExpired(address)
      ? new Response(null, { status: 403 })
      : fetchImpl!(address, request);
  // Three batches of three pictures make nine receipts whose downloads have all failed.
  for (const batch of ["batch-one", "batch-two", "batch-three"])
    await host.runPromptCorvantaImageGen(imageOrder({ batchId: `prompt-corvanta-${batch}`, count: 3 }));
  const told = `${CHARGED_WITHOUT_IMAGE}。打开原任务即可找回，${NOT_CHARGED_AGAIN}`;
  expect(shownItems(host).map(({ error }) => error)).toEqual(Array(9).fill(told));

  const asked: string[] = [];
  // push returns the new length, so the first address asked for gives 1 > 1, which is false, and
  // is served. From the second on, the addresses have expired.
  hasExpired = (address) => asked.push(address) > 1;
  await host.recoverPendingVelmoraImages();
  const fetched = shownItems(host).filter(({ status }) => status === "completed");
  // One picture alone could be fetched, the first that was tried. It belongs to the last receipt,
  // so the recovery has to begin with the newest.
  expect(fetched).toMatchObject([{ id: host.velmoraMediaReceipts.receipts.at(-1)!.logicalTaskId }]);
  expect(submissions()).toHaveLength(9);
});

test("a quit asks while a paid picture is on its way or only in memory, even that of a deleted thread", async () => {
  const desktop = createTestDesktop();
  const { host, gateway, folder, submissions } = await startMediaHost({ host: { desktop } });
  const { promise: heldUntil, resolve: release } = Promise.withResolvers<void>();
  gateway.scriptAnswers(generations, { ...inline, heldUntil });
  // Nothing is on its way yet, so the app may quit without an answer having been prepared.
  expect(await desktop.tryQuitting()).toBe(true);
  const ordered = firstItem(host);
  // Waits until the gateway has the order. Before that there would be no paid picture to ask
  // about.
  await eventually(() => expect(submissions()).toHaveLength(1));
  // The answers are used in turn: with 1 the app stays open, with 0 it quits.
  desktop.answers.push(1, 0);
  expect([await desktop.tryQuitting(), await desktop.tryQuitting()]).toEqual([false, true]);

  const output = join(folder, "generated_images");
  // The folder is blocked while the answer is still held, so the picture will arrive and find no
  // place on disk.
  rmSync(output, { recursive: true });
  writeFileSync(output, "in the way");
  release();
  // The order has ended by now and the picture exists in memory alone. Deleting its thread must
  // not drop it.
  host.deleteSession({ sessionId: (await ordered).sessionId! });
  expect(await desktop.tryQuitting()).toBe(false);
  rmSync(output);
  await host.recoverPendingVelmoraImages();
  // The picture is written although its thread is gone, and after that nothing holds up a quit.
  expect(globSync("*/*.png", { cwd: output })).toHaveLength(1);
  expect(await desktop.tryQuitting()).toBe(true);
});

test("neither a picture nor a video is ordered into a folder that is a link out of the workspace", {
  tags: "posix",
}, async () => {
  const { host, folder, submissions } = await startMediaHost();
  const outside = createTestFolder();
  // Both output folders lead out of the workspace before the first order is placed.
  for (const name of ["generated_images", "generated_videos"]) symlinkSync(outside, join(folder, name));
  await firstItem(host);
  await host.enqueuePromptCorvantaVideoGeneration(videoOrder());
  const refusal = { error: expect.stringMatching(/工作区之外.*未扣费/) };
  expect(shownItems(host)).toMatchObject([refusal, refusal]);
  // The folder outside stays empty and nothing was sent, which bears out the message that there
  // was no charge.
  expect([...readdirSync(outside), ...submissions()]).toEqual([]);
});

test("a picture whose account left before its download waits for that account, and is hidden from others", async () => {
  const { host, gateway, submissions } = await startMediaHost({ byAddress: true });
  const { fetchImpl } = host.options.mediaGateway!;
  // Changes the account right after the gateway has answered the order, and thus before the
  // picture is downloaded.
  host.options.mediaGateway!.fetchImpl = async (address, request) => {
    const response = await fetchImpl!(address, request);
    if (request.method === "POST") await host.velmoraCredentials.replace("sk-another-account", "production");
    return response;
  };
  const { id, sessionId, error } = await firstItem(host);
  expect(error).toMatch(/已扣费.*账号已更换.*找回/);
  // The address of the picture must not be in the saved state while the picture still waits for
  // its account.
  expect(readFileSync(host.storageFile, "utf8")).not.toContain("/generated/");
  // With the other key in place, the task, its thread and its entry in the list all look as if
  // they didn't exist.
  expect(await host.recoverPromptCorvantaImageTask({ logicalTaskId: id })).toBeNull();
  expect(await host.readPromptCorvantaMediaSessions([sessionId!])).toEqual([]);
  expect(await host.getPromptCorvantaMediaTasks()).toEqual([]);
  // No download was tried in the name of the wrong account.
  expect(gateway.asked.filter(({ path }) => path.startsWith("/generated/"))).toEqual([]);

  // With the first key back, the same task can be recovered, and the picture comes from the order
  // that was already paid.
  await host.velmoraCredentials.replace(practiceKey, "production");
  const [item] = (await host.recoverPromptCorvantaImageTask({ logicalTaskId: id }))!.promptCorvantaBatch!.items;
  expect(existsSync(item!.path)).toBe(true);
  expect(item).not.toHaveProperty("error");
  expect(await host.readPromptCorvantaMediaSessions([sessionId!])).toHaveLength(1);
  expect(submissions()).toHaveLength(1);
});

test("after a quit, pictures that were sent warn of a charge and the others say that they were not", async () => {
  const { host, gateway, submissions, restart } = await startMediaHost();
  // Two answers are held for good, so the third picture never gets a place and remains in the
  // queue.
  gateway.scriptAnswers(generations, { ...inline, heldUntil: never }, { ...inline, heldUntil: never });
  // The run is abandoned by the restart, so its result isn't awaited and a rejection is swallowed.
  host.runPromptCorvantaImageGen(imageOrder({ count: 3 })).catch(() => {});
  await eventually(() => expect(submissions()).toHaveLength(2));
  const next = await restart();
  // The new host tells the two cases apart: the first two may have been charged, the third can be
  // ordered again without that doubt.
  await eventually(() =>
    expect(shownItems(next).map(({ error }) => error)).toEqual([
      feedback.submissionUncertain,
      feedback.submissionUncertain,
      "应用已退出，这张图片没有提交，请重试。",
    ]),
  );
  // The runtime is attached to each saved session first, since the summary is read from the
  // result.
  const sessions = shownItems(next).map(({ sessionId }) => next.attachRuntime(next.sessions.get(sessionId!)!));
  expect(sessions.map(({ runtimeSummary }) => runtimeSummary.state)).toEqual(["failed", "failed", "failed"]);
  expect(submissions()).toHaveLength(2);
});

test("a picture that a crash left under its temporary name is adopted", async () => {
  const { host, gateway, submissions, restart } = await startMediaHost();
  // The gateway never answers this order, so the picture found after the restart can only be the
  // one placed on disk below.
  gateway.scriptAnswers(generations, { ...inline, heldUntil: never });
  host.runPromptCorvantaImageGen(imageOrder()).catch(() => {});
  await eventually(() => expect(submissions()).toHaveLength(1));
  const [receipt] = host.velmoraMediaReceipts.receipts;
  // Gives the paths that belong to this receipt, so that the test puts the file where the host
  // will look for it.
  const files = new ResultFiles(receipt!, receipt!.outputDirectory!);
  writeFileSync(files.path("0123456789ab.image.tmp"), picture);
  const next = await restart();
  // The file has moved on from its temporary name to the final one with the png extension.
  await eventually(() => expect(shownItems(next)).toMatchObject([{ status: "completed", path: files.path("png") }]));
});

test("a thread that is renamed or deleted during a run stays so, and a waiting picture of a deleted one isn't paid for", async () => {
  const { host, gateway, submissions } = await startMediaHost();
  const { promise: heldUntil, resolve: release } = Promise.withResolvers<void>();
  // Both answers wait for the same release, so two pictures are under way and the third is still
  // queued when the threads change.
  gateway.scriptAnswers(generations, { ...inline, heldUntil }, { ...inline, heldUntil });
  const batch = host.runPromptCorvantaImageGen(imageOrder({ count: 3 }));
  await eventually(() => expect(submissions()).toHaveLength(2));
  // The first thread is kept. Of the others, one belongs to a picture already sent and one to the
  // picture that waits.
  const [kept, ...others] = shownItems(host).map(({ sessionId }) => sessionId!);
  host.renameSession({ sessionId: kept!, title: "我的灯塔" });
  for (const sessionId of others) host.deleteSession({ sessionId });
  release();
  // The end of the run writes to the thread once more and must not bring back its old title.
  expect((await batch).session.title).toBe("我的灯塔");
  expect(shownItems(host)).toMatchObject([{ status: "completed" }]);
  // The waiting picture got its turn after the release, but its thread was gone, so it wasn't
  // sent.
  expect(submissions()).toHaveLength(2);
});
