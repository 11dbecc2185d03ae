/*
 * Checks the media client through its public methods, with a fetch that returns prepared answers,
 * so no test needs a network. The forms of video requests, the JSON encoding, the matching of
 * costs and the reading of prices are tested directly, as they are functions of their input.
 * Failures are compared by code and by whether they count as submitted, the two things a caller
 * has to act on.
 */
import { randomBytes } from "node:crypto";
import { expect, test } from "vitest";
import type { Fetch } from "../media/media-http.ts";
import type { VelmoraImageInput, VelmoraVideoInput } from "../media/media-input.ts";
import { matchVelmoraBilling } from "./billing-match.ts";
import { Base64Text, jsonBody } from "./json-body.ts";
import { tierQuote } from "./media-catalog.ts";
import { VelmoraMediaProvider } from "./media-provider.ts";
import { videoPayload } from "./video-payload.ts";

const image: VelmoraImageInput = { model: "gpt-image-2-c", prompt: "猫", aspectRatio: "1:1", resolution: "1K" };
/**
 * The signature makes it a PNG and the rest is random. Its 1,500,008 bytes become 2,000,012
 * characters of base64, enough to try the reading of a long answer.
 */
const png = Buffer.concat([Buffer.from("\x89PNG\r\n\x1a\n", "latin1"), randomBytes(1_500_000)]);
const b64_json = png.toString("base64");
const providerOf = (fetchImpl: Fetch, timeoutMs?: number) =>
  new VelmoraMediaProvider({ fetchImpl, timeoutMs, imageHost: "images.invalid" });
/**
 * A Response body can be read only once, so such a provider serves a single call.
 */
const answering = (response: Response, timeoutMs?: number) => providerOf(async () => response, timeoutMs);

test("data in the answer wins over an address, and the gateway's and the provider's ids come with it", async () => {
  // The address stands in the first entry and the data in the second, so taking simply the first
  // entry would fail here.
  const body = {
    data: [{ url: "https://other.invalid/" }, { b64_json }],
    provider_response: { data: { task_id: "up-1" } },
  };
  const result = await answering(Response.json(body, { headers: { "X-Oneapi-Request-Id": "r-1" } })).generateImage(
    "key",
    image,
  );
  expect(png.equals(result.bytes)).toBe(true);
  expect(result.support).toEqual({ velmoraRequestId: "r-1", providerTaskId: "up-1" });
});

test("an address that can't be stored is not downloaded", async () => {
  let requests = 0;
  // The address is on the configured image host, so it passes the check and the flow reaches the
  // callback.
  const provider = providerOf(async () => {
    requests += 1;
    return Response.json({ data: [{ url: "https://images.invalid/a.png" }] });
  });
  const generation = provider.generateImage("key", image, { onOutputLocator: () => Promise.reject(new Error("full")) });
  await expect(generation).rejects.toMatchObject({ code: "output_checkpoint_failed", submitted: true });
  // The one request is the generation itself; a download would have been the second.
  expect(requests).toBe(1);
});

// Each row needs a Response of its own, made when the table is built. An empty list is valid JSON
// but no object, hence invalid_json. The truncated answer holds 2 of 100 declared bytes. In the
// last row the text has 20 characters, a multiple of four, so only the check of the characters can
// refuse it.
test.each<[object, Response]>([
  [{ code: "redirect_rejected" }, new Response(null, { status: 302 })],
  [
    { code: "http_error", upstreamCode: "model_not_found" },
    Response.json({ error: { code: "model_not_found" } }, { status: 404 }),
  ],
  [{ code: "truncated_content" }, new Response("{}", { headers: { "content-length": "100" } })],
  [{ code: "invalid_json" }, Response.json([])],
  [{ code: "missing_image_data" }, Response.json({ data: [] })],
  [{ code: "invalid_image_data" }, Response.json({ data: [{ b64_json, mime_type: "image/jpeg" }] })],
  [{ code: "invalid_image_data" }, Response.json({ data: [{ b64_json: `${b64_json.slice(0, 16)} \n==` }] })],
])("a generation fails as submitted with %j", async (failure, response) => {
  await expect(answering(response).generateImage("key", image)).rejects.toMatchObject({ ...failure, submitted: true });
});

test("the time limit covers a body that stalls, and a failed read is no submission", async () => {
  // This stream never delivers and never closes, so only the limit of 30 ms can end the call. Each
  // call gets a new one.
  const stalled = () => answering(new Response(new ReadableStream(), { headers: { "content-type": "video/mp4" } }), 30);
  // The status shows that the headers had arrived and that the time ran out on the body.
  await expect(stalled().generateImage("key", image)).rejects.toMatchObject({
    code: "timeout",
    submitted: true,
    httpStatus: 200,
  });
  // Fetching a film starts no generation, so the caller may take the same timeout as harmless to
  // repeat.
  await expect(stalled().videoContent("key", "task-1")).rejects.toMatchObject({ code: "timeout", submitted: false });
});

