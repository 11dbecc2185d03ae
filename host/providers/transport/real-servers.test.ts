// Habits of real servers that once made a failure look healthy, or lost part of an answer.
import { afterEach, beforeEach, expect, onTestFinished, test } from "vitest";
import { type Answer, eventStream, json } from "../../../dev/gateway/answer.ts";
import { type StandInGateway, startStandInGateway } from "../../../dev/gateway/stand-in-gateway.ts";
import { ownProvider } from "../own-provider.fixture.ts";
import { formatProviderRequest } from "../wire/formats/format-request.ts";
import { type ProviderItem, userTextItem } from "../wire/provider-items.ts";
import { requestAnthropic } from "./anthropic-transport.ts";
import { readOpenAICompatibleStream } from "./chat-transport.ts";
import { requestOpenAICompatible } from "./openai-call.ts";

let gateway: StandInGateway;
beforeEach(async () => {
  gateway = await startStandInGateway();
});
afterEach(() => gateway.close());

const assembly = { instructions: "", items: [userTextItem("Hello")] };
/**
 * Each entry pairs a path with the call that uses it. The calls are functions so that they find
 * the gateway of the running test. None of them tries again: the OpenAI ones skip the retry
 * wrapper, and the Anthropic one gets an empty list of delays, so a scripted failure reaches the
 * test directly.
 */
const wires = {
  chat: ["/v1/chat/completions", () => requestOpenAICompatible(ownProvider(gateway), assembly, [])],
  responses: [
    "/v1/responses",
    () => requestOpenAICompatible(ownProvider(gateway), assembly, [], { openaiWire: "responses" }),
  ],
  anthropic: ["/v1/messages", () => requestAnthropic(ownProvider(gateway), assembly, { retryDelaysMs: [] })],
} as const;
type Wire = keyof typeof wires;

/**
 * The answer is scripted for the one path that this call should use, and has to be in place before
 * the call starts.
 */
function callWith(wire: Wire, answer: Answer) {
  const [path, call] = wires[wire];
  gateway.scriptAnswers(path, answer);
  return call();
}

/**
 * Without a finish reason the key is undefined and disappears from the JSON, as in a stream that
 * is still going.
 */
const chunk = (delta: object, finish_reason?: string) => ({ choices: [{ delta, finish_reason }] });
/**
 * A name or arguments left undefined are missing from the JSON, while an empty string is sent as
 * such. The tests below need both forms.
 */
const piece = (call: object, name?: string, args?: string) =>
  chunk({ tool_calls: [{ ...call, function: { name, arguments: args } }] });
const whole = (message: object, finish_reason = "stop") => json({ choices: [{ message, finish_reason }] });
/**
 * Stops in the middle of a string, so it cannot be parsed as JSON.
 */
const cutOff = '{"path":"a","text":"ab';
/**
 * Announces a call without its arguments. These follow in events of their own, tied to it by the
 * same output_index.
 */
const openedCall = {
  type: "response.output_item.added",
  output_index: 0,
  item: { type: "function_call", call_id: "a", name: "write" },
};
const said = (text: string) => ({ type: "message", content: [{ type: "output_text", text }] });

// Each row is an answer that must end in an error holding the given words. Several carry the text
// "So" first, which must not pass for a complete answer: the stream then closes without a finish
// reason, reports an error as a plain string, or finishes with the reason "error".
test.each<[string, Wire, Answer, string]>([
  ["closes inside a call", "chat", eventStream([piece({ index: 0, id: "a" }, "write", cutOff)]), "inside a tool call"],
  ["closes without a finish", "chat", eventStream([chunk({ content: "So" })]), "before it was finished"],
  [
    "closes inside a call",
    "responses",
    eventStream([openedCall, { type: "response.function_call_arguments.delta", output_index: 0, delta: cutOff }]),
    "inside a tool call",
  ],
  [
    "reports an error with status 200",
    "anthropic",
    json({ type: "error", error: { message: "Overloaded" } }),
    "Overloaded",
  ],
  [
    "reports an error as a text",
    "chat",
    eventStream([chunk({ content: "So" }), { error: "Overloaded" }]),
    "Overloaded",
  ],
  ["reports an error in a whole answer", "chat", json({ error: { message: "Overloaded" } }), "Overloaded"],
  ["finishes with an error", "chat", eventStream([chunk({ content: "So" }, "error"), "[DONE]"]), "ended with an error"],
  ["filters the answer away", "chat", eventStream([chunk({}, "content_filter"), "[DONE]"]), "content_filter"],
  ["passes on a refusal", "chat", whole({ content: null, refusal: "I won't." }), "I won't."],
])("a server that %s fails the %s call", async (_, wire, answer, words) => {
  await expect(callWith(wire, answer)).rejects.toThrow(words);
});

/**
 * The tool call expected from most rows below; its input is empty unless one is given.
 */
const read = (id: string, input = {}) => ({ id, name: "read", input });
const finish = [chunk({}, "tool_calls"), "[DONE]"];
/**
 * The id stays the same whatever the content. In the row where "first" is followed by "second",
 * one item must remain, with the content that came first.
 */
