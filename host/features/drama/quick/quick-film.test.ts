/*
 * Runs quick films from the start to the delivery against a media host with a scripted gateway,
 * and counts the orders that reach it. Each test brings in a mishap, such as a refused order, a
 * damaged clip, a quit or a damaged job, waits with eventually for the production's status, and
 * then goes on as a user would. The expected numbers of submissions build on the project's three
 * shots: the first start sends 3, and a shot that is ordered once more adds 1.
 */
import { appendFileSync, mkdirSync, readdirSync, rmSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { json, refusal } from "../../../../dev/gateway/answer.ts";
import { ORDER_UNCERTAIN } from "../../../../shared/drama/project-records.ts";
import { eventually } from "../../../../shared/eventually.fixture.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import { startMediaHost } from "../../media/gateway/media-host.fixture.ts";
import { probe } from "../delivery/media-commands.ts";

/**
 * Looks the project up at every call, so that a polling expectation sees its present state. The
 * first project is enough, as each test creates just one.
 */
const projectOf = (host: CorvantaBackendHost) => host.listPromptCorvantaDramaProjects().projects[0]!;
const statusOf = (host: CorvantaBackendHost) => projectOf(host).quickProduction?.status;

function startProject(host: CorvantaBackendHost) {
  const { id, episodes } = host.createPromptCorvantaDramaProject({
    brief: "雨夜里，邮差送出最后一封信。",
    durationMs: 5_000,
  });
  return { projectId: id, episodeId: episodes[0]!.id, requestId: "one", confirmed: true };
}

test("a shot that fails is made again alone, and the film follows by itself", async () => {
  const { host, gateway, submissions, restart } = await startMediaHost();
  gateway.scriptAnswers("/v1/videos", refusal(400, "content_policy", "no"));
  const request = startProject(host);
  // Both calls share one run through host.dramaQuickStarts, so each shot is ordered once, not
  // twice.
  await Promise.all([request, request].map(host.startPromptCorvantaDramaQuickProduction));
  await eventually(() => expect(statusOf(host)).toBe("awaiting_retry"));
  // The production waits for a retry and its snapshot still matches the project, so a plain start
  // returns without an order.
  await host.startPromptCorvantaDramaQuickProduction(request);
  expect(submissions()).toHaveLength(3);

  // From here on the project differs from the production's snapshot. The retry must still bring
  // the approved film to its end.
  projectOf(host).shots[1]!.prompt = "后来改过的画面";
  const retry = { ...request, requestId: "two", retryFailed: true };
  await Promise.all([retry, retry].map(host.startPromptCorvantaDramaQuickProduction));
  await eventually(() => expect(statusOf(host)).toBe("delivered"));
  // The production is delivered by now, and a retry acts only on one that is awaiting it. The
  // count stays at 3 + 1 = 4.
  await host.startPromptCorvantaDramaQuickProduction(retry);
  expect(submissions()).toHaveLength(4);

  const { delivery, quickProduction, deliveryHistory } = projectOf(host);
  expect(await probe("ffprobe", delivery.outputUri!)).toMatchObject({ frames: 450, hasAudio: true });
  expect(delivery).toMatchObject({ status: "draft", id: `quick-delivery-${quickProduction!.id}` });
  expect(deliveryHistory).toHaveLength(1);
  // The status and the delivery's id must come back from the disk, not only live in memory.
  const next = await restart();
  expect(projectOf(next)).toMatchObject({ quickProduction: { status: "delivered" }, delivery: { id: delivery.id } });
}, 120_000);

test("a damaged clip is fetched again, and one that the gateway has lost is replaced by the shot's next one", async () => {
  const { host, gateway, submissions } = await startMediaHost();
  gateway.scriptAnswers("/v1/videos", refusal(400, "content_policy", "no"));
  const request = startProject(host);
  await host.startPromptCorvantaDramaQuickProduction(request);
  await eventually(() => expect(statusOf(host)).toBe("awaiting_retry"));
  const { projectId } = request;
  const { takes, shots } = projectOf(host);
  // Two of the three shots have a take at this point, and each is harmed in its own way: one file
  // gets extra bytes, the other is removed.
  const [damaged, missing] = takes!;
  appendFileSync(damaged!.uri, "damaged");
  rmSync(missing!.uri);
  const fetched = gateway.asked.filter(({ path }) => path.endsWith("/content"));
  // Makes the gateway answer that a clip is gone, so the removed file can't simply be fetched
  // again.
  gateway.scriptAnswers(fetched[1]!.path, refusal(404, "not_found", "gone"));
  await host.startPromptCorvantaDramaQuickProduction({ ...request, retryFailed: true });
  await eventually(() => expect(statusOf(host)).toBe("delivery_failed"));
  // The message counts shots from 1, while findIndex counts from 0.
  const number = 1 + shots.findIndex(({ id }) => id === missing!.shotId);
  expect(projectOf(host).quickProduction!.errorMessage).toContain(`镜头 ${number} 的片段无法使用`);
  // Three first orders and one for the refused shot. Fetching a clip again is not an order and
  // must not add to the count.
  expect(submissions()).toHaveLength(4);

  // Gives the shot a newer take for replaceBrokenTake to find. The takes are then 2 from the
  // start, 1 from the retry and 1 from here, so 4.
  const again = { projectId, shotIds: [missing!.shotId], confirmed: true, regenerate: true };
  await host.generatePromptCorvantaDramaShots(again);
  await eventually(() => expect(projectOf(host).takes).toHaveLength(4));
  const { id: productionId } = projectOf(host).quickProduction!;
  await host.retryPromptCorvantaDramaQuickDelivery({ projectId, productionId });
  expect(projectOf(host)).toMatchObject({
    quickProduction: { status: "delivered" },
    delivery: { status: "delivered" },
  });
  expect(submissions()).toHaveLength(5);
}, 120_000);

test("a failed shot that was made on the canvas meanwhile isn't ordered again by the retry", async () => {
  const { host, gateway, submissions } = await startMediaHost();
  gateway.scriptAnswers("/v1/videos", refusal(400, "content_policy", "no"));
  const request = startProject(host);
  await host.startPromptCorvantaDramaQuickProduction(request);
  await eventually(() => expect(statusOf(host)).toBe("awaiting_retry"));
  const { projectId } = request;
  // Only the refused shot is ordered from the canvas, outside the quick production, which doesn't
  // have this attempt in its attemptIds yet.
  const { shotId } = projectOf(host).generationAttempts.find(({ status }) => status === "failed")!;
  await host.generatePromptCorvantaDramaShots({ projectId, shotIds: [shotId], confirmed: true });
  await eventually(() => expect(projectOf(host).takes).toHaveLength(3));
  // Nothing is left to order, but the retry still adds the canvas attempt to attemptIds through
  // servingAttempts, and so the film can go on. The count stays at 3 + 1 = 4.
  await host.startPromptCorvantaDramaQuickProduction({ ...request, retryFailed: true });
  await eventually(() => expect(statusOf(host)).toBe("delivered"));
  expect(submissions()).toHaveLength(4);
}, 120_000);

test("a shot whose text was refused is made from another text, and the finished ones are kept", async () => {
  const { host, gateway, submissions } = await startMediaHost();
  gateway.scriptAnswers("/v1/videos", refusal(400, "content_policy", "no"));
  const request = startProject(host);
  await host.startPromptCorvantaDramaQuickProduction(request);
  await eventually(() => expect(statusOf(host)).toBe("awaiting_retry"));
  const { shotId } = projectOf(host).generationAttempts.find(({ status }) => status === "failed")!;
  const { durationMs, assetRevisionIds } = projectOf(host).shots.find(({ id }) => id === shotId)!;
  // Duration and assets are taken over from the shot, so the new text is what sets it apart.
  const shot = { shotId, prompt: "换一种说法", durationMs, assetRevisionIds, mode: "H3" as const };
  host.savePromptCorvantaDramaProject({ projectId: request.projectId, shots: [shot] });
  // No retryFailed here: the new text makes the draft differ from the snapshot of the waiting
  // production, so isCurrent is false and a new production replaces it. The two finished shots
  // serve it as they are.
  await Promise.all([request, request].map(host.startPromptCorvantaDramaQuickProduction));
  await eventually(() => expect(statusOf(host)).toBe("delivered"));
  expect(submissions()).toHaveLength(4);
  expect(projectOf(host)).toMatchObject({ delivery: { status: "delivered" }, timeline: { clips: [{}, {}, {}] } });
}, 120_000);

test("a film that is interrupted by a quit is finished by the next start, without another order", async () => {
  const { host, submissions, restart } = await startMediaHost();
  await host.startPromptCorvantaDramaQuickProduction(startProject(host));
  // The quit has to fall between the last video and the finished film, which is when the status is
  // "assembling".
  await eventually(() => expect(statusOf(host)).toBe("assembling"));
  // As a kill in an earlier export leaves it.
  const deliveries = join(host.storageRoot, "prompt-corvanta-deliveries");
  mkdirSync(join(deliveries, ".staging-killed/media"), { recursive: true });
  const next = await restart();
  expect(statusOf(next)).toBe("assembling");
  await eventually(() => expect(statusOf(next)).toBe("delivered"));
  expect(projectOf(next).delivery.status).toBe("delivered");
  expect(projectOf(next).timeline.clips).toHaveLength(3);
  // The finished delivery is the sole entry, so the staging folder left by the kill must have been
  // cleared away.
  expect(readdirSync(deliveries)).toEqual([projectOf(next).delivery.id]);
  expect(submissions()).toHaveLength(3);
  // A retry is for a failed export only; a delivered film is refused.
  await expect(
    next.retryPromptCorvantaDramaQuickDelivery({
      projectId: projectOf(next).id,
      productionId: projectOf(next).quickProduction!.id,
    }),
  ).rejects.toThrow("当前快捷成片无需重试导出");
}, 120_000);

test("a start that finds the job of a video damaged offers the shot for a retry", async () => {
  const { host, gateway, restart } = await startMediaHost();
  gateway.scriptAnswers("/v1/videos", json({ id: "task-1", status: "queued" }));
  // Keeps the first order under way for as long as the test needs, while the other two shots
  // succeed.
  gateway.scriptAnswers("/v1/videos/task-1", ...Array(1_000).fill(json({ status: "in_progress" })));
  await host.startPromptCorvantaDramaQuickProduction(startProject(host));
  const others = () => projectOf(host).generationAttempts.filter(({ status }) => status === "succeeded");
  await eventually(() => expect(others()).toHaveLength(2));
  const lost = host.dramaGenerationQueue.list().find(({ status }) => status !== "succeeded")!;
  // A prompt that isn't text fails isStoredJob, so the next start leaves this job out while its
  // attempt still says it is under way.
  Object.assign(lost, { prompt: null });
  const next = await restart();
  // endLostAttempts has failed the attempt, which leaves two takes for three shots, and so the
  // production asks for a retry.
  await eventually(() => expect(statusOf(next)).toBe("awaiting_retry"));
  expect(projectOf(next).generationAttempts.find(({ id }) => id === lost.attemptId)).toMatchObject({
    status: "failed",
    errorCode: ORDER_UNCERTAIN,
  });
}, 120_000);
