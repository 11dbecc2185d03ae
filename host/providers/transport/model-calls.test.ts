/*
 * Runs the model and embedding calls over HTTP against a local gateway and checks both what the
 * caller receives and how many requests it took. Each test gets a new gateway and a provider that
 * points to it, so the list of requests starts empty. Tests that need a certain answer queue it
 * before the call; with nothing queued, the gateway answers a model call with a read_file tool
 * call of its own. Retry counts are therefore visible in two ways: in the requests recorded and in
 * whether the call fails or reaches that unscripted answer.
 */
import { afterEach, beforeEach, expect, test } from "vitest";
import { type Answer, eventStream } from "../../../dev/gateway/answer.ts";
import { type StandInGateway, startStandInGateway } from "../../../dev/gateway/stand-in-gateway.ts";
import type { ProviderConfig } from "../../../shared/providers/provider-settings.ts";
import { ownProvider } from "../own-provider.fixture.ts";
import { userTextItem } from "../wire/provider-items.ts";
import { requestAnthropic } from "./anthropic-transport.ts";
import type { ModelCallOptions } from "./call-options.ts";
import { requestOpenAICompatibleEmbeddings } from "./embeddings.ts";
import { requestOpenAICompatibleWithToolRetries } from "./openai-call.ts";

let gateway: StandInGateway;
/**
 * Tests change its key and id in place, so it must be built anew before each test.
 */
let provider: ProviderConfig;
beforeEach(async () => {
  gateway = await startStandInGateway();
  // The gateway has to be running first, because the provider is made from it.
  provider = ownProvider(gateway);
});
afterEach(() => gateway.close());

const assembly = { instructions: "Be brief.", items: [userTextItem("read a.md")] };
const readFile = {
  name: "read_file",
  description: "Reads a file.",
  input_schema: { type: "object", properties: { path: { type: "string" } } },
};
/**
 * Two delays allow three attempts in all: the first one and one after each delay.
 */
const noWait = { retryDelaysMs: [1, 1] };

/**
 * Options given by a test replace the default as a whole. A test that passes its own and still
 * wants quick retries has to spread noWait into them.
 */
const callModel = (options: ModelCallOptions = noWait) =>
  requestOpenAICompatibleWithToolRetries(provider, assembly, [readFile], options);
const callAnthropic = (options: ModelCallOptions = noWait) =>
  requestAnthropic(provider, assembly, { toolDefinitions: [readFile], ...options });

/**
 * A function, since the gateway and its list differ from test to test.
 */
const paths = () => gateway.asked.map(({ path }) => path);

test.each([
  ["chat", "/v1/chat/completions", () => callModel()],
  ["Responses", "/v1/responses", () => callModel({ openaiWire: "responses" })],
  ["Anthropic", "/v1/messages", () => callAnthropic()],
])("the %s protocol brings a tool call with its usage", async (_, path, call) => {
  const { content, toolCalls, usage } = await call();
  expect(content).toContain("a.md");
  expect(toolCalls).toEqual([{ id: expect.any(String), name: "read_file", input: { path: "a.md" } }]);
  // Missing usage fails here too, because undefined is not greater than 0.
  expect(usage?.totalTokens).toBeGreaterThan(usage?.promptTokens ?? 0);
  // Comparing the whole list proves that one request was enough and that it went to the right
  // protocol.
  expect(paths()).toEqual([path]);
});

test("pieces of the answer arrive while it is written", async () => {
  gateway.scriptReplies({ reasoning: "Hm", text: ["Hel", "lo"], toolCalls: [{ name: "read_file", input: {} }] });
  const heard: unknown[] = [];
  const { reasoningItems } = await callModel({
    openaiWire: "responses",
    streamObserver: {
      // All three observers write to one list, so it also shows their order; the brackets tell
      // reasoning from text.
      onTextDelta: (text) => heard.push(text),
      onReasoningDelta: (text) => heard.push(`(${text})`),
      onToolArgsDelta: ({ index, argsDelta }) => heard.push([index, argsDelta]),
    },
  });
  // The tool call is reported with index 2 although it is the only one, so the index must not be
  // read as a count of calls.
  expect(heard).toEqual(["(Hm)", "Hel", "lo", [2, "{}"]]);
  expect(reasoningItems).toHaveLength(1);
});

