/*
 * Checks that the gateway refuses requests which break a protocol's rules, and scripted replies
 * that call a tool nobody offered. Each check goes through `ask`, which starts a gateway, scripts
 * one reply, sends one request and returns status and body as a single text, so that one pattern
 * can judge both.
 */
import { expect, onTestFinished, test } from "vitest";
import { languageModels } from "../account-book.ts";
import type { ModelReply } from "../model-call.ts";
import { practiceKey, startStandInGateway } from "../stand-in-gateway.ts";

async function ask(path: string, body: object, reply: ModelReply = { text: "Hello" }): Promise<string> {
  // The small window lets a short request exceed it.
  const gateway = await startStandInGateway({
    models: languageModels.map((model) => ({ ...model, context_window: 100 })),
  });
  // Closes the gateway even when an expectation fails.
  onTestFinished(() => gateway.close());
  gateway.scriptReplies(reply);
  // `body` is spread after the default model, so a row can name its own.
  const response = await fetch(`${gateway.origin}/v1/${path}`, {
    method: "POST",
    headers: { "content-type": "application/json", authorization: `Bearer ${practiceKey}` },
    body: JSON.stringify({ model: "corvanta-practice", ...body }),
  });
  return `${response.status} ${await response.text()}`;
}

const user = { role: "user", content: "Hi" };
/**
 * The id "a" pairs this call with `result`. `round` is the same exchange in the Messages form, and
 * sending it twice repeats the id.
 */
const call = { role: "assistant", tool_calls: [{ id: "a", function: { name: "read", arguments: "{}" } }] };
const result = { role: "tool", tool_call_id: "a", content: "" };
const round = [
  { role: "assistant", content: [{ type: "tool_use", id: "a", name: "read", input: {} }] },
  { role: "user", content: [{ type: "tool_result", tool_use_id: "a", content: "" }] },
];

// The first column is the source of a pattern, hence the escaped brackets. In the last row 500
// characters meet a window of 100 tokens.
test.each([
  ["tools\\[0\\].strict", "responses", { input: "Hi", tools: [{ type: "function", name: "read" }] }],
  ["missing a thought_signature", "chat/completions", { model: "gemini-3.7-flash", messages: [user, call, result] }],
  ["'user' after role 'user'", "chat/completions", { messages: [user, user] }],
  ["'user' after role 'tool'", "chat/completions", { messages: [user, call, result, user] }],
  ["No result found", "chat/completions", { messages: [user, call, user] }],
  ["No open tool call", "responses", { input: [{ type: "function_call_output", call_id: "a" }] }],
  ["last message", "messages", { messages: [user, { role: "assistant", content: "Hello" }] }],
  ["must be unique", "messages", { messages: [user, ...round, ...round] }],
  ["maximum context length is 100", "messages", { messages: [{ role: "user", content: "word ".repeat(100) }] }],
])("refuses with %s on /%s", async (complaint, path, body) => {
  expect(await ask(path, body)).toMatch(new RegExp(`^400 .*${complaint}`));
});

test("plays a call of a tool that isn't offered only when the script asks for just that", async () => {
  // The request offers no tools, so both runs differ only in the flag.
  const play = (unoffered: boolean) =>
    ask("chat/completions", { messages: [user] }, { toolCalls: [{ name: "teleport", input: {}, unoffered }] });
  expect(await play(false)).toMatch(/^400 .*tool_not_offered/);
  expect(await play(true)).toMatch(/^200 .*teleport/);
});
