import { afterEach, beforeEach, expect, test } from "vitest";
import { languageModels, mediaModel } from "../../../dev/gateway/account-book.ts";
import type { Answer } from "../../../dev/gateway/answer.ts";
import { practiceKey, type StandInGateway, startStandInGateway } from "../../../dev/gateway/stand-in-gateway.ts";
import { VELMORA_MEDIA_MODELS } from "../../../shared/account/media-models.ts";
import { useGatewayOrigin } from "../../../shared/account/sites.ts";
import { createVelmoraAccessClient } from "./access-client.ts";

/**
 * Its endpoint types mark it as an image model, yet it isn't among the supported media models. It
 * should therefore be reported as unsupported instead of being offered.
 */
const otherImageModel = { id: "painter-9", supported_endpoint_types: ["openai", "image-generation"] };

let gateway: StandInGateway;
beforeEach(async () => {
  const models = [...languageModels, ...VELMORA_MEDIA_MODELS.map(mediaModel), otherImageModel];
  gateway = await startStandInGateway({ models });
  useGatewayOrigin(gateway.origin);
});
afterEach(() => gateway.close());

/**
 * The fixed clock makes checkedAt comparable. The limit of three seconds lets the cases that stall
 * for 60 seconds end quickly.
 */
const inspect = createVelmoraAccessClient({ timeoutMs: 3_000, now: () => "2026-01-01T00:00:00.000Z" });

test("tells what a key can use and whose it is", async () => {
  const { capabilities, account } = await inspect(practiceKey, "test");
  expect(capabilities).toEqual({
    siteId: "test",
    checkedAt: "2026-01-01T00:00:00.000Z",
    llm: ["gpt-6.1-sol", "claude-sonnet-4-5", "gemini-3.7-flash", "corvanta-practice"],
    image: ["gpt-image-2-c", "gpt-image-2.5-flare-c", "gpt-image-2.5-sunburst-c", "gemini-nano-banana-2.1"],
    video: ["wan3.0-video", "MiniMax-H3", "seedance-2.5"],
    unsupportedMedia: ["painter-9"],
  });
  expect(account).toEqual({ id: "7", name: "Practice" });
});

test("an empty key is refused without a request", async () => {
  await expect(inspect("  ")).rejects.toMatchObject({ code: "invalid_api_key" });
  // Shows that the refusal came from the client itself, before anything was sent.
  expect(gateway.asked).toEqual([]);
});

const list = (...data: object[]) => ({ object: "list", data });

// Each row scripts the answer to the model request and lists only the fields that matter to it. "A
// slow answer" expects no support id because no response arrived to take one from; "a slow body of
// a failure" still has one, as its headers came in time.
test.each<[string, Answer, object]>([
  ["a refused key", { status: 401 }, { code: "invalid_api_key", httpStatus: 401, supportId: "request-1" }],
  ["a site out of reach for the key", { status: 403 }, { code: "access_denied", httpStatus: 403 }],
  ["a throttled key", { status: 429 }, { code: "rate_limited" }],
  ["a failing gateway", { status: 502, body: "<html>" }, { code: "service_unavailable", supportId: "request-1" }],
  ["a key refused in a success", { status: 200, body: { code: 401 } }, { code: "invalid_api_key" }],
  ["a redirect", { status: 302, headers: { location: "/v1/models/" } }, { code: "network_unavailable" }],
  ["a cut connection", { status: 200, body: '{"data":', cut: true }, { code: "network_unavailable" }],
  ["a slow answer", { status: 200, delayMs: 60_000 }, { code: "network_unavailable", supportId: undefined }],
  [
    "a slow body of a failure",
    { status: 503, body: ['{"request_id":', '"late"}'], pauseMs: 60_000 },
    { code: "service_unavailable", httpStatus: 503, supportId: "request-1" },
  ],
  ["a body beyond its bound", { status: 200, headers: { "content-length": "99999999" } }, { code: "catalog_invalid" }],
  ["no JSON", { status: 200, body: "models" }, { code: "catalog_invalid" }],
  ["a failure in an envelope", { status: 200, body: { ...list(), success: false } }, { code: "catalog_invalid" }],
  ["one bad id", { status: 200, body: list({ id: "good" }, { id: "-bad" }) }, { code: "catalog_invalid" }],
  [
    "nothing but media that isn't supported",
    { status: 200, body: list(otherImageModel) },
    { code: "no_usable_models" },
  ],
])("%s ends the check with its code", async (_, answer, expected) => {
  gateway.scriptAnswers("/v1/models", answer);
  // The site is left out here, so these checks also run with the default one.
  await expect(inspect(practiceKey)).rejects.toMatchObject({ name: "VelmoraAccessError", ...expected });
});

test("a request number that holds the key is passed over for the next one", async () => {
  // The header is looked at before the body, but its number contains the key and is skipped; the
  // next usable candidate is the one inside "error".
  gateway.scriptAnswers("/v1/models", {
    status: 500,
    headers: { "x-oneapi-request-id": `a:${practiceKey}` },
    body: { error: { request_id: "r-2" } },
  });
  await expect(inspect(practiceKey)).rejects.toMatchObject({ supportId: "r-2" });
});

test("only a refused key makes the question for its owner count", async () => {
  // The two answers serve the two checks below in turn. A plain failure of the owner request costs
  // only the account, while a refused key fails the whole check, although the model list was read.
  gateway.scriptAnswers("/api/usage/token/", { status: 500 }, { status: 200, body: { code: 401 } });
  await expect(inspect(practiceKey)).resolves.toMatchObject({ account: null });
  await expect(inspect(practiceKey)).rejects.toMatchObject({ code: "invalid_api_key" });
});
