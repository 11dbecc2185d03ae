/*
 * Checks the connection to a user's model server from end to end. One local gateway plays that
 * server, and where a test needs the application's side, a second gateway is started with the
 * connection as its `modelServer`. Answers are scripted on the first, and then the results, the
 * error messages and the requests it received are compared. The order of scripting matters, since
 * looking up the models also sends a probe to the chat path, which uses up a scripted answer.
 */
import { expect, onTestFinished, test } from "vitest";
import { ownProvider } from "../../host/providers/own-provider.fixture.ts";
import { requestOpenAICompatible } from "../../host/providers/transport/openai-call.ts";
import { userTextItem } from "../../host/providers/wire/provider-items.ts";
import { parseVelmoraModelRows } from "../../host/velmora/access/model-rows.ts";
import { selectDefaultModel } from "../../host/velmora/catalog/model-policy.ts";
import { normalizeVelmoraCatalog } from "../../host/velmora/catalog/normalize-catalog.ts";
import { type Answer, json, refusal } from "./answer.ts";
import { connectModelServer, ModelServerAwayError } from "./model-server.ts";
import { practiceKey, type StandInGatewayOptions, startStandInGateway } from "./stand-in-gateway.ts";

/**
 * Closing is registered here, so a gateway also goes away when its test fails.
 */
async function start(options: StandInGatewayOptions) {
  const gateway = await startStandInGateway(options);
  onTestFinished(() => gateway.close());
  return gateway;
}

/** A plain chat server: its list names no endpoint types, and it knows no other protocol. */
async function startPlainServer() {
  const server = await start({ key: "own-key", models: [{ id: "Qwen3" }, { id: "gpt-oss" }] });
  // A 400 shows that the path exists, a 404 that it doesn't. The server therefore counts as one
  // that speaks only the chat protocol.
  server.scriptAnswers("/v1/chat/completions", refusal(400, "invalid_request", "No model given."));
  for (const path of ["/v1/responses", "/v1/messages"]) server.scriptAnswers(path, refusal(404, "not_found", ""));
  return server;
}

test("a plain server's models are offered in the gateway's form, and calls stream through under its own names", async () => {
  const server = await startPlainServer();
  const modelServer = connectModelServer(server.origin, "own-key");
  // "Qwen3" is put in lower case. "gpt-oss" gets the prefix "own-" because this server doesn't
  // speak the Responses protocol.
  expect(await modelServer.listModels()).toEqual(
    ["qwen3", "own-gpt-oss"].map((id) => ({ id, supported_endpoint_types: ["openai"] })),
  );

  // The pause separates the two pieces. If the gateway held the reply back until its end, both
  // would be heard at nearly the same moment and the check for 20 ms would fail.
  server.scriptReplies({ text: ["Hel", "lo"], pauseMs: 100 });
  const heardAt: number[] = [];
  const streamObserver = { onTextDelta: () => heardAt.push(performance.now()) };
  const provider = { ...ownProvider(await start({ modelServer })), model: "own-gpt-oss" };
  const assembly = { instructions: "", items: [userTextItem("Hi")] };
  expect(await requestOpenAICompatible(provider, assembly, [], { streamObserver })).toMatchObject({ content: "Hello" });
  expect(heardAt[1]! - heardAt[0]!).toBeGreaterThan(20);
  // The call asked for "own-gpt-oss", so the gateway has to turn the name back before it passes
  // the call on.
  expect(server.modelRequests).toMatchObject([{ model: "gpt-oss" }]);
});

test("a wrong key or address is told by the name of its variable", async () => {
  const server = await startPlainServer();
  await expect(connectModelServer(server.origin, "wrong").listModels()).rejects.toThrow(
    "refuses the key. Check CORVANTA_MODEL_KEY.",
  );
  await expect(connectModelServer(`${server.origin}/elsewhere`, "own-key").listModels()).rejects.toThrow(
    "Check CORVANTA_MODEL_URL.",
  );
  expect(() => connectModelServer("localhost:1")).toThrow("CORVANTA_MODEL_URL is no web address");
});

test("a login in the address goes in its header, and no message repeats it", async () => {
  const server = await startPlainServer();
  // The password is percent-encoded in the address, but the header has to carry it decoded, as
  // "w@rd".
  const refused = connectModelServer(server.origin.replace("//", "//me:w%40rd@")).listModels();
  await expect(refused).rejects.toThrow(/^http:\/\/127.* refuses the login\. Check CORVANTA_MODEL_URL/);
  const login = `Basic ${Buffer.from("me:w@rd").toString("base64")}`;
  // The set leaves one entry only if every request carried the same login.
  expect(new Set(server.asked.map(({ headers }) => headers.authorization))).toEqual(new Set([login]));
  expect(() => connectModelServer("me:word@host")).toThrow(/^(?!.*word)/);
});

/**
 * Both probes get a 400, so this server also speaks the Responses protocol and "gpt-" names stay
 * as they are. "paint" and "film" are the user's media models.
 */
async function listWith(list: Answer) {
  const server = await start({ key: "own-key" });
  server.scriptAnswers("/v1/models", list);
  for (const path of ["/v1/chat/completions", "/v1/responses"])
    server.scriptAnswers(path, refusal(400, "invalid_request", "No model given."));
  return connectModelServer(server.origin, "own-key", { imageModel: "paint", videoModel: "film" }).listModels();
}