test("a film that ends before its declared length fails its stream", async () => {
  const headers = { "content-type": "video/mp4; codecs=avc1", "content-length": "1000" };
  // The call itself succeeds, since 12 of the 1,000 declared bytes are there to begin with. The
  // shortfall shows only at the end, so the error must come through the stream, with the task's
  // id.
  const { stream } = await answering(new Response("\0\0\0\x18ftypisom", { headers })).videoContent("key", "task-1");
  await expect(stream.pipeTo(new WritableStream())).rejects.toMatchObject({
    code: "truncated_content",
    support: { velmoraTaskId: "task-1" },
  });
});

test("each family of video models gets its own form", async () => {
  // Going through jsonBody turns the Base64Text markers into real text, so the comparison sees
  // what would be sent.
  const sent = async (input: VelmoraVideoInput) => JSON.parse(await (await jsonBody(videoPayload(input))).text());
  const reference = { bytes: Buffer.from("x"), mimeType: "video/mp4", role: "reference_video" } as const;
  const edit = {
    prompt: "p",
    aspectRatio: "adaptive",
    resolution: "720p",
    durationSeconds: 5,
    mode: "edit",
    references: [reference],
  } satisfies Partial<VelmoraVideoInput>;
  // The single byte "x" is "eA==" in base64.
  const url = "data:video/mp4;base64,eA==";
  const content = [
    { type: "text", text: "p" },
    { type: "video_url", video_url: { url }, role: "reference_video" },
  ];
  const settings = { prompt: "p", duration: 5, resolution: "720p", ratio: "adaptive", mode: "edit" };
  expect(await sent({ ...edit, model: "wan3.0-video" })).toEqual({
    ...settings,
    model: "wan3.0-video",
    media: [{ type: "reference_video", url }],
  });
  // The edit mode is expected twice here, as mode and as the task type, and the film stands in
  // content instead of media.
  expect(await sent({ ...edit, model: "seedance-2.5" })).toEqual({
    ...settings,
    model: "seedance-2.5",
    video_mode: "full_reference",
    content,
    omni_reference_task_type: "edit",
  });
  // The resolution is expected twice, as size and in metadata, while the mode doesn't appear at
  // all.
  expect(await sent({ ...edit, model: "MiniMax-H3", mode: "reference", resolution: "2K" })).toEqual({
    model: "MiniMax-H3",
    prompt: "p",
    duration: 5,
    size: "2K",
    metadata: { resolution: "2K", ratio: "adaptive", content },
  });
});

test("a file of several slices goes out whole", async () => {
  // With pieces of 98,304 bytes this makes four, the last of 5,089. Values that repeat every 251
  // bytes don't line up with the pieces, so a swapped or lost piece changes the text. One byte
  // over a multiple of three makes the whole end in padding.
  const bytes = Buffer.from(Array.from({ length: 300_001 }, (_, index) => index % 251));
  // Two files, only one with a start text, and a plain value after them show that each lands in
  // its own gap.
  const body = await jsonBody({ "a b": [new Base64Text(bytes, "data:,"), { c: new Base64Text(bytes) }, "d"] });
  const text = bytes.toString("base64");
  expect(await body.text()).toBe(`{"a b":["data:,${text}",{"c":"${text}"},"d"]}`);
});

/**
 * At 500,000 units to the dollar, this quota of 250,000 costs 0.5.
 */
const row = { request_id: "r-1", billing_event_id: 42, type: 2, quota: 250_000, other: '{"task_id":"t-1"}' };
// A repeated row counts once: 0.5 and not 1. A rate in the row replaces the general one, so
// 250,000 / 100,000 gives 2.5, and a rate of zero doesn't fall back to the general one. Rows that
// contradict each other, or a second event, leave the amount null instead of a sum or a choice.
// The field other comes both as JSON text and as an object.
test.each<[string, object[], number | null]>([
  ["one row, repeated", [row, { ...row }, { request_id: "r-2" }], 0.5],
  ["a rate of its own", [{ ...row, other: { video_pricing: { quota_per_usd: 100_000 } } }], 2.5],
  ["an unusable rate of its own", [{ ...row, other: { video_pricing: { quota_per_usd: 0 } } }], null],
  ["two versions of a row", [row, { ...row, quota: 1 }], null],
  ["two events", [row, { ...row, billing_event_id: 43 }], null],
  ["the task under another request", [{ ...row, request_id: "r-2" }], null],
  ["no consumption", [{ ...row, type: 6 }], null],
  ["a currency that is null", [{ ...row, currency: null }], null],
])("the cost in a log with %s", (_, rows, amount) => {
  expect(matchVelmoraBilling(rows, { requestId: "r-1", taskId: "t-1" }, 500_000).actualAmount).toBe(amount);
});

test("a price is read only from the one known expression", () => {
  // The prices differ and don't rise with the tier, so a mix-up of the three would show. The
  // spaces must not matter.
  const known =
    'image_count() * (resolution() >= 4 ? tier("4k", fixed(0.2)) : resolution() >= 2 ? tier("2k", fixed(0.1)) : tier("1k", fixed(1)))';
  const quote = (billing_expr: string) => tierQuote({ billing_mode: "tiered_expr", billing_expr });
  expect(quote(known)?.tiers).toEqual({ "1K": 1, "2K": 0.1, "4K": 0.2 });
  // The known form is still in there, but the factor would change the price.
  expect(quote(`${known} * 2`)).toBeNull();
});
