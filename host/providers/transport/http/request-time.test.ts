import { setImmediate as nextTurn } from "node:timers/promises";
import { afterEach, expect, onTestFinished, test, vi } from "vitest";
import { startStandInGateway } from "../../../../dev/gateway/stand-in-gateway.ts";
import { ownProvider } from "../../own-provider.fixture.ts";
import { userTextItem } from "../../wire/provider-items.ts";
import { requestAnthropic } from "../anthropic-transport.ts";
import { requestOpenAICompatible } from "../openai-call.ts";
import { fetchPoolKey } from "./patient-fetch.ts";

afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

async function startProvider() {
  const gateway = await startStandInGateway();
  onTestFinished(() => gateway.close());
  return ownProvider(gateway);
}

const assembly = { instructions: "", items: [userTextItem("Hello")] };

const chatPiece = { choices: [{ delta: { content: "a" } }] };

test.each([
  ["chat", chatPiece],
  ["responses", { type: "response.output_text.delta", delta: "a" }],
])("a %s stream runs as long as pieces come, and ends after 180 s of silence", async (wire, event) => {
  const provider = { ...(await startProvider()), baseUrl: "https://203.0.113.7" };
  const { readable, writable } = new TransformStream();
  const server = writable.getWriter();
  vi.spyOn(globalThis, "fetch").mockResolvedValue(new Response(readable));
  // `setImmediate` stays real, so that `nextTurn` lets the streams move on while the clock stands
  // still.
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  const heard: string[] = [];
  const streamObserver = { onTextDelta: (text: string) => heard.push(text) };
  const options = { streamObserver, ...(wire === "responses" && { openaiWire: "responses" as const }) };
  const failure = requestOpenAICompatible(provider, assembly, [], options).catch((error: Error) => error.name);
  await nextTurn();

  // Four waits of 170 s make 680 s in all, far beyond the limit, but each piece restarts it before
  // 180 s are over.
  for (let piece = 0; piece < 4; piece += 1) {
    vi.advanceTimersByTime(170_000);
    await server.write(Buffer.from(`data: ${JSON.stringify(event)}\n\n`));
    await nextTurn();
  }
  expect(heard).toHaveLength(4);
  vi.advanceTimersByTime(180_000);
  expect(await failure).toBe("TimeoutError");
});

test("a server on this machine may load its model for an hour before its first word", async () => {
  const provider = await startProvider();
  const { readable, writable } = new TransformStream();
  vi.spyOn(globalThis, "fetch").mockResolvedValue(new Response(readable));
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  const answer = requestOpenAICompatible(provider, assembly, []);
  await nextTurn();
  // The gateway's address is local, so the usual 180 s don't apply, and an hour of silence must
  // not end the call.
  vi.advanceTimersByTime(3_600_000);
  const server = writable.getWriter();
  await server.write(Buffer.from(`data: ${JSON.stringify(chatPiece)}\n\ndata: [DONE]\n\n`));
  await server.close();
  expect(await answer).toMatchObject({ content: "a" });
});

test("an unstreamed call gets 600 s", async () => {
  const timeout = vi.spyOn(AbortSignal, "timeout");
  vi.spyOn(globalThis, "fetch").mockRejectedValue(new Error("Not sent."));
  // The public address matters, as a local one could get more time. The refused `fetch` ends the
  // call at once; only the limit asked for counts.
  await requestAnthropic({ ...(await startProvider()), baseUrl: "https://203.0.113.7" }, assembly).catch(() => {});
  expect(timeout).toHaveBeenCalledWith(600_000);
});

test("the HTTP client's own patience doesn't shorten a call", async () => {
  const provider = await startProvider();
  // Node loads the pool with the first `fetch`. Without this request there might be nothing to spy
  // on yet.
  await fetch(provider.baseUrl);
  const dispatch = vi.spyOn(Reflect.get(globalThis, fetchPoolKey), "dispatch");
  await requestAnthropic(provider, assembly);
  expect(dispatch.mock.calls[0]?.[0]).toMatchObject({ headersTimeout: 0, bodyTimeout: 0 });
});