const failing = (code: string, message: string) => eventStream([{ type: "error", error: { code, message } }]);

// The last column is the number of requests expected with two delays: 3 when every delay is used,
// 1 when the first failure is final. The status alone does not decide: a 500 whose message says
// that images are not supported is final, and so is a 429 for missing credit or an hour's wait.
// The "See 503." in a 400 must not be taken for a status.
test.each([
  ["a busy provider", { status: 503, body: "" }, 3],
  ["a server that fails", { status: 500, body: { error: { message: "Internal error." } } }, 3],
  ["a stream that ends in an error", failing("overloaded", "Try later."), 3],
  ["a connection that breaks before the answer", { status: 200, cut: true }, 3],
  ["a refusal", { status: 400, body: { error: { code: "bad", message: "See 503." } } }, 1],
  ["a refusal with status 500", { status: 500, body: { error: { message: "Images are not supported." } } }, 1],
  ["a refusal in a stream", failing("context_length_exceeded", "Too long."), 1],
  ["a server that is busy for an hour", { status: 429, headers: { "retry-after": "3600" }, body: "" }, 1],
  ["an account without credit", { status: 429, body: { error: { code: "insufficient_quota" } } }, 1],
])("%s is asked again while there are delays and hope", async (_, answer, attempts) => {
  for (const call of [callModel, () => callModel({ ...noWait, openaiWire: "responses" }), callAnthropic]) {
    // The three calls share one gateway, so each counts from where the one before it stopped.
    const asked = gateway.asked.length;
    // Exactly as many failures are queued as attempts are expected. One attempt too many would get
    // the gateway's own answer and succeed, and one too few would leave a failure to the next
    // call.
    gateway.scriptReplies(...Array<Answer>(attempts).fill(answer));
    await expect(call()).rejects.toThrow();
    expect(gateway.asked).toHaveLength(asked + attempts);
  }
});

test("the next attempt waits as long as the server asks", async () => {
  gateway.scriptReplies({ status: 429, headers: { "retry-after": "1" }, body: "" }, { text: "Hello" });
  const begun = Date.now();
  expect((await callModel()).content).toBe("Hello");
  // The configured delay is 1 ms, so a wait of about a second can only come from the header. The
  // 10 ms of slack allow for imprecise timers.
  expect(Date.now() - begun).toBeGreaterThanOrEqual(990);
});

test("an answer of which a piece was shown is not asked for again", async () => {
  // The event is complete, so its text reaches the observer before the connection breaks.
  const body = `data: ${JSON.stringify({ choices: [{ delta: { content: "Hel" } }] })}\n\n`;
  const cutStream = { status: 200, headers: { "content-type": "text/event-stream" }, body, cut: true };
  gateway.scriptReplies(cutStream, cutStream);
  // "Hel" has been shown, and a second attempt would show it again; the call fails after one
  // request despite its two delays.
  await expect(callModel({ ...noWait, streamObserver: { onTextDelta: () => {} } })).rejects.toThrow();
  expect(gateway.asked).toHaveLength(1);
  // Without an observer nothing was shown, so the second cut stream is followed by another attempt
  // that succeeds: 1 + 2 = 3 requests.
  expect((await callModel()).toolCalls).toHaveLength(1);
  expect(gateway.asked).toHaveLength(3);
});

test("a refused key is told in the provider's words", async () => {
  provider.apiKey = "sk-other";
  const refusal = "request failed: 401 Unauthorized | invalid_api_key: gateway_error: This key is not known here.";
  await expect(callModel()).rejects.toThrow(`Provider ${refusal}`);
  await expect(callAnthropic()).rejects.toThrow(`Anthropic ${refusal}`);
  await expect(requestOpenAICompatibleEmbeddings(provider, "m", ["a"])).rejects.toThrow(`Embedding ${refusal}`);
});

