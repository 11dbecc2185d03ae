import { afterEach, beforeEach, expect, test } from "vitest";
import { type Answer, json } from "../../../dev/gateway/answer.ts";
import { readForm, type StandInWeb, startStandInWeb } from "../../../dev/web/stand-in-web.ts";
import { RelayUnavailableError, relayRequestFailureCategory } from "./relay-errors.ts";
import { relayGenerateImage } from "./relay-images.ts";
import { type Relay, relayHealthCheck } from "./relay-request.ts";
import {
  type RelayVideoRequest,
  relayCreatePromptCorvantaVideoJob,
  relayDownloadPromptCorvantaVideoArtifact,
  relayPromptCorvantaVideoJobStatus,
} from "./relay-video-jobs.ts";
import {
  relayPromptCorvantaCreditStatus,
  relayRedeemPromptCorvantaVoucher,
  relayReservePromptCorvantaCredits,
  relaySettlePromptCorvantaCredit,
} from "./relay-wallet.ts";
import { relayFetch, relaySearch } from "./relay-web.ts";

let web: StandInWeb;
let relay: Relay;
beforeEach(async () => {
  web = await startStandInWeb();
  relay = { relayBaseUrl: web.relayBaseUrl, relayToken: "token" };
});
afterEach(() => web.close());

const wallet = { walletId: "wallet", walletSecret: "secret" };
/**
 * Serves both as part of the replies and as the expected result, so tests that spread it also show
 * that the balance comes through unchanged.
 */
const credits = { availableCredits: 3, reservedCredits: 1 };
const reference = { fileName: "a.png", mimeType: "image/png", bytes: new Uint8Array([1, 2]) };
/**
 * The relay's base address has a path of its own, so a reply has to be laid under `/relay` to be
 * found.
 */
const answer = (path: string, reply: Answer) => web.answer(`/relay${path}`, reply);
/**
 * A refusal holds its reasons under `error`, which is where the client looks for the code, the
 * message and the details.
 */
const refusal = (status: number, error: object) => json({ error }, status);

test("searches and fetches travel with the token and nothing else", async () => {
  expect(await relaySearch(relay, "aurora", { numResults: 8 })).toEqual([
    { url: "https://relay.example/", title: "From the relay", snippet: "", publishedAt: null },
  ]);
  expect(web.asked[0]).toMatchObject({
    method: "POST",
    path: "/relay/search",
    headers: { authorization: "Bearer token" },
  });
  // The body is compared as text, so a field added to the request would fail the test.
  expect(String(web.asked[0]?.body)).toBe('{"query":"aurora","numResults":8}');
  // This relay has no token. The header must then be missing altogether, not sent empty.
  await relayFetch({ relayBaseUrl: web.relayBaseUrl }, "https://a.example/");
  expect(web.asked[1]?.headers).not.toHaveProperty("authorization");
});

// The third value is the end of the expected message. The last two rows differ in where the time
// runs out: before any answer, and between two pieces of a body that has begun. The limit must
// therefore cover the reading of the body too.
test.each<[string, Answer, string]>([
  ["a refusal", refusal(502, { upstreamStatus: 503, failureKind: "k" }), "HTTP 502 (upstream 503, kind k)"],
  ["a refusal without a reason", { status: 500, body: "<html>" }, "HTTP 500"],
  ["no JSON", { status: 200, body: "{" }, "malformed JSON response"],
  ["a list", { status: 200, body: "[]" }, "missing response body"],
  ["no sources", json({}), "missing sources"],
  ["a cut connection", { status: 200, cut: true }, "connection failure"],
  ["no answer in time", { status: 200, delayMs: 5_000 }, "timeout"],
  ["half an answer in time", { status: 200, body: ["{", "}"], pauseMs: 5_000 }, "timeout"],
])("%s makes the relay unavailable", async (_, reply, reason) => {
  answer("/search", reply);
  // The slow replies take 5 seconds, so 200 ms is enough to run out of time. The other rows get 20
  // seconds, so that a slow machine doesn't turn their reason into a timeout.
  const search = relaySearch(relay, "aurora", { timeoutMs: reason === "timeout" ? 200 : 20_000 });
  const message = `Relay search unavailable: ${reason}`;
  await expect(search).rejects.toMatchObject({ name: "RelayUnavailableError", message });
});