test("a bare list of file names gives ids that the application accepts, each with its window", async () => {
  const models = await listWith(
    json([
      { id: "/models/Qwen3.gguf", max_model_len: 32_768 },
      { id: "C:\\old\\Qwen3.gguf", context_length: 8_192 },
      { id: "Qwen/My model (Q4)", context_length: null },
    ]),
  );
  // The application's own parser reads the rows, so an id it doesn't accept would fail here. Both
  // paths end in the same file name, which gives the second a "-2". The null window counts as not
  // stated.
  expect(
    parseVelmoraModelRows({ object: "list", data: models }).map(({ id, context_window }) => [id, context_window]),
  ).toEqual([
    ["qwen3.gguf", 32_768],
    ["qwen3.gguf-2", 8_192],
    ["qwen/my-model-q4-", undefined],
  ]);
});

// A model of another kind is still offered if the server has nothing else, as "my-vision-ocr"
// shows. In the last row "film" and "paint" drop out because they are set as media models, not
// because of their names.
test.each([
  ["gpt-5.2", "gpt-realtime-mini gpt-audio gpt-image-1 gpt-4o gpt-5.2 whisper-1 sora-2 text-embedding-3-small"],
  ["gemini-3-pro", "models/veo-3.0 models/gemini-3-pro models/gemini-robotics-er models/gemini-embedding-001"],
  ["my-vision-ocr", "my-vision-ocr"],
  ["chat", "chat film paint"],
])("the default model is %s among %s", async (expected, ids) => {
  const models = await listWith(json({ data: ids.split(" ").map((id) => ({ id })) }));
  expect(selectDefaultModel(normalizeVelmoraCatalog({ object: "list", data: models }, "")).modelId).toBe(expected);
});

// The second body wraps its error in a list, and its text repeats the key, which must not reach
// the message. An empty list counts as a failure although its status is 200.
test.each([
  [json({ error: { message: "Loading model" } }, 503), /is not ready.* 503 .*Loading model$/],
  [
    json([{ error: { message: "API key own-key not valid." } }], 400),
    /CORVANTA_MODEL_KEY.* 400 .*API key \[redacted\] not valid\.$/,
  ],
  [json({ data: [] }), /lists no models\. Load one/],
])("the list's failure %# is told with the server's status and words", async (list, words) => {
  await expect(listWith(list)).rejects.toThrow(words);
});

test("a server that is away at the start is asked again by the next call, and by every look at the models", async () => {
  // Starting and closing a server yields an address at which nothing answers for now.
  const away = await startPlainServer();
  const { origin } = away;
  await away.close();
  const modelServer = connectModelServer(origin, "own-key");
  const gateway = await start({ modelServer });
  const provider = ownProvider(gateway);
  const ask = () =>
    requestOpenAICompatible({ ...provider, model: "qwen3" }, { instructions: "", items: [userTextItem("Hi")] }, []);
  await expect(modelServer.listModels()).rejects.toThrow(ModelServerAwayError);
  await expect(ask()).rejects.toThrow(/Nothing answers at/);

  // The same port is needed because the connection keeps the address it was made with. The earlier
  // failures must not be remembered.
  const server = await start({ port: Number(new URL(origin).port), key: "own-key", models: [{ id: "Qwen3" }] });
  const answerProbe = () =>
    server.scriptAnswers("/v1/chat/completions", refusal(400, "invalid_request", "No model given."));
  answerProbe();
  server.scriptReplies({ text: "Back" });
  expect(await ask()).toMatchObject({ content: "Back" });
  // The first probe's answer is used up by then, and the look at the models sends another.
  answerProbe();
  const listed = await fetch(`${gateway.origin}/v1/models`, {
    headers: { authorization: `Bearer ${provider.apiKey}` },
  });
  expect(await listed.text()).toContain('"qwen3"');
});

// The server's 401 becomes a 403, so the application doesn't take it for a refusal of its gateway
// key. The last case hides the key inside a stream that began with status 200.
test.each([
  [refusal(400, "invalid_request", "Refused for own-key"), 400, "Refused for [redacted]"],
  [refusal(401, "expired", "The key own-key has expired."), 403, "Check CORVANTA_MODEL_KEY"],
  [
    { status: 200, body: 'data: {"error":"Refused for own-key"}\n\n' },
    200,
    'data: {"error":"Refused for [redacted]"}\n\n',
  ],
])("a refusal comes through without the key, and never asks for the gateway's", async (answer, status, words) => {
  const server = await startPlainServer();
  const modelServer = connectModelServer(server.origin, "own-key");
  // Uses up the probe's scripted refusal, so that the answer scripted below meets the real call.
  await modelServer.listModels();
  const gateway = await start({ modelServer });
  server.scriptAnswers("/v1/chat/completions", answer);
  const response = await fetch(`${gateway.origin}/v1/chat/completions`, {
    method: "POST",
    headers: { authorization: `Bearer ${practiceKey}`, "content-type": "application/json" },
    body: JSON.stringify({ model: "qwen3", messages: [{ role: "user", content: "Hi" }] }),
  });
  const text = await response.text();
  expect([response.status, text]).toEqual([status, expect.stringContaining(words)]);
  // The check above looks for one passage only; this one covers the whole body.
  expect(text).not.toContain("own-key");
});