const reasoning = (encrypted_content: string) => ({ type: "reasoning", id: "one", encrypted_content });

// Rows on one index show where a new call begins. With ids, the change from a to b starts one, and
// a piece without an id continues it: '{"n"' and ':2}' make {"n":2} for b. Without ids, a name
// that arrives after complete arguments starts the next call. The exception is a last piece that
// repeats the arguments gathered so far: '{ "n": 1 }' after '{"n"' and ':1}' adds no second call,
// though its spacing differs.
test.each<[string, Wire, Answer, object]>([
  [
    "empty texts in later pieces",
    "chat",
    eventStream([piece({ index: 0, id: "a" }, "read"), piece({ index: 0, id: "", type: "" }, "", "{}"), ...finish]),
    { toolCalls: [read("a")] },
  ],
  [
    "pieces without an index",
    "chat",
    eventStream([piece({ id: "a" }, "read", '{"n"'), piece({}, undefined, ":1}"), ...finish]),
    { toolCalls: [read("a", { n: 1 })] },
  ],
  [
    "two calls on one index",
    "chat",
    eventStream([
      piece({ index: 0, id: "a" }, "read", '{"n":1}'),
      piece({ index: 0, id: "b" }, "read", '{"n"'),
      piece({ index: 0 }, undefined, ":2}"),
      ...finish,
    ]),
    { toolCalls: [read("a", { n: 1 }), read("b", { n: 2 })] },
  ],
  [
    "calls without ids on one index, each whole in its piece",
    "chat",
    eventStream([
      piece({ index: 0 }, "read", '{"n":1}'),
      piece({ index: 0 }, "read", '{"n":2}'),
      piece({ index: 0 }, "list", "{}"),
      ...finish,
    ]),
    { toolCalls: [{ input: { n: 1 } }, { input: { n: 2 } }, { name: "list", input: {} }] },
  ],
  [
    "calls without ids on one index, in pieces",
    "chat",
    eventStream([
      piece({ index: 0 }, "read", ""),
      piece({ index: 0 }, undefined, '{"n":{"m"'),
      piece({ index: 0 }, undefined, ":1}}"),
      piece({ index: 0 }, "read", ""),
      piece({ index: 0 }, undefined, '{"n"'),
      piece({ index: 0 }, undefined, ":2}"),
      ...finish,
    ]),
    { toolCalls: [{ input: { n: { m: 1 } } }, { name: "read", input: { n: 2 } }] },
  ],
  [
    "arguments that the last piece repeats",
    "chat",
    eventStream([
      piece({ index: 0, id: "a" }, "read", "{}"),
      piece({ index: 0 }, undefined, '{"n"'),
      piece({ index: 0 }, undefined, ":1}"),
      piece({ index: 0 }, "read", '{ "n": 1 }'),
      ...finish,
    ]),
    { toolCalls: [read("a", { n: 1 })] },
  ],
  [
    "a call without a type",
    "chat",
    whole({ tool_calls: [{ id: "a", function: { name: "read", arguments: "{}" } }] }),
    { toolCalls: [read("a")] },
  ],
  [
    "usage behind the finish",
    "chat",
    eventStream([
      chunk({ content: "4" }, "stop"),
      { choices: [], usage: { prompt_tokens: 1, completion_tokens: 2, total_tokens: 3 } },
      "[DONE]",
    ]),
    { usage: { totalTokens: 3 } },
  ],
  [
    "streamed parts",
    "chat",
    eventStream([chunk({ content: [{ type: "text", text: "4" }] }, "stop")]),
    { content: "4" },
  ],
  ["whole parts", "chat", whole({ content: [{ type: "thinking" }, { type: "text", text: "4" }] }), { content: "4" }],
  [
    "a call that the limit cut before its arguments",
    "chat",
    whole({ tool_calls: [{ id: "a", function: { name: "read", arguments: "" } }] }, "length"),
    { toolCalls: [{ ...read("a"), unreadable: "output_limit" }] },
  ],
  ["two messages", "responses", json({ output: [said("Let me see."), said("4")] }), { content: "Let me see.\n\n4" }],
  [
    "reasoning that is encrypted anew",
    "responses",
    eventStream([
      { type: "response.output_item.done", item: reasoning("first") },
      { type: "response.completed", response: { output: [reasoning("second"), said("4")] } },
    ]),
    { reasoningItems: ["first"] },
  ],
])("an answer with %s is read whole", async (_, wire, answer, expected) => {
  // Further keys are allowed, but arrays must have the same length, so a lost or doubled call
  // fails. Rows without ids leave them out of the expectation because they are invented.
  expect(await callWith(wire, answer)).toMatchObject(expected);
});

