import { mkdtemp, rm, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { practiceKey, type StandInGateway, startStandInGateway } from "../../../dev/gateway/stand-in-gateway.ts";
import type { FrozenProviderRoute } from "../../../shared/providers/frozen-provider-route.ts";
import type { ProviderConfig, ProviderSettings } from "../../../shared/providers/provider-settings.ts";
import type { TurnFailure } from "../../../shared/session/turn-failure.ts";
import { ownProvider } from "../own-provider.fixture.ts";
import { normalizeProviderSettings } from "../settings/provider-settings.ts";
import { buildProviderRouteFingerprint } from "../settings/route-fingerprint.ts";
import type { PromptRequestOptions } from "./prompt-completion.ts";
import { ProviderService } from "./provider-service.ts";

let gateway: StandInGateway;
let settings: ProviderSettings;
let provider: ProviderConfig;
let service: ProviderService;
let credential: string;
beforeEach(async () => {
  gateway = await startStandInGateway();
  provider = ownProvider(gateway);
  // With nothing bound, reasoning and vision both go to the active provider, while embeddings have
  // no route at all.
  const unbound = { providerId: null, model: "" };
  settings = normalizeProviderSettings({
    activeProviderId: "own",
    providers: [provider],
    modelBindings: { reasoning: unbound, vision: unbound, embedding: unbound },
  });
  // Taken back out of the normalized settings, so that a test which changes `provider` changes the
  // very object that the service reads.
  provider = settings.providers.find(({ id }) => id === "own")!;
  credential = "";
  // Writing only normalizes and returns: `settings` stays as it was, and the next read gives the
  // same object again.
  const store = { read: () => settings, write: normalizeProviderSettings };
  service = new ProviderService(store, async () => credential);
});
afterEach(() => gateway.close());

const complete = (options?: PromptRequestOptions) =>
  service.completePrompt("Say hello", "/work", undefined, null, options);
const frozen = (more: Partial<FrozenProviderRoute> = {}): FrozenProviderRoute => ({
  providerId: "own",
  model: "claude-sonnet-4-5",
  requestProtocol: "anthropic",
  ...more,
});
/**
 * Each request as its path and model, for example "/v1/messages claude-sonnet-4-5". The path shows
 * which protocol was spoken.
 */
const asked = () => gateway.asked.map(({ path, body }) => `${path} ${(body as { model: string }).model}`);

test("a completion carries what the model answered", async () => {
  // The heading and the list behind the greeting are cut off as the content is sanitized, so only
  // "Hello" may remain.
  gateway.scriptReplies({ text: "Hello\nSuggested immediate path\n- none" });
  expect(await complete()).toEqual({
    mode: "provider",
    routeKind: "reasoning",
    providerLabel: "Own (gpt-6.1-sol)",
    content: "Hello",
    usage: expect.objectContaining({ totalTokens: expect.any(Number) }),
    healthy: true,
    reason: "live",
  });
  gateway.scriptReplies({ reasoning: "Hm", toolCalls: [{ name: "read_file", input: {} }] });
  const toolDefinitions = [{ name: "read_file", description: "", input_schema: {} }];
  expect(await complete({ openaiWire: "responses", toolDefinitions })).toMatchObject({
    mode: "tool_use",
    toolCalls: [{ name: "read_file" }],
    reasoning: { model: "gpt-6.1-sol", encryptedItems: [expect.any(String)] },
  });
});

test("a frozen route decides the model and the protocol, an override only without one", async () => {
  const modelOverride = "gemini-3.7-flash";
  // The frozen route has to win over both of the other options here: the request goes to the
  // messages address although "openai" is asked for. In the next two calls null counts as no
  // frozen route, and a blank override as no override.
  await complete({ modelOverride, requestProtocol: "openai", frozenRoute: frozen() });
  await complete({ modelOverride, frozenRoute: null });
  await complete({ modelOverride: " " });
  expect(asked()).toEqual([
    "/v1/messages claude-sonnet-4-5",
    "/v1/chat/completions gemini-3.7-flash",
    "/v1/chat/completions gpt-6.1-sol",
  ]);
});

const notConfigured = "大模型接口尚未配置，请配置后重试";

// Each row prepares its case in a function, because the table is built before beforeEach has set
// `provider`. Healthy is true where no provider is chosen and false where a chosen one is not
// ready.
test.each<[string, () => PromptRequestOptions | undefined, object]>([
  [
    "an invalid frozen route",
    () => ({ frozenRoute: frozen({ model: "" }) }),
    { healthy: false, reason: "provider_incomplete", providerLabel: "Local runbook", content: notConfigured },
  ],
  [
    "a frozen route whose provider is gone",
    () => ({ frozenRoute: frozen({ providerId: "gone" }) }),
    { healthy: true, reason: "provider_not_selected", providerLabel: "Local runbook", content: notConfigured },
  ],
  [
    "a frozen route whose provider was reconfigured",
    () => {
      // The fingerprint has to be taken before the address changes. Taken afterwards, it would
      // match the new configuration, and the route would count as usable.
      const configurationFingerprint = buildProviderRouteFingerprint(provider);
      provider.baseUrl += "/other";
      return { frozenRoute: frozen({ configurationFingerprint }) };
    },
    { healthy: false, reason: "provider_incomplete", providerLabel: "Own (claude-sonnet-4-5)" },
  ],
  [
    "a disabled provider",
    () => {
      provider.enabled = false;
      return undefined;
    },
    { healthy: true, reason: "provider_not_selected", providerLabel: "Local runbook" },
  ],
  [
    "a provider without a model",
    () => {
      provider.model = "";
      return undefined;
    },
    { healthy: false, reason: "provider_incomplete", providerLabel: "Own (model pending)" },
  ],
])("%s falls back without a request", async (_, prepare, expected) => {
  expect(await complete(prepare())).toEqual(expect.objectContaining({ mode: "fallback", ...expected }));
  // The fallback alone would not prove that nothing was sent, since a failed request ends in one
  // too.
  expect(gateway.asked).toEqual([]);
});

test("whatever fails in a request ends in a fallback that tells it", async () => {
  // The sentence for the user is the same in all the cases built here; what went wrong in each
  // shows in `failure` and `errorDetail`.
  const failed = (errorDetail: string, failure: TurnFailure = { code: "timed_out", reason: errorDetail }) => ({
    mode: "fallback",
    routeKind: "reasoning",
    providerLabel: "Own (gpt-6.1-sol)",
    content: "大模型接口连接超时，请重试",
    failure,
    errorDetail,
    healthy: false,
    reason: "provider_request_failed",
  });
  const retryDelaysMs: number[] = [];
  // The signal is aborted before the call starts, and the message of its reason comes through as
  // the detail.
  expect(await complete({ abortSignal: AbortSignal.abort(new Error("Stopped")) })).toEqual(failed("Stopped"));
  expect(await complete({ maxOutputTokens: 0 })).toMatchObject({ reason: "provider_request_failed" });
  // A line break can't stand in a header value, and the error that says so may quote the whole
  // value. The detail must not hold the key even then.
  provider.apiKey = "sk-a\nb";
  expect(await complete({ retryDelaysMs })).toMatchObject({ errorDetail: expect.not.stringContaining("sk-a") });
  // From here on nothing listens at the gateway's address. The afterEach closes it a second time,
  // which it has to bear.
  await gateway.close();
  provider.apiKey = "";
  expect(await complete({ retryDelaysMs })).toEqual(
    failed("fetch failed", { code: "unreachable", reason: expect.stringContaining("ECONNREFUSED") }),
  );
  // The reference leads to an empty credential. With the gateway closed, a request would have
  // ended in "fetch failed", so this message shows that the call stopped before sending one.
  provider.credentialRef = "velmora-primary";
  expect(await complete()).toEqual(failed("Referenced Provider credential is unavailable."));
});

test("a referenced key is looked up for the request", async () => {
  Object.assign(provider, { apiKey: "", credentialRef: "velmora-primary" });
  credential = ` ${practiceKey} `;
  expect(await complete()).toMatchObject({ reason: "live" });
  // The key that was looked up goes into a copy made for the request. Were it written to the
  // provider, it would stand in the settings from then on.
  expect(provider.apiKey).toBe("");
});

test("no failure holds the key, whichever server repeats it", async () => {
  // Gives all four kinds of call a route with the same referenced key; embeddings need a binding
  // of their own for that.
  Object.assign(provider, { apiKey: "", credentialRef: "velmora-primary", model: "gpt-6.1-sol" });
  settings.modelBindings.embedding = { providerId: "own", model: "text-embedding-3-small" };
  credential = practiceKey;
  const refusal = { status: 401, body: `{"error":{"message":"Incorrect key: ${practiceKey}"}}` };
  // One refusal each for the completion and the structured prompt. Embeddings and images have
  // addresses of their own, so theirs are scripted by path.
  gateway.scriptReplies(refusal, refusal);
  for (const path of ["/v1/embeddings", "/v1/images/generations"]) gateway.scriptAnswers(path, refusal);
  vi.spyOn(console, "error").mockReturnValue();
  // Gives a text whether the request fails or not. A call that wrongly succeeded would be noticed
  // below, because its text lacks "[redacted]".
  const messageOf = (request: Promise<unknown>) => request.then(String, ({ message }: Error) => message);
  const failures = [
    (await complete()).errorDetail,
    await messageOf(service.completeStructuredPrompt("", "", { validate: String })),
    await messageOf(service.embedTexts(["a"])),
    await messageOf(service.generateImage("a cat")),
  ];
  // Now the key itself is unusable as a header, so the error arises before any server is asked. It
  // keeps the first nine characters of the practice key, which lets the one check below serve both
  // kinds of failure.
  credential = `${practiceKey.slice(0, 9)}\nbroken`;
  failures.push(await messageOf(service.embedTexts(["a"])), await messageOf(service.generateImage("a cat")));
  for (const failure of failures) {
    expect(failure).toContain("[redacted]");
    // Looks for the beginning of the key only, so that a message which was cut in the middle of
    // the key fails too.
    expect(failure).not.toContain(practiceKey.slice(0, 9));
  }
});

test("a structured answer may be repaired once", async () => {
  // Returns the length and not the list, so that `value` proves that the result of the validation
  // is handed on: 1 for "[1]", 2 for "[1,2]".
  const validate = (value: unknown) => {
    if (!Array.isArray(value)) throw new Error("expected a list");
    return value.length;
  };
  const ask = () => service.completeStructuredPrompt("Give a list", "", { validate, retryDelaysMs: [] });
  // The first call uses one reply. The second gets "{}", which is JSON but no list, and asks once
  // more; the fenced list is its repair.
  gateway.scriptReplies({ text: "[1]" }, { text: "{}" }, { text: "```json\n[1,2]\n```" });
  expect(await ask()).toMatchObject({ value: 1, repairCount: 0, responseShape: "json" });
  expect(await ask()).toMatchObject({ value: 2, repairCount: 1, responseShape: "fenced_json" });
  // Request 2, counted from 0, is that repair. It has to tell the model both what was wrong and
  // what it had answered.
  expect(JSON.stringify(gateway.asked[2]?.body)).toMatch(/schema validation: expected a list.*Invalid response: \{\}/);

  // Two ways for a repair to fail: with an answer that is no JSON, or with a refused request. The
  // second keeps the shape of the first answer, "json", because the repair brought none.
  gateway.scriptReplies({ text: "{}" }, { text: "Sorry." });
  await expect(ask()).rejects.toMatchObject({ code: "response_invalid", repairCount: 1, responseShape: "invalid" });
  gateway.scriptReplies({ text: "{}" }, { status: 403, body: "" });
  await expect(ask()).rejects.toMatchObject({
    code: "provider_request_failed",
    status: 403,
    repairCount: 1,
    responseShape: "json",
  });
  // One request for the first call and two for each of the other three. A second repair would make
  // it more.
  expect(gateway.asked).toHaveLength(7);
});

const refusal = (message: string) => ({ status: 400, body: JSON.stringify({ error: { message } }) });

test.each<[string, string, () => Promise<unknown>]>([
  [
    "tool_choice",
    "deepseek-reasoner does not support this tool_choice",
    () => complete({ toolDefinitions: [{ name: "read_file", description: "", input_schema: {} }] }),
  ],
  ["reasoning_effort", 'property "reasoning_effort" is unsupported', () => complete({ reasoningEffort: "high" })],
  [
    "reasoning",
    "Unsupported parameter: 'reasoning.effort' is not supported with this model.",
    () => complete({ openaiWire: "responses" }),
  ],
  [
    "max_tokens",
    "Unsupported parameter: 'max_tokens' is not supported with this model. Use 'max_completion_tokens' instead.",
    () => service.completeStructuredPrompt("Give a list", "", { validate: (value) => value }),
  ],
])("a server that doesn't know %s is asked without it, from then on at once", async (member, words, ask) => {
  // Two calls make three requests: the refused one, its repetition, and the second call, which
  // must leave the member out from the start. The answers are JSON lists because one row asks for
  // a structured answer.
  gateway.scriptReplies(refusal(words), { text: "[1]" }, { text: "[2]" });
  await ask();
  await ask();
  expect(gateway.asked.map(({ body }) => member in (body as object))).toEqual([true, false, false]);
});

test.each([
  "System role not supported",
  "Developer instruction is not enabled for models/gemma-3-27b-it",
  "Unsupported value: 'messages[0].role' does not support 'system' with this model.",
])("a model that refuses instructions (%s) gets them with the first message", async (words) => {
  gateway.scriptReplies(refusal(words), { text: "Hello" });
  expect(await complete()).toMatchObject({ content: "Hello" });
  // The second request is the one sent after the refusal. It has to hold a single user message
  // with the instructions in front of the prompt, and no message in another role.
  const { messages } = gateway.asked[1]!.body as { messages: { role: string; content: string }[] };
  expect(messages).toEqual([{ role: "user", content: expect.stringMatching(/^You are Corvanta.*Say hello/s) }]);
});

test("a refused value is left out, and another one is sent", async () => {
  const words = "Unsupported value: 'reasoning_effort' does not support 'xhigh'. Supported values are: 'low', 'high'.";
  gateway.scriptReplies(refusal(words), { text: "1" }, { text: "2" }, { text: "3" });
  // Three calls make four requests. "xhigh" is refused and repeated without an effort, "low" is
  // sent because only the one value was refused, and the last "xhigh" is left out at once.
  for (const reasoningEffort of ["xhigh", "low", "xhigh"]) await complete({ reasoningEffort });
  const efforts = gateway.asked.map(({ body }) => (body as { reasoning_effort?: string }).reasoning_effort);
  expect(efforts).toEqual(["xhigh", undefined, "low", undefined]);
});

const readFile = [{ name: "read_file", description: "", input_schema: {} }];
const offersTools = () => gateway.asked.map(({ body }) => "tools" in (body as object));

test("tools that were refused are offered again with the next prompt or new settings, not within a turn", async () => {
  const refused = refusal("This model does not support tools");
  // The replies follow the calls below: the first prompt uses a refusal and "1", the continuation
  // "2", the new prompt "3", the next continuation a refusal and "4", and the one after the new
  // settings "5".
  gateway.scriptReplies(refused, { text: "1" }, { text: "2" }, { text: "3" }, refused, { text: "4" }, { text: "5" });
  // Its presence marks a request as part of a running turn, and completePrompt then doesn't forget
  // that tools were refused.
  const toolContinuation = {
    previousAssistantContent: "",
    previousToolCalls: [],
    toolResults: [{ tool_use_id: "n", content: "Go on." }],
  };
  const next = { toolDefinitions: readFile, toolContinuation };
  expect(await complete({ toolDefinitions: readFile })).toMatchObject({ content: "1", missedTools: true });
  await complete(next);
  // The new prompt offers the tools again, and this time they are taken, so nothing was missed.
  expect(await complete({ toolDefinitions: readFile })).not.toHaveProperty("missedTools");
  await complete(next);
  // The same settings are saved again: saving is enough to forget the limits, whether or not
  // anything changed.
  service.updateSettings(settings);
  await complete(next);
  expect(offersTools()).toEqual([true, false, false, true, true, false, true]);
});

test.each([
  `error parsing tool call: raw='{"path":"b.txt', err=unexpected end of JSON input`,
  "Unexpected error while streaming the response",
])("a passing failure (%s) takes nothing from the next request", async (words) => {
  // Both texts come with status 500, and the first even speaks of a tool call. Read as a refusal,
  // it would cost the next request its tools.
  gateway.scriptReplies({ ...refusal(words), status: 500 }, { text: "Hello" });
  expect(await complete({ toolDefinitions: readFile, retryDelaysMs: [0] })).toMatchObject({ content: "Hello" });
  // The repetition has to be the same request, tools included.
  expect(gateway.asked[1]?.body).toEqual(gateway.asked[0]?.body);
});

test("a refusal behind a part of the answer is not answered with another one", async () => {
  // A stream that begins with status 200, delivers a piece of text and only then reports the
  // refusal.
  const piece = { choices: [{ delta: { content: "I will " } }] };
  const body = [piece, { error: { message: "This model does not support tools" } }]
    .map((event) => `data: ${JSON.stringify(event)}\n\n`)
    .join("");
  gateway.scriptReplies({ status: 200, headers: { "content-type": "text/event-stream" }, body }, { text: "Hello" });
  const onTextDelta = vi.fn<(text: string) => void>();
  const answer = await complete({ toolDefinitions: readFile, streamObserver: { onTextDelta } });
  // "Hello" lies ready in the gateway, but a second answer would follow words that the user has
  // already seen. The observer must have got the one piece and nothing more.
  expect([answer.failure?.code, onTextDelta.mock.calls]).toEqual(["unanswered", [["I will "]]]);
});

test("a refusal that means something else is not answered with another request", async () => {
  // Names a tool and says "not permitted", yet it objects to a schema and not to tools as such.
  // Asking again without tools would hide the mistake.
  gateway.scriptReplies(refusal("Invalid schema for function 'read_file': 'oneOf' is not permitted."));
  const toolDefinitions = [{ name: "read_file", description: "", input_schema: {} }];
  expect(await complete({ toolDefinitions })).toMatchObject({ failure: { code: "refused" } });
  expect(gateway.asked).toHaveLength(1);
});

test("a structured request refuses a route that it cannot use", async () => {
  const validate = (value: unknown) => value;
  const ask = (frozenRoute?: FrozenProviderRoute) =>
    service.completeStructuredPrompt("Give a list", "", { validate, frozenRoute });
  // Has the form of a fingerprint, but doesn't belong to this provider's configuration, so the
  // route counts as changed since it was frozen.
  const drifted = frozen({ configurationFingerprint: `v1:${"0".repeat(64)}` });
  await expect(ask(drifted)).rejects.toMatchObject({
    code: "provider_incomplete",
    message: "Structured provider route is incomplete: Provider configuration",
  });
  await expect(ask(frozen({ model: "" }))).rejects.toThrow("Frozen provider route is invalid.");
  // For structured vision null is an error. A plain completion takes it as no frozen route and
  // turns to the settings.
  const showNothing = service.completeStructuredVisionPrompt("Look", "", [], { validate, frozenRoute: null });
  await expect(showNothing).rejects.toThrow("Frozen vision provider route is invalid or unavailable.");
  const showOnMessages = service.completeStructuredVisionPrompt("Look", "", [], { validate, frozenRoute: frozen() });
  await expect(showOnMessages).rejects.toThrow("Structured vision requires an OpenAI-compatible provider route.");
  // With no active provider the code is "provider_not_configured", which callers can tell from a
  // route that is merely incomplete.
  settings.activeProviderId = null;
  await expect(ask()).rejects.toMatchObject({ code: "provider_not_configured" });
});

test("an image is shown to the vision model with its type, told or found", async () => {
  const folder = await mkdtemp(join(tmpdir(), "vision-"));
  const path = join(folder, "a");
  // The eight bytes that each PNG file starts with. The file's name has no extension, so the type
  // can be found only in its content.
  await writeFile(path, Buffer.from("89504e470d0a1a0a", "hex"));
  const look = (mimeType: string | null, file = path) =>
    service.completeVisionPrompt("What is it?", "/work", [{ path: file, mimeType }], undefined, {
      instructionFacts: ["Answer in Chinese."],
    });
  gateway.scriptReplies({ text: "A cat" });
  expect(await look(null)).toMatchObject({ mode: "provider", content: "A cat", routeKind: "vision" });
  // The bytes are still those of a PNG, but a type that the caller gives is passed on unchecked.
  await look("image/heic");
  const bodies = gateway.asked.map(({ body }) => JSON.stringify(body));
  expect(bodies[0]).toMatch(/Answer in Chinese\..*What is it\?.*data:image\/png;base64,iVBORw0KGgo=/s);
  expect(bodies[1]).toContain("data:image/heic;base64,");
  // A file that can't be read ends in a fallback as well, whose content starts with two fixed
  // marks before the sentence for the user.
  expect(await look(null, join(folder, "none"))).toMatchObject({
    reason: "provider_request_failed",
    content: expect.stringMatching(/^ocr_unavailable\nneeds_vision_provider\n视觉模型请求失败/),
  });
  await rm(folder, { recursive: true });
});

test("the vision route that cannot be used says why", async () => {
  const image = { path: "/a.png", mimeType: "image/png" };
  const look = async (images: (typeof image)[], frozenRoute?: FrozenProviderRoute | null) => {
    // Leaves the member out when no route is given, since null has a meaning of its own here: a
    // route that was to be frozen but could not be.
    const options = frozenRoute === undefined ? {} : { frozenRoute };
    const { reason, content } = await service.completeVisionPrompt("Look", "", images, undefined, null, options);
    // The first two lines of the content are the fixed marks, so the reason stands in the third.
    return `${reason}: ${content.split("\n")[2]}`;
  };
  expect(await look([image], null)).toMatch(/^provider_incomplete: The frozen vision Provider route is invalid/);
  expect(await look([image], frozen())).toBe(
    "provider_incomplete: The vision route is incomplete. Missing: OpenAI-compatible vision protocol.",
  );
  settings.activeProviderId = null;
  // The missing image is reported although no provider is active either, so the images are checked
  // first.
  expect(await look([])).toMatch(/^provider_request_failed: No image attachments/);
  expect(await look([image])).toMatch(/^provider_not_selected: No enabled vision Provider/);
});

test("a vision route is frozen only while it works", () => {
  const route = { providerId: "own", model: "gpt-6.1-sol", requestProtocol: "openai" };
  expect(service.captureVisionRoute()).toEqual({
    ...route,
    configurationFingerprint: buildProviderRouteFingerprint(provider),
  });
  // Vision needs the OpenAI style. A provider of the other kind gives null and not a route that
  // would fail later.
  provider.kind = "anthropic-compatible";
  expect(service.captureVisionRoute()).toBeNull();
});

test("embeddings take no other provider or model than the one bound to them", async () => {
  const binding = settings.modelBindings.embedding;
  // The active provider would be able to answer, but embeddings don't fall back to it. The steps
  // below fill in the binding one part at a time, and the message names what is still lacking.
  await expect(service.embedTexts(["a"])).rejects.toThrow("Embedding route is not configured.");
  binding.providerId = "own";
  await expect(service.embedTexts(["a"])).rejects.toThrow("Embedding route is incomplete: Model");
  binding.model = "text-embedding-3-small";
  expect(await service.embedTexts(["a", "b"])).toHaveLength(2);
  provider.kind = "anthropic-compatible";
  await expect(service.embedTexts(["a"])).rejects.toThrow(
    "Embedding route requires an OpenAI-compatible provider, got Custom Claude Compatible.",
  );
});

test("the route status tells whether both routes are ready", () => {
  expect(service.testActiveRoute()).toMatchObject({
    mode: "provider",
    routeLabel: "Own dual route",
    summary: "Own (gpt-6.1-sol) is ready for reasoning. Own (gpt-6.1-sol) is ready for image understanding.",
  });
  // Reasoning is still ready here; one unready route is enough to make the whole status unhealthy.
  settings.modelBindings.vision.providerId = "provider-anthropic";
  expect(service.testActiveRoute()).toMatchObject({ healthy: false, reason: "provider_incomplete" });
  // Once the active provider is disabled this counts as none chosen, and so as healthy, although
  // vision is still bound to another one.
  provider.enabled = false;
  expect(service.testActiveRoute()).toMatchObject({ healthy: true, reason: "provider_not_selected" });
});

test("saved settings name an enabled provider as the active one", () => {
  const other = { ...provider, id: "other" };
  // The active id still names "own", which is disabled here, so saving has to move it to the first
  // provider that can be used.
  const saved = { ...settings, providers: [{ ...provider, enabled: false }, other] };
  expect(service.updateSettings(saved).activeProviderId).toBe("other");
  // Null is the user's choice of no provider and must not be replaced by an enabled one.
  expect(service.updateSettings({ ...saved, activeProviderId: null }).activeProviderId).toBeNull();
  // `other` is the very object in `saved.providers`, so this disables it there too. With no
  // enabled provider left, the active id stays as it was.
  other.enabled = false;
  expect(service.updateSettings(saved).activeProviderId).toBe("own");
});
