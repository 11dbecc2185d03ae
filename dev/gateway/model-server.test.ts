import { expect, onTestFinished, test } from "vitest";
import { ownProvider } from "../../host/providers/own-provider.fixture.ts";
import { requestOpenAICompatible } from "../../host/providers/transport/openai-call.ts";
import { userTextItem } from "../../host/providers/wire/provider-items.ts";
import { refusal } from "./answer.ts";
import { connectModelServer } from "./model-server.ts";
import { type StandInGatewayOptions, startStandInGateway } from "./stand-in-gateway.ts";

async function start(options: StandInGatewayOptions) {
  const gateway = await startStandInGateway(options);
  onTestFinished(() => gateway.close());
  return gateway;
}

/** A plain chat server: its list names no endpoint types, and it knows no other protocol. */
async function startPlainServer() {
  const server = await start({ key: "own-key", models: [{ id: "Qwen3" }, { id: "gpt-oss" }] });
  server.scriptAnswers("/v1/chat/completions", refusal(400, "invalid_request", "No model given."));
  for (const path of ["/v1/responses", "/v1/messages"]) server.scriptAnswers(path, refusal(404, "not_found", ""));
  return server;
}

test("a plain server's models are offered in the gateway's form, and calls stream through under its own names", async () => {
  const server = await startPlainServer();
  const modelServer = await connectModelServer(server.origin, "own-key");
  expect(modelServer.models).toEqual(
    ["qwen3", "own-gpt-oss"].map((id) => ({ id, supported_endpoint_types: ["openai"] })),
  );

  server.scriptReplies({ text: ["Hel", "lo"], pauseMs: 100 });
  const heardAt: number[] = [];
  const streamObserver = { onTextDelta: () => heardAt.push(performance.now()) };
  const provider = { ...ownProvider(await start({ modelServer })), model: "own-gpt-oss" };
  const assembly = { instructions: "", items: [userTextItem("Hi")] };
  expect(await requestOpenAICompatible(provider, assembly, [], { streamObserver })).toMatchObject({ content: "Hello" });
  expect(heardAt[1]! - heardAt[0]!).toBeGreaterThan(20);
  expect(server.modelRequests).toMatchObject([{ model: "gpt-oss" }]);
});

test("a wrong key or address is told by the name of its variable", async () => {
  const server = await startPlainServer();
  await expect(connectModelServer(server.origin, "wrong")).rejects.toThrow(
    "refuses the key. Check CORVANTA_MODEL_KEY.",
  );
  await expect(connectModelServer(`${server.origin}/elsewhere`, "own-key")).rejects.toThrow(
    "Check CORVANTA_MODEL_URL.",
  );
  await expect(connectModelServer("localhost:1")).rejects.toThrow("CORVANTA_MODEL_URL is no web address");
  await expect(connectModelServer("http://127.0.0.1:2")).rejects.toThrow("Nothing answers");
});