test("a refusal carries what the relay said of it, in bounded form", async () => {
  // The second id has spaces in it, and its entry is expected to be left out while the first is
  // kept.
  const providerRequests = [
    { providerId: "p", phase: "generate" },
    { providerId: "not an id", phase: "generate" },
  ];
  // The message is a space and 600 letters, and 500 letters are expected back. It must be trimmed
  // before it is cut, since cutting first would leave 499.
  const error = { code: "too_many_attempts", message: ` ${"m".repeat(600)}`, retryAfterSeconds: 9.5, providerRequests };
  answer("/prompt-corvanta/wallet/redeem", refusal(429, error));
  const redeem = relayRedeemPromptCorvantaVoucher(relay, wallet, { code: "abc123", requestId: "r" });
  await expect(redeem).rejects.toMatchObject({
    name: "RelayUnavailableError",
    statusCode: 429,
    relayCode: "too_many_attempts",
    relayMessage: "m".repeat(500),
    details: { retryAfterSeconds: 9.5 },
    providerRequests: [{ providerId: "p" }],
  });
});

// Fetch reports a failed request as a bare `TypeError` and puts the reason in `cause`, so the
// category has to come from the code there. Without a cause, the general "network failure"
// remains.
test.each([
  [{ code: "ENOTFOUND" }, "DNS failure"],
  [{ code: "cert_has_expired" }, "TLS failure"],
  [{ code: "UND_ERR_HEADERS_TIMEOUT" }, "timeout"],
  [{ code: "ECONNRESET" }, "connection failure"],
  [undefined, "network failure"],
])("a request that failed for %j is told as %s", (cause, expected) => {
  expect(relayRequestFailureCategory(new TypeError("fetch failed", { cause }))).toBe(expected);
});

test("the health of the relay is told, never thrown", async () => {
  expect(await relayHealthCheck(relay)).toMatchObject({ ok: true, statusCode: 200 });
  answer("/health", { status: 404 });
  expect(await relayHealthCheck(relay)).toMatchObject({ ok: false, statusCode: 404 });
  // The reply would come after 5 seconds, but the check gives up after 100 ms and returns the
  // timeout as a result instead of rejecting.
  answer("/health", { status: 200, delayMs: 5_000 });
  expect(await relayHealthCheck(relay, { timeoutMs: 100 })).toMatchObject({ ok: false, error: "timeout" });
  // The relay used above has a token, so this shows that health checks leave it out.
  expect(web.asked.some(({ headers }) => "authorization" in headers)).toBe(false);
  // An address that is blank but for a slash counts as none, and the latency is exactly 0.
  expect(await relayHealthCheck({ relayBaseUrl: " / " })).toEqual({ ok: false, latencyMs: 0, error: "network" });
});

// Redirects within the relay's own origin are followed, and one that leaves it ends the call with
// the redirect's status. Status 307 is used because it keeps the method and the body, so a client
// that followed it would repeat the whole request.
test("a redirect to another site gets neither the wallet's secret nor the token", async () => {
  const other = await startStandInWeb();
  other.answer("/status", json(credits));
  answer("/moved", json(credits));
  const status = () => relayPromptCorvantaCreditStatus(relay, wallet);
  const redirect = (location: string) =>
    answer("/prompt-corvanta/wallet/status", { status: 307, headers: { location } });
  redirect("/relay/moved");
  expect(await status()).toEqual(credits);
  redirect(`${other.origin}/status`);
  await expect(status()).rejects.toMatchObject({ statusCode: 307 });
  // The rejection alone would not prove that nothing was sent, so the other server's own list of
  // requests is checked.
  expect(other.asked).toEqual([]);
  await other.close();
});

