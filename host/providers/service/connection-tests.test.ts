import { afterEach, beforeEach, expect, test } from "vitest";
import { type StandInGateway, startStandInGateway } from "../../../dev/gateway/stand-in-gateway.ts";
import type { ProviderConfig } from "../../../shared/providers/provider-settings.ts";
import { ownProvider } from "../own-provider.fixture.ts";
import { createDefaultProviderSettings, normalizeProviderSettings } from "../settings/provider-settings.ts";
import { classifyConnectionTestError } from "./connection-tests.ts";
import { ProviderService } from "./provider-service.ts";

let gateway: StandInGateway;
let provider: ProviderConfig;
beforeEach(async () => {
  gateway = await startStandInGateway();
  // The base address ends in a slash, yet the paths expected below have no double one. The
  // provider is switched off, which must not keep it from being tested.
  provider = { ...ownProvider(gateway), baseUrl: `${gateway.origin}/v1/`, enabled: false };
});
afterEach(() => gateway.close());

/**
 * Can be shared by the tests because it keeps nothing: each read starts from the defaults, and a
 * write only returns the normalized settings.
 */
const service = new ProviderService({ read: createDefaultProviderSettings, write: normalizeProviderSettings });
const asked = () => gateway.asked.map(({ method, path }) => `${method} ${path}`);
/**
 * The result expected when a server answered at all. A refusal such as 401 also counts as reached,
 * with `ok` false.
 */
const reached = (statusCode: number) => ({ ok: statusCode < 400, statusCode, latencyMs: expect.any(Number) });

test("the list of models decides, whatever it says of the key", async () => {
  expect(await service.testConnection(provider)).toEqual(reached(200));
  expect(await service.testConnection({ ...provider, apiKey: "sk-other" })).toEqual(reached(401));
  expect(asked()).toEqual(["GET /v1/models", "GET /v1/models"]);
});

test.each([
  ["openai-compatible", "POST /v1/chat/completions"],
  ["anthropic-compatible", "POST /v1/messages"],
])("a provider of kind %s without such a list is asked for one token", async (kind, chat) => {
  gateway.scriptAnswers("/v1/models", { status: 404 });
  expect(await service.testConnection({ ...provider, kind })).toEqual(reached(200));
  await service.testConnection({ ...provider, kind }, { forceChatProbe: true });
  // The first test asks for the list, gets 404 and goes on to the chat. The forced one skips the
  // list, which makes three requests in all.
  expect(asked()).toEqual(["GET /v1/models", chat, chat]);
  expect(gateway.asked[1]?.body).toMatchObject({ max_tokens: 1, messages: [{ role: "user", content: "ping" }] });
});

// The number is how many requests are expected: 1 if the list settles it, 2 if a chat has to
// follow.
test.each([
  ["a bare list with the model decides", [{ id: "own" }], 1],
  ["an empty list leaves it to a chat", { object: "list", data: null }, 2],
  ["and so does one of other models that don't say what they are", [{ id: "a" }], 2],
])("%s", async (_, body, requests) => {
  gateway.scriptAnswers("/v1/models", { status: 200, body });
  expect(await service.testConnection({ ...provider, model: "own" })).toMatchObject({ statusCode: expect.any(Number) });
  expect(asked()).toHaveLength(requests);
});

// Each body comes with status 200, so the verdict must rest on the content. The JSON ones look
// like answers of ordinary web services, some even with a `data` or `content` field.
test.each([
  ["<!doctype html><title>Welcome</title>", "text/html", "web_page"],
  ['{"status":"ok"}', "application/json", "no_model_server"],
  ['{"data":[{"id":"7","type":"articles"}]}', "application/json", "no_model_server"],
  ['{"content":[],"totalPages":0}', "application/json", "no_model_server"],
  ['[{"id":1,"title":"A post"}]', "application/json", "no_model_server"],
])("%s is no list of models, nor a reply, whatever its status", async (body, type, mistaken) => {
  const answer = { status: 200, headers: { "content-type": type }, body };
  // Each answer is scripted twice for each path, because the connection is tested twice, once from
  // the list and once straight by chat.
  for (const path of ["/v1/models", "/v1/chat/completions"]) gateway.scriptAnswers(path, answer, answer);
  for (const forceChatProbe of [false, true]) {
    expect(await service.testConnection(provider, { forceChatProbe })).toEqual({
      ...reached(200),
      ok: false,
      mistaken,
    });
  }
});

test("a site to which a mistyped address redirects doesn't get the key", async () => {
  const other = await startStandInGateway();
  gateway.scriptAnswers("/v1/models", { status: 301, headers: { location: `${other.origin}/v1/models` } });
  const tested = await service.testConnection({ ...provider, kind: "anthropic-compatible" });
  // The redirect is reported as the result, with its own status, and the other server must have
  // been asked nothing.
  expect([tested, other.asked]).toEqual([{ ...reached(301), ok: false }, []]);
  await other.close();
});

test("the relay is asked for its health, without the token", async () => {
  gateway.scriptAnswers("/health", { status: 204 });
  const relay = { relayBaseUrl: `${gateway.origin}/`, relayToken: "secret", enabled: true };
  // A 204 has no body, so the status alone decides that the relay is well.
  expect(await service.testWebRelay(relay)).toEqual(reached(204));
  expect(JSON.stringify(gateway.asked)).not.toContain("secret");
  expect(await service.testWebRelay({ ...relay, relayBaseUrl: " " })).toEqual({
    ok: false,
    latencyMs: 0,
    error: "network",
  });
});

// The gateway speaks plain HTTP, so the secure handshake fails before any HTTP answer exists. The
// result must name that cause rather than a general network failure.
test("a secure address of a server that isn't one is named as the cause", async () => {
  const baseUrl = gateway.origin.replace("http:", "https:");
  expect(await service.testConnection({ ...provider, baseUrl })).toMatchObject({ ok: false, mistaken: "untrusted" });
});

test("a server that is not there is a network failure, not an error", async () => {
  // `afterEach` closes the gateway once more, so closing it twice has to be harmless.
  await gateway.close();
  expect(await service.testConnection(provider)).toEqual({
    ok: false,
    latencyMs: expect.any(Number),
    error: "fetch failed",
  });
});

// An abort counts as a timeout by its name, another error by its message. A blank message, or a
// thrown value that is no `Error`, leaves only "network".
test.each([
  [new DOMException("The operation was aborted", "AbortError"), "timeout"],
  [new Error("Connect Timeout Error"), "timeout"],
  [new Error(" "), "network"],
  ["refused", "network"],
])("%s is told as %s", (error, expected) => {
  expect(classifyConnectionTestError(error, "")).toBe(expected);
});

test("a failure is told in short and never with the key", () => {
  const error = new Error(`sk-1 is not sk-1${"!".repeat(300)}`);
  // The key is replaced in both places before the text is cut. The redacted start has 28
  // characters, so 172 exclamation marks fill it up to 200. Cutting first would leave 212
  // characters after the replacement.
  expect(classifyConnectionTestError(error, "sk-1")).toBe("[redacted] is not [redacted]".padEnd(200, "!"));
});
