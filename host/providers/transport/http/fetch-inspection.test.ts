import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { practiceKey, type StandInGateway, startStandInGateway } from "../../../../dev/gateway/stand-in-gateway.ts";
import type { SessionEventInput } from "../../../core/session-log/session-event.ts";
import { chatUsageMembers, normalizeProviderUsage } from "../token-usage.ts";
import { inspectProviderFetch, withContextInspection } from "./fetch-inspection.ts";

let gateway: StandInGateway;
let records: SessionEventInput[];
beforeEach(async () => {
  gateway = await startStandInGateway();
  records = [];
});
afterEach(() => gateway.close());

const scope = (appendRecord = (record: SessionEventInput) => void records.push(record)) => ({
  sessionId: "session-1",
  purpose: "turn",
  sources: { shown: "data:image/png;base64,AAAA" },
  sessionLog: { appendRecord },
});

const send = (body: unknown = JSON.stringify({ model: "gpt-6.1-sol", messages: [] }), address = gateway.origin) =>
  inspectProviderFetch("chat", `${address}/v1/chat/completions`, {
    method: "POST",
    headers: { authorization: `Bearer ${practiceKey}`, "content-type": "application/json" },
    body: body as string,
  });

/**
 * The state is the one at the time of writing: a record copies its attempt, so a later change
 * doesn't reach back into "sending".
 */
const told = () =>
  records.map(({ type, payload }) => {
    const { attempt, state } = payload.attemptMeta as Record<string, unknown>;
    return `${attempt} ${type} ${state}`;
  });

test("each attempt of a call is recorded, and the result with the last one", async () => {
  // Only the first request gets the scripted 400; the second is answered normally and becomes
  // attempt 2.
  gateway.scriptReplies({ status: 400, body: "" });
  const image = "data:image/png;base64,AAAA";
  const body = JSON.stringify({
    model: "gpt-6.1-sol",
    messages: [{ role: "user", image }, { role: "assistant", type: "base64", data: "AAAAA" }, { role: "user" }],
  });
  const result = await withContextInspection(scope(), async () => {
    await send(body);
    await send();
    normalizeProviderUsage({ prompt_tokens: 1 }, chatUsageMembers);
    return { mode: "provider", content: "Hi", secret: "not recorded" };
  });
  expect(result).toHaveProperty("secret");
  expect(told()).toEqual([
    "1 context.request.formatted sending",
    "1 provider.request sending",
    "1 provider.state http_error",
    "2 context.request.formatted sending",
    "2 provider.request sending",
    "2 provider.state headers_received",
    "2 provider.usage headers_received",
    "2 provider.state host_completed",
    "2 provider.result host_completed",
  ]);
  // Two values come from the body, the data URL and the `base64` member, and the third from the
  // sources of the scope.
  expect(records[0]?.payload).toMatchObject({ omittedBinaryValues: 3, bodyKeys: ["model", "messages"] });
  // The length is that of the whole data URL: 22 characters before the data and 4 of data make 26.
  expect(records[1]?.payload.request).toMatchObject({
    messages: [
      { image: "[base64 media omitted: 26 characters]" },
      { type: "base64", data: "[base64 media omitted: 5 characters]" },
      { role: "user" },
    ],
  });
  expect(records.at(-1)).toMatchObject({ source: "model", payload: { hostResult: { mode: "provider" } } });
  expect(JSON.stringify(records)).not.toMatch(/not recorded|AAAA/);
});

test.each([
  ["a fallback", async () => ({ mode: "fallback" }), ["host_failed", "host_failed"]],
  ["a failure of the host", () => Promise.reject(new TypeError()), ["host_failed", "host_failed"]],
])("%s ends the last attempt as failed", async (_, finish, states) => {
  await withContextInspection(scope(), () => send().then(finish)).catch(() => {});
  // The last two records are the change of state and then the result or the error, and both must
  // carry the final state.
  expect(records.slice(-2).map(({ payload }) => (payload.attemptMeta as { state: string }).state)).toEqual(states);
});

test("what failed on the way keeps the state that tells it", async () => {
  const call = () => send(undefined, "http://127.0.0.1:1");
  await expect(withContextInspection(scope(), call)).rejects.toThrow("fetch failed");
  expect(told().slice(-2)).toEqual(["1 provider.state network_error", "1 provider.error network_error"]);
});

test("a request or a log that cannot be recorded never costs the call", async () => {
  const warn = vi.spyOn(console, "warn").mockReturnValue();
  // A body of bytes is sent as it is but can't be read as JSON text for the log, so no attempt
  // begins and no record follows.
  const bytes = new TextEncoder().encode("{}");
  expect(await withContextInspection(scope(), async () => (await send(bytes)).status)).toBe(400);
  expect(records).toEqual([]);
  const brokenLog = () => {
    throw new Error("The disk is full");
  };
  expect(await withContextInspection(scope(brokenLog), async () => (await send()).status)).toBe(200);
  // In the second call every write fails, from the formatted request to the result, yet the
  // warning comes once.
  expect(warn.mock.calls).toEqual([
    ["[session-log] provider request observation unavailable"],
    ["[session-log] provider observation write failed; provider execution continues"],
  ]);
  warn.mockRestore();
});