test("credits are counted, added, reserved and settled", async () => {
  // `more` is spread last, so a test can overwrite the balance itself, as the case with -1 does.
  const at = (path: string, more: object) => answer(`/prompt-corvanta/${path}`, json({ ...credits, ...more }));
  at("wallet/status", {});
  expect(await relayPromptCorvantaCreditStatus(relay, wallet)).toEqual(credits);
  expect(web.asked[0]?.headers).toMatchObject({ "x-prompt-wallet-id": "wallet", "x-prompt-wallet-secret": "secret" });

  const redeem = () => relayRedeemPromptCorvantaVoucher(relay, wallet, { code: "abc123", requestId: "r" });
  // The credits are text on purpose: "5" has to come back as the number 5.
  at("wallet/redeem", { credits: "5", previousAvailableCredits: 0 });
  expect(await redeem()).toEqual({ ...credits, credits: 5, previousAvailableCredits: 0 });
  at("wallet/redeem", { credits: 5, previousAvailableCredits: null });
  await expect(redeem()).rejects.toThrow(/: invalid response$/);
  // The voucher's own fields are fine here, so the error must come from the balance.
  at("wallet/redeem", { credits: 5, previousAvailableCredits: 0, availableCredits: -1 });
  await expect(redeem()).rejects.toThrow(/: invalid credit snapshot$/);

  const reserve = () => relayReservePromptCorvantaCredits(relay, wallet, { count: 2 });
  at("credits/reserve", { batchId: "b", itemIds: ["1", "2"], expiresAtMs: 9 });
  expect(await reserve()).toEqual({ ...credits, batchId: "b", itemIds: ["1", "2"], expiresAtMs: 9 });
  // Two ids are listed but one is a number. It is dropped, and one id for a count of 2 is refused.
  at("credits/reserve", { batchId: "b", itemIds: ["1", 2], expiresAtMs: 9 });
  await expect(reserve()).rejects.toThrow(/: invalid response$/);

  at("credits/settle", { itemStatus: "released" });
  const credit = { wallet, batchId: "b", itemId: "1" };
  expect(await relaySettlePromptCorvantaCredit(relay, credit, {})).toEqual({ ...credits, itemStatus: "released" });
  // The settlement was an empty object, so the headers are all that tells the relay which credit
  // is meant.
  expect(web.asked.at(-1)?.headers).toMatchObject({ "x-prompt-credit-batch-id": "b", "x-prompt-credit-item-id": "1" });
});

test("an image is asked for under the relay's name of the model, unless the request is too large", async () => {
  answer("/image/generate", json({ mimeType: "image/png", data: "AA==", model: "something-new" }));
  // The cast lets the test pass a partial request without filling in what the type asks for.
  const image = await relayGenerateImage(relay, { model: "gemini-3.1-flash-image", prompt: "A cat" } as object);
  // The reply also names a model, which is not passed on, and the missing reports of providers
  // become an empty list.
  expect(image).toEqual({ mimeType: "image/png", data: "AA==", providerRequests: [] });
  expect(String(web.asked[0]?.body)).toBe('{"model":"gemini-nano-banana-2.1","prompt":"A cat"}');
  // Four base64 characters stand for three bytes, so 4 × 1024 × 1024 of them are exactly 3 MiB of
  // image. The message asks for less than that, so this size is already refused.
  const tooLarge = relayGenerateImage(relay, { referenceImages: [{ data: "A".repeat(4 * 1024 * 1024) }] });
  await expect(tooLarge).rejects.toThrow(new RelayUnavailableError("参考图片过大，请使用小于 3 MiB 的图片后重试。"));
  // The one request is that of the first image, so the large one was refused before it was sent.
  expect(web.asked).toHaveLength(1);
});

/**
 * A valid job to which single changes are made below. Its `providerTaskId` is unfit on purpose: it
 * must come back as `null` without spoiling the job.
 */
const job = {
  jobId: "j",
  providerId: "qianfan",
  providerTaskId: "not an id",
  status: "queued",
  ratio: "16:9",
  durationSeconds: 5,
  referenceKind: null,
  artifactReady: false,
  outputMimeType: null,
  outputSizeBytes: null,
  errorCode: null,
  errorMessage: null,
  createdAtMs: 1,
  updatedAtMs: 2,
};

