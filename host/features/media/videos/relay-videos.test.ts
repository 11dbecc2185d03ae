/*
 * Runs relay videos through a real host against a local gateway with scripted answers.
 * `startWithRelay` points the host's relay address at that gateway and lines up the answers for
 * creation, status and artifact. The tests then enqueue the same order and look at the thread, the
 * job's status and the number of creations that the gateway received.
 */
import { readFileSync } from "node:fs";
import { expect, test } from "vitest";
import { type Answer, bytes, json } from "../../../../dev/gateway/answer.ts";
import { eventually } from "../../../../shared/eventually.fixture.ts";
import { mediaContentPolicyMessage } from "../../../../shared/media/content-policy.ts";
import { PROMPT_CORVANTA_IMAGE_FEEDBACK as feedback } from "../../../../shared/media/image-feedback.ts";
import { shownItems, startMediaHost } from "../gateway/media-host.fixture.ts";

const jobs = "/prompt-corvanta/video/jobs";
/**
 * Written as Latin-1 so that each character becomes one byte. The first test compares the stored
 * file with exactly these bytes.
 */
const film = Buffer.from("\0\0\0\x18ftypisom", "latin1");
/**
 * Serves as the request and as the base of the relay's job in each answer, so the ids of both
 * sides match.
 */
const order = {
  jobId: "relay-job-one",
  providerId: "minimax-official",
  prompt: "海浪",
  ratio: "16:9",
  durationSeconds: 6,
};
const empty = { referenceKind: null, outputMimeType: null, outputSizeBytes: null, errorCode: null, errorMessage: null };
/**
 * `members` is spread last and can replace any default. The artifact counts as ready only with the
 * status "succeeded".
 */
const jobIn = (status: string, members = {}) =>
  json({
    availableCredits: 1,
    reservedCredits: 0,
    job: {
      ...order,
      ...empty,
      status,
      artifactReady: status === "succeeded",
      createdAtMs: 1,
      updatedAtMs: 2,
      ...members,
    },
  });

async function startWithRelay(creation: Answer, ...statuses: Answer[]) {
  const wallet = { walletId: "11111111-2222-4333-8444-555555555555", walletSecret: "s".repeat(43) };
  const { host, gateway } = await startMediaHost({ host: { promptCorvantaWalletCredentials: async () => wallet } });
  host.updateProviderSettings({ ...host.providerSettings, webTools: { enabled: true, relayBaseUrl: gateway.origin } });
  gateway.scriptAnswers(jobs, creation);
  gateway.scriptAnswers(`${jobs}/status`, ...statuses);
  gateway.scriptAnswers(`${jobs}/artifact`, bytes(film, "video/mp4"));
  return {
    host,
    // Only the exact path counts. Status and artifact requests have longer paths and are left out.
    creations: () => gateway.asked.filter(({ path }) => path === jobs).length,
    status: () => host.promptCorvantaVideoGenerationQueue.get(wallet.walletId, order.jobId)!.status,
  };
}

// The support id "up-1" comes only with the running answer, not with the final one, so the host
// has to keep it until the end.
test("a video of the relay arrives in a thread of its own, which doesn't take the focus", async () => {
  const { host } = await startWithRelay(
    jobIn("queued"),
    jobIn("running", { providerTaskId: "up-1" }),
    jobIn("succeeded"),
  );
  const { activeSessionId } = host;
  const { session } = await host.enqueuePromptCorvantaVideoGeneration(order);
  expect(session).toMatchObject({ title: "Prompt Corvanta · 海浪", lifecycleState: "completed", messages: [{}] });
  const [item] = shownItems(host);
  expect(item!.promptCorvanta).toMatchObject({ supportId: "up-1" });
  expect(readFileSync(item!.path)).toEqual(film);
  expect(host.activeSessionId).toBe(activeSessionId);
});

// The creation is cut off, so the host can't know whether the relay took the order. Sending it
// again could pay twice, hence the single creation expected at the end.
test.each([
  ["succeeded", jobIn("succeeded")],
  ["failed", json({ error: { code: "video_job_not_found" } }, 404)],
])("a creation without an answer is asked about, never sent again, and has then %s", async (end, answer) => {
  const { host, creations, status } = await startWithRelay({ status: 200, cut: true }, answer);
  const { runtimeSummary } = await host.enqueuePromptCorvantaVideoGeneration(order);
  expect(runtimeSummary.blockingReason).toBe(feedback.submissionUncertain);
  await host.drainPromptCorvantaVideoQueue();
  // Polled, because the drain above returns at once if another is still under way.
  await eventually(() => expect(status()).toBe(end));
  expect(creations()).toBe(1);
});

const failure = { category: "content_policy", creditSettlementStatus: "released" };
// The three rows reach the text by different ways: the relay's own code, an upstream status of
// 429, and a failure recorded in the provider requests of the job.
test.each([
  ["视频生成次数不足，请前往兑换。", json({ error: { code: "insufficient_video_credits" } }, 402)],
  ["生成供应商请求过于频繁，请稍后重试。", json({ error: { code: "upstream_failed", upstreamStatus: 429 } }, 502)],
  [
    mediaContentPolicyMessage("released"),
    jobIn("failed", { providerRequests: [{ providerId: "p", phase: "poll", failure }] }),
  ],
])("the relay's refusal reads %s", async (error, answer) => {
  const { host, status } = await startWithRelay(answer);
  await host.enqueuePromptCorvantaVideoGeneration(order);
  // A refusal doesn't reject the call. It ends as a failed item in the thread, and the job is
  // closed as failed too.
  expect(shownItems(host)).toMatchObject([{ status: "failed", error }]);
  expect(status()).toBe("failed");
});
