import { afterEach, beforeEach, expect, test } from "vitest";
import { type StandInGateway, startStandInGateway } from "../../../dev/gateway/stand-in-gateway.ts";
import type { ProviderConfig } from "../../../shared/providers/provider-settings.ts";
import { ownProvider } from "../own-provider.fixture.ts";
import type { TokenUsage } from "../transport/token-usage.ts";
import { type StructuredRequestOptions, validateStructuredOptions } from "./structured-options.ts";
import { requestStructuredProviderWithRetries } from "./structured-request.ts";

let gateway: StandInGateway;
let provider: ProviderConfig;
beforeEach(async () => {
  gateway = await startStandInGateway();
  provider = ownProvider(gateway);
});
afterEach(() => gateway.close());

/**
 * Retries are off unless a test passes its own delays, since the options are spread last. The
 * validator plays no part here: these requests give back text and leave the document to others.
 */
const ask = (options: Partial<StructuredRequestOptions> = {}, images?: string[]) =>
  requestStructuredProviderWithRetries(
    provider,
    "Give a list",
    "/work",
    { validate: (value) => value, retryDelaysMs: [], ...options },
    images,
  );

// The last row has the kind of the third, but its frozen route asks for the other protocol and so
// changes the address.
test.each([
  ["openai-compatible", "/v1/chat/completions", undefined],
  ["openai-codex", "/v1/responses", undefined],
  ["anthropic-compatible", "/v1/messages", undefined],
  ["anthropic-compatible", "/v1/chat/completions", "openai" as const],
])("a provider of kind %s is asked at %s", async (kind, path, requestProtocol) => {
  // The base URL already ends in /v1, and the expected paths show that it is not doubled.
  Object.assign(provider, { kind, baseUrl: `${gateway.origin}/v1` });
  gateway.scriptReplies({ text: "[1]" });
  const usages: TokenUsage[] = [];
  const frozenRoute = requestProtocol && { providerId: "p", model: "m", requestProtocol };
  const answer = await ask({ frozenRoute, onUsage: (usage) => usages.push(usage) });
  expect(answer.text).toBe("[1]");
  // The size is that of the whole envelope, so it must exceed the three characters of the text.
  expect(answer.rawResponseBytes).toBeGreaterThan(20);
  expect(usages).toHaveLength(1);
  expect(gateway.asked.map(({ path }) => path)).toEqual([path]);
  expect(gateway.asked[0]?.body).not.toHaveProperty("stream");
});

// The thinking holds an object of its own, which would be taken for the document if it stayed in
// the text. Two replies are scripted because the provider is asked twice, the second time with the
// gateway imitating the other form.
test.each(["openai-compatible", "openai-codex", "anthropic-compatible"])(
  "a provider of kind %s may think aloud, and stream unasked",
  async (kind) => {
    Object.assign(provider, { kind, baseUrl: `${gateway.origin}/v1` });
    const text = '<think>{"a": 1} or a list?</think>\n[1]';
    gateway.scriptReplies({ text }, { text });
    expect((await ask()).text).toBe("[1]");
    gateway.imitate("otherForm");
    expect((await ask()).text).toBe("[1]");
  },
);

test("images are shown on the chat protocol, whatever the provider prefers", async () => {
  // Without images this kind is asked at /v1/responses, as the first table shows.
  provider.kind = "openai-codex";
  gateway.scriptReplies({ text: "[]" });
  await ask({}, ["data:image/png;base64,AAAA"]);
  expect(gateway.asked[0]?.body).toMatchObject({
    messages: [
      { role: "system" },
      {
        role: "user",
        content: [
          { type: "text", text: expect.stringContaining("User task: Give a list") },
          { type: "image_url", image_url: { url: "data:image/png;base64,AAAA" } },
        ],
      },
    ],
  });
});

/**
 * A successful chat answer around one message.
 */
const chat = (message: object) => ({ status: 200, body: { choices: [{ message }] } });

