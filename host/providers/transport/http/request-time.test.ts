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

test.each([
  ["chat", { choices: [{ delta: { content: "a" } }] }],
  ["responses", { type: "response.output_text.delta", delta: "a" }],
])("a %s stream runs as long as pieces come, and ends after 180 s of silence", async (wire, event) => {
  const provider = await startProvider();
  const { readable, writable } = new TransformStream();
  const server = writable.getWriter();
  vi.spyOn(globalThis, "fetch").mockResolvedValue(new Response(readable));
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  const heard: string[] = [];
  const streamObserver = { onTextDelta: (text: string) => heard.push(text) };
  const options = { streamObserver, ...(wire === "responses" && { openaiWire: "responses" as const }) };
  const failure = requestOpenAICompatible(provider, assembly, [], options).catch((error: Error) => error.name);

  for (let piece = 0; piece < 4; piece += 1) {
    vi.advanceTimersByTime(170_000);
    await server.write(Buffer.from(`data: ${JSON.stringify(event)}\n\n`));
    await nextTurn();
  }
  expect(heard).toHaveLength(4);
  vi.advanceTimersByTime(180_000);
  expect(await failure).toBe("TimeoutError");
});

test("an unstreamed call gets 600 s, which the HTTP client's own wait for headers doesn't shorten", async () => {
  const provider = await startProvider();
  await fetch(provider.baseUrl);
  const timeout = vi.spyOn(AbortSignal, "timeout");
  const dispatch = vi.spyOn(Reflect.get(globalThis, fetchPoolKey), "dispatch");
  await requestAnthropic(provider, assembly);
  expect(timeout).toHaveBeenCalledWith(600_000);
  expect(dispatch.mock.calls[0]?.[0]).toMatchObject({ headersTimeout: 0 });
});
