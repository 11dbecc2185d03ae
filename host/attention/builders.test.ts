/*
 * Checks how reports of image, video and drama work become attention requests, and which reports
 * yield null. The tables change one small valid report at a time and match only the members that
 * matter to the case. Results are wrapped in an object where null is among the expected values,
 * since toMatchObject needs an object to compare.
 */
import { expect, test } from "vitest";
import { mediaContentPolicyMessage } from "../../shared/media/content-policy.ts";
import {
  promptDramaAttentionFromTerminal,
  promptDramaQuickDeliveryAttentionFromTerminal,
  type ReportedDramaProject,
} from "./drama-attention.ts";
import {
  promptImageAttentionFromProgress,
  promptVideoAttentionFromFinalResponse,
  promptVideoAttentionFromProgress,
} from "./media-attention.ts";

// The second and third batches pass the builder's own count checks, so their null comes from
// buildRequest: one has a session list with an empty id, the other an empty list. In the last, the
// sessions b, a, b shrink to b, a in the order of first sight.
test.each([
  [["completed a", "generating a"], null],
  [["completed a", "completed"], null],
  [[], null],
  [["completed a"], { status: "succeeded", title: "一只 猫", target: { sessionId: "a" } }],
  [["failed a"], { status: "failed", message: "1 张未成功" }],
  [
    ["completed b", "failed a", "completed b"],
    { message: "2 张成功，1 张未成功", target: { sessionId: null, sessionIds: ["b", "a"] } },
  ],
])("the image batch %j", (lines, expected) => {
  const items = lines
    .map((line) => line.split(" "))
    .map(([status = "", sessionId]) => ({ status, sessionId, prompt: " 一只\n猫" }));
  const count = (status: string) => items.filter((item) => item.status === status).length;
  // The counters are derived from the items, so they agree with them in every case here. An item
  // in another status is in neither count, which makes the sum fall short of the number of items.
  const counts = { activeCount: 0, queuedCount: 0, completedCount: count("completed"), failedCount: count("failed") };
  expect({ request: promptImageAttentionFromProgress({ batchId: "batch", items, ...counts }) }).toMatchObject({
    request: expected,
  });
});

/**
 * The job ends before it began, 5 against 9. The elapsed time of -4 is left out, while the
 * completion time of 5 is kept.
 */
const job = { jobId: "job", providerId: "velmora", model: "wan3.0-video", createdAtMs: 9, updatedAtMs: 5 };

// The cancelled job shows that a raw provider error doesn't reach the message: only a content
// policy message is passed on.
test.each([
  ["running", null, null],
  ["cancelled", "secret-key was refused", { status: "failed", message: "生成未成功" }],
  ["failed", mediaContentPolicyMessage(), { title: "内容审核未通过", message: mediaContentPolicyMessage() }],
  ["succeeded", null, { metadata: { modelLabel: "WAN 3.0", completedAtMs: 5 } }],
])("a video job that is %s", (status, errorMessage, expected) => {
  const request = promptVideoAttentionFromProgress({ job: { ...job, status, errorMessage }, item: { sessionId: "a" } });
  expect({ request }).toMatchObject({ request: expected });
});

test("only a failed final response makes a record, in the request's session if it has none", () => {
  // The times 1 and 3 replace those of the job, hence an elapsed time of 2.
  const build = (state: string) =>
    promptVideoAttentionFromFinalResponse({ ...job, continuationSessionId: "a" }, { runtimeSummary: { state } }, 1, 3);
  expect([build("completed"), build("failed")]).toMatchObject([
    null,
    { target: { sessionId: "a" }, metadata: { elapsedMs: 2 } },
  ]);
});

const completedAt = "2026-01-05T09:00:00.000Z";
const episode = { id: "e", title: "雨夜", shotIds: ["other", "s"] };
const attempt = { id: "a", status: "succeeded", shotId: "s", takeId: "t", outputUri: "u", createdAt: completedAt };
const project: ReportedDramaProject = {
  id: "p",
  title: "雨夜",
  shots: [{ id: "s" }],
  episodes: [episode],
  generationAttempts: [attempt],
  takes: [{ id: "t", generationAttemptId: "a", shotId: "s", uri: "u" }],
  quickProduction: { id: "q", episodeId: "e", attemptIds: ["a"] },
};

// Shot s is second in its episode, hence 2, and the equal titles of project and episode appear
// once. A take with another address or a second episode with the same shot yields no request. In
// the last case the attempt names its episode, which no longer lists the shot.
test.each<[Partial<ReportedDramaProject>, string | undefined]>([
  [{}, "雨夜 · 镜头 2"],
  [{ generationAttempts: [{ ...attempt, outputUri: "another" }] }, undefined],
  [{ episodes: [episode, { ...episode, id: "twin" }] }, undefined],
  [
    { title: "<b>", episodes: [{ ...episode, shotIds: [] }], generationAttempts: [{ ...attempt, episodeId: "e" }] },
    "短剧项目 · 雨夜 · 历史镜头",
  ],
])("the shot of a project with %j", (changes, message) => {
  const request = promptDramaAttentionFromTerminal({
    project: { ...project, ...changes },
    attemptId: "a",
    completedAt,
  });
  expect(request?.message).toBe(message);
});

// Unlike the message for a shot, the one for a delivery keeps both names even when they are equal.
test("a delivery is reported for the project's own production only", () => {
  const build = (productionId: string) =>
    promptDramaQuickDeliveryAttentionFromTerminal({ project, productionId, status: "delivery_failed", completedAt });
  expect([build("another"), build("q")]).toMatchObject([null, { title: "成片导出失败", message: "雨夜 · 雨夜" }]);
});