// The row with "[]" is valid JSON but no envelope. The row with status 500 shows that the size
// limit applies to refusals too: the body is read before the status is judged.
test.each([
  ["unexpected_tool_use", chat({ tool_calls: [{}] })],
  ["unexpected_tool_use", chat({ function_call: {} })],
  ["unexpected_tool_use", chat({ content: [{ type: "tool_use" }] })],
  ["provider_request_failed", { status: 200, body: "[]" }],
  ["response_too_large", { status: 500, body: "a".repeat(2_000) }],
  ["response_too_large", { status: 200, headers: { "content-length": "2000" }, body: "a".repeat(2_000) }],
])("an answer fails with %s: %j", async (code, answer) => {
  gateway.scriptReplies(answer);
  await expect(ask({ maxResponseBytes: 1_000 })).rejects.toMatchObject({ code });
});

// Only a list with entries counts as a call, so the text beside an empty one is used.
test("an empty list of tool calls calls no tool", async () => {
  gateway.scriptReplies(chat({ tool_calls: [], content: "{}" }));
  expect((await ask()).text).toBe("{}");
});

test("what may pass is tried again, and a refusal is not", async () => {
  const busy = { status: 429, body: { error: { code: "busy" } } };
  // Two failures of different kinds, a busy status and a body cut short, use up both delays, and
  // the third attempt succeeds.
  gateway.scriptReplies(busy, { status: 200, cut: true }, { text: "1" });
  expect((await ask({ retryDelaysMs: [1, 1] })).text).toBe("1");
  // The second reply would make the request succeed, so the rejection proves that no retry took
  // place.
  gateway.scriptReplies({ status: 403, body: "No." }, { text: "1" });
  await expect(ask({ retryDelaysMs: [1, 1] })).rejects.toMatchObject({
    status: 403,
    message: "Structured provider request failed: 403 Forbidden | No.",
  });
});

test("the time limit and the caller's abort are told apart, also while the body is read", async () => {
  // The pause is far longer than the limits of 100 ms, so either limit strikes while the body is
  // incomplete.
  const slow = { status: 200, body: ["{", "}"], pauseMs: 5_000 };
  gateway.scriptReplies(slow, slow);
  await expect(ask({ timeoutMs: 100 })).rejects.toMatchObject({ code: "provider_timeout" });
  await expect(ask({ abortSignal: AbortSignal.timeout(100) })).rejects.toMatchObject({ code: "provider_aborted" });
  gateway.scriptReplies({ status: 500, body: "" });
  // Here the attempt has already failed, and the abort falls into the wait of five seconds before
  // the next one.
  const whileWaiting = ask({ abortSignal: AbortSignal.timeout(100), retryDelaysMs: [5_000] });
  await expect(whileWaiting).rejects.toMatchObject({ code: "provider_aborted" });
});

test("a request beyond the caller's input limit is not sent, and a broken key is not quoted", async () => {
  await expect(ask({ maxInputTokens: 10 })).rejects.toMatchObject({ code: "request_too_large" });
  // A line break is not allowed in a header value, so the request fails before it is sent, with an
  // error that could repeat the key.
  provider.apiKey = "sk-secret\nkey";
  await expect(ask()).rejects.toThrow(expect.objectContaining({ message: expect.not.stringContaining("secret") }));
  // Holds for both requests above: neither reached the gateway.
  expect(gateway.asked).toEqual([]);
});

// Each row breaks one rule, with values such as zero, a fraction or one delay too many.
test.each([
  [{ timeoutMs: 0 }, "timeoutMs must be a positive safe integer no greater than 600000."],
  [{ maxTokens: 40_000 }, "maxTokens must be a positive safe integer no greater than 32768."],
  [{ maxInputTokens: 1.5 }, "maxInputTokens must be a positive safe integer."],
  [{ retryDelaysMs: [1, 1, 1, 1, 1, 1] }, "retryDelaysMs must contain at most 5 delays."],
  [{ retryDelaysMs: [0] }, "retryDelaysMs entry must be a positive safe integer no greater than 60000."],
])("the options %j are refused", (options, message) => {
  const validate = (value: unknown) => value;
  expect(() => validateStructuredOptions({ validate, ...options })).toThrow(message);
  // An empty list of delays and a size below the ceiling must pass.
  expect(() => validateStructuredOptions({ validate, retryDelaysMs: [], maxResponseBytes: 8_192 })).not.toThrow();
});