// The second value is the expected reason, or `undefined` for a job that passes. Which durations
// are allowed depends on the provider: -1 passes for one, while 10 is refused for another.
// `referenceKind` may be `null` but not absent, and JSON leaves out a key whose value is
// `undefined`.
test.each<[object, string | undefined]>([
  [{}, undefined],
  [{ mode: null }, undefined],
  [{ providerId: "wan-international", durationSeconds: -1 }, undefined],
  [{ durationSeconds: 20 }, "invalid job"],
  [{ providerId: "tokenhub", durationSeconds: 10 }, "invalid job"],
  [{ mode: "dance" }, "invalid job"],
  [{ referenceKind: undefined }, "invalid job"],
])("a video job with %j: %s", async (change, reason) => {
  answer("/prompt-corvanta/video/jobs/status", json({ ...credits, job: { ...job, ...change } }));
  const status = relayPromptCorvantaVideoJobStatus(relay, wallet, "j");
  if (reason) await expect(status).rejects.toThrow(`Prompt Corvanta video status unavailable: ${reason}`);
  else
    expect(await status).toMatchObject({ ...credits, job: { jobId: "j", providerTaskId: null, providerRequests: [] } });
});

/**
 * Has neither `mode` nor `resolution`, so the form below must not hold them either.
 * `generateAudio` is false to show that only absent values are skipped.
 */
const video: RelayVideoRequest = {
  jobId: "j",
  providerId: "qianfan",
  prompt: "A cat",
  ratio: "16:9",
  durationSeconds: 5,
  generateAudio: false,
};

test("a video is ordered with its references and their roles", async () => {
  answer("/prompt-corvanta/video/jobs", json({ ...credits, job }));
  const references = [{ ...reference, role: "first_frame" }];
  await relayCreatePromptCorvantaVideoJob(relay, wallet, { ...video, references });
  // Form fields are text, so the duration arrives as "5" and the sound as "false". The file's
  // field has the name that the metadata gives for it.
  expect(Object.fromEntries(await readForm(web.asked[0]!))).toEqual({
    jobId: "j",
    providerId: "qianfan",
    prompt: "A cat",
    ratio: "16:9",
    durationSeconds: "5",
    generateAudio: "false",
    referenceMetadata:
      '{"references":[{"field":"reference-0","role":"first_frame","name":"a.png","mimeType":"image/png"}]}',
    "reference-0": expect.objectContaining({ name: "a.png", type: "image/png", size: 2 }),
  });

  // One name is empty, one climbs out of its folder and one has a backslash. They come through the
  // older single `reference`, which shows that it is checked as well.
  for (const fileName of ["", "../a.png", "a\\b.png"]) {
    const order = relayCreatePromptCorvantaVideoJob(relay, wallet, { ...video, reference: { ...reference, fileName } });
    await expect(order).rejects.toThrow("Prompt Corvanta video creation unavailable: invalid reference");
  }
  // Still the one order from above: the three bad names never reached the relay.
  expect(web.asked).toHaveLength(1);

  // Status 402 picks the message for the user, and the shortfall of 2 goes along in the details.
  const error = { code: "insufficient_video_credits", shortfall: 2, retryAfterSeconds: 3 };
  answer("/prompt-corvanta/video/jobs", refusal(402, error));
  await expect(relayCreatePromptCorvantaVideoJob(relay, wallet, video)).rejects.toMatchObject({
    message: "视频生成次数不足，请前往兑换。",
    statusCode: 402,
    relayCode: "insufficient_video_credits",
    details: { shortfall: 2 },
  });
});

test("only a video is taken for one", async () => {
  const download = () => relayDownloadPromptCorvantaVideoArtifact(relay, wallet, "j");
  const artifact = (type: string, body: string) =>
    answer("/prompt-corvanta/video/jobs/artifact", { status: 200, headers: { "content-type": type }, body });
  // The odd case and the codec parameter must not matter, and the result tells the plain type.
  artifact("Video/MP4; codecs=avc1", "mp4");
  expect(await download()).toEqual({ mimeType: "video/mp4", bytes: new Uint8Array(Buffer.from("mp4")) });
  // Either flaw is enough: the right type with no bytes, or bytes of another type.
  for (const [type, body] of [
    ["video/mp4", ""],
    ["text/html", "Sorry"],
  ] as const) {
    artifact(type, body);
    await expect(download()).rejects.toThrow(new Error("视频文件校验失败，未保存无效结果。"));
  }
  // A refused download is the relay's failure and keeps its status, unlike the plain error for a
  // reply that is no video.
  answer("/prompt-corvanta/video/jobs/artifact", { status: 410 });
  await expect(download()).rejects.toMatchObject({ name: "RelayUnavailableError", statusCode: 410 });
});