test("a server that stays silent after its finish reason is not waited for", async () => {
  // The stream is never closed, so a reader that waits for its end would hang.
  const start = (controller: ReadableStreamDefaultController) =>
    controller.enqueue(Buffer.from(`data: ${JSON.stringify(chunk({ content: "4" }, "stop"))}\n\n`));
  // The signal ends such a hang after four seconds, before the default limit of vitest, and the
  // call then fails with the abort.
  const answer = await readOpenAICompatibleStream(
    new Response(new ReadableStream({ start })),
    undefined,
    AbortSignal.timeout(4_000),
  );
  expect(answer.choices).toEqual([{ message: { content: "4" } }]);
});

/**
 * One tool call and its result, an error without any content. The shared callId ties the two
 * together.
 */
const round = (callId: string): ProviderItem[] => [
  { type: "function_call", callId, name: "read", arguments: {} },
  { type: "function_call_output", callId, content: [], isError: true },
];

test("the reasoning of a tool round goes back to the chat model that sent it, and to no other", async () => {
  const { reasoningItems = [] } = await callWith(
    "chat",
    eventStream([chunk({ reasoning_content: "Hm" }), piece({ index: 0, id: "a" }, "read", "{}"), ...finish]),
  );
  // The reasoning stands before the round that it led to and names the model that produced it.
  const items: ProviderItem[] = [
    { type: "reasoning", encryptedContent: reasoningItems[0]!, model: "thinker" },
    ...round("a"),
  ];
  // The last message is the tool's result, so the one before it is the assistant message with the
  // call, which has to carry the reasoning.
  expect(formatProviderRequest("chat", "", items, "thinker").messages.at(-2)).toMatchObject({
    reasoning_content: "Hm",
  });
  // Searching the whole JSON makes sure that the text has not slipped into some other field, for
  // another model or for the same model on another protocol.
  expect(
    JSON.stringify([
      formatProviderRequest("chat", "", items, "other"),
      formatProviderRequest("responses", "", items, "thinker"),
    ]),
  ).not.toContain("Hm");
});

test("reasoning details that arrive in pieces go back as whole blocks", async () => {
  const thought = { type: "reasoning.text", format: "anthropic-claude-v1", index: 0 };
  // Shares index 0 with the thought but has another type, so the two must stay separate blocks.
  const sealed = { type: "reasoning.encrypted", data: "sealed", id: "a", index: 0 };
  // The text comes as "", "Let" and " me", the signature as "" and "signed". Joined, they make one
  // block with the text "Let me" and its signature, and the sealed block follows unchanged.
  const pieces = [
    { ...thought, text: "", signature: "" },
    { ...thought, text: "Let" },
    { ...thought, text: " me" },
    { ...thought, signature: "signed" },
    sealed,
  ];
  const { reasoningItems = [] } = await callWith(
    "chat",
    eventStream([
      ...pieces.map((one) => chunk({ reasoning_details: [one] })),
      piece({ index: 0, id: "a" }, "read", "{}"),
      ...finish,
    ]),
  );
  // Two rounds follow a single piece of reasoning, to show that it is attached once and not
  // repeated for round b.
  const items: ProviderItem[] = [
    { type: "reasoning", encryptedContent: reasoningItems[0]!, model: "thinker" },
    ...round("a"),
    ...round("b"),
  ];
  const { messages } = formatProviderRequest("chat", "", items, "thinker");
  // Messages without details add nothing to the list, so one entry means that exactly one message
  // carries them.
  expect(messages.flatMap((message) => ("reasoning_details" in message ? [message.reasoning_details] : []))).toEqual([
    [{ ...thought, text: "Let me", signature: "signed" }, sealed],
  ]);
  expect(JSON.stringify(formatProviderRequest("responses", "", items, "thinker"))).not.toContain("sealed");
});

test("another model's call ids and an error without text are made fit for the Anthropic protocol", () => {
  // The ids differ only in ":" and ".". Replacing each unfit character with the same substitute
  // would make them equal.
  const { messages } = formatProviderRequest("anthropic", "", [
    ...round("functions.read:0"),
    ...round("functions.read.0"),
  ]);
  const blocks = messages.flatMap(({ content }) => content);
  const ids = blocks.flatMap((block) => (block.type === "tool_use" ? [block.id] : []));
  // Ids that do not fit the pattern are filtered out first, so a size of 2 proves that both are
  // valid and still distinct.
  expect(new Set(ids.filter((id) => /^[\w-]+$/.test(id))).size).toBe(2);
  // The second block is the result of the first round. It must name the changed id of its call,
  // and its empty error must have become some visible text.
  expect(blocks[1]).toMatchObject({ tool_use_id: ids[0], content: expect.stringMatching(/\S/) });
});

test("a key is not carried along a redirect to another host", async () => {
  const other = await startStandInGateway();
  // Closes the second gateway even when an expectation fails; afterEach knows only the first one.
  onTestFinished(() => other.close());
  // Status 307 keeps the method and the body, so a client that followed it would send the whole
  // request to the other host.
  const redirect = { ...json({}, 307), headers: { location: `${other.origin}/v1/messages` } };
  await expect(callWith("anthropic", redirect)).rejects.toThrow("307");
  // The redirect is not followed at all: the other host receives no request, with or without a
  // key.
  expect(other.asked).toEqual([]);
});