test("a time limit covers the whole answer and is not tried again", async () => {
  // The pause is far longer than the limit below, so the call can end in time only if the limit
  // still holds while the answer is being written.
  gateway.scriptReplies({ text: ["Hel", "lo"], pauseMs: 5_000 });
  await expect(callModel({ ...noWait, timeoutMs: 100 })).rejects.toMatchObject({ name: "TimeoutError" });
  expect(gateway.asked).toHaveLength(1);
});

test("calls without an id get ids of their own, and arguments that are none an empty input", async () => {
  const call = (args?: string) => ({ type: "function", function: { name: "read_file", arguments: args } });
  // Missing arguments and "[1]", which is valid JSON but no object, both give an empty input. The
  // mcp entry is no function call and is dropped, which leaves three.
  const tool_calls = [call(), call("[1]"), call('{"path":"a"}'), { type: "mcp" }];
  gateway.scriptReplies({ status: 200, body: { choices: [{ message: { content: null, tool_calls } }] } });
  const { content, toolCalls } = await callModel();
  expect(content).toBe("");
  expect(toolCalls.map(({ input }) => input)).toEqual([{}, {}, { path: "a" }]);
  expect(new Set(toolCalls.map(({ id }) => id)).size).toBe(3);
});

// Text blocks are trimmed, blank ones dropped and the rest joined by an empty line. Without any
// text, a fixed sentence stands in, and it differs depending on whether a tool was called.
test.each([
  [[{ type: "tool_use", id: "1", name: "a", input: [] }], "Provider requested tool use."],
  [[], "No text returned from Anthropic."],
  [
    [
      { type: "text", text: " a " },
      { type: "text", text: " " },
      { type: "text", text: "b" },
    ],
    "a\n\nb",
  ],
])("an Anthropic answer of %j reads %j", async (content, expected) => {
  gateway.scriptReplies({ status: 200, body: { content } });
  const answer = await callAnthropic();
  expect(answer.content).toBe(expected);
  // Matters for the first row, where the input is an array; the rows without calls pass trivially.
  expect(answer.toolCalls.every(({ input }) => !Array.isArray(input))).toBe(true);
  // The call sets no output limit, so 700 is the default that is sent.
  expect(gateway.asked[0]?.body).toMatchObject({ max_tokens: 700 });
});

test.each([
  ["account-velmora", 3],
  ["own", 1],
])("a route mismatch is retried for the account's gateway alone: %s", async (id, attempts) => {
  provider.id = id;
  const refusal = { status: 400, body: { error: { type: "not_claude_code_shape", message: "No." } } };
  // Three refusals are queued for both rows; the provider that does not retry uses just one.
  gateway.scriptReplies(refusal, refusal, refusal);
  await expect(callAnthropic()).rejects.toThrow("Anthropic request failed: 400 Bad Request | not_claude_code_shape");
  expect(gateway.asked).toHaveLength(attempts);
});

test("embeddings come back in the order of their texts", async () => {
  const embed = (...data: object[]) => {
    gateway.scriptAnswers("/v1/embeddings", { status: 200, body: { data } });
    return requestOpenAICompatibleEmbeddings(provider, "m", ["a", "b"]);
  };
  const second = { index: 1, embedding: [2] };
  // The vectors arrive in reverse and are put in order by their index.
  expect(await embed(second, { index: 0, embedding: [1] })).toEqual([[1], [2]]);
  // The first case has one vector for two texts, the second a vector that holds a string instead
  // of a number.
  for (const data of [[second], [second, { embedding: ["1"] }]]) {
    await expect(embed(...data)).rejects.toThrow("Embedding request returned an invalid vector payload.");
  }
  gateway.scriptAnswers("/v1/embeddings", { status: 200, body: "<html>" });
  await expect(requestOpenAICompatibleEmbeddings(provider, "m", ["a"])).rejects.toThrow(
    "Embedding request failed: invalid JSON response.",
  );
  const asked = gateway.asked.length;
  expect(await requestOpenAICompatibleEmbeddings(provider, "m", [])).toEqual([]);
  // An empty list of texts is answered without a request.
  expect(gateway.asked).toHaveLength(asked);
});
