/*
 * Checks what the light task log keeps of each kind of record. The table pairs a record type and
 * payload with the expected projection, where undefined means that the record stays out of the
 * log. A separate test covers checkpoints and context items, whose nested lists are reduced entry
 * by entry.
 */
import { expect, test } from "vitest";
import { projectUserLogPayload } from "./light-projection.ts";

/**
 * Counts up from 0, so the expected start of a shortened list is simply a shorter list: 25 numbers
 * are cut to list(20).
 */
const list = (length: number) => Array.from({ length }, (_, number) => number);

test.each([
  [
    "debug.prompt_submit",
    { rawPrompt: "hello", attachments: [{}] },
    { level: "info", msg: "prompt submitted", promptLength: 5, attachments: 1 },
  ],
  ["provider.state", { state: "headers_received" }, undefined],
  [
    "provider.state",
    { state: "http_error", httpStatus: 429, attemptMeta: { attempt: 2 } },
    { level: "warn", msg: "provider http_error", httpStatus: 429, attempt: 2 },
  ],
  ["provider.state", { state: "" }, { level: "error", msg: "provider state" }],
  [
    "provider.result",
    { hostResult: { healthy: false, content: "abc", toolCalls: [{ name: "read_file" }, {}] } },
    { level: "warn", msg: "provider result failed", healthy: false, contentLength: 3, tools: ["read_file"] },
  ],
  [
    "provider.usage",
    {
      usage: {
        prompt_tokens: 9,
        completion_tokens: 4,
        prompt_tokens_details: { cached_tokens: 8 },
        completion_tokens_details: { reasoning_tokens: 3 },
      },
    },
    { level: "info", msg: "token usage", input: 9, output: 4, cached: 8, reasoning: 3 },
  ],
  [
    "provider.usage",
    { usage: { input_tokens: 9, output_tokens: 4, cache_read_input_tokens: 7, cache_creation_input_tokens: 1 } },
    { level: "info", msg: "token usage", input: 9, output: 4, cached: 7, cacheWrite: 1 },
  ],
  [
    "compaction.failed",
    { compaction: { reason: "manual", error: "too long" } },
    { level: "error", msg: "compaction failed", reason: "manual", error: "too long" },
  ],
  ["debug.runtime_step", { status: "active", title: "Reading" }, undefined],
  [
    "debug.runtime_step",
    { status: "done", kind: "command", title: "x".repeat(201), agentRole: null },
    { level: "info", msg: "step finished", kind: "command", title: `${"x".repeat(200)}…` },
  ],
  [
    "debug.runtime_step",
    { phase: "failed", probe: "wecom_operation", operation: "send" },
    { level: "warn", msg: "wecom_operation", phase: "failed", probe: "wecom_operation", operation: "send" },
  ],
  [
    "debug.final_message",
    { mode: "fallback", content: "sorry" },
    { level: "warn", msg: "turn finished", mode: "fallback", contentLength: 5 },
  ],
  ["debug.tool_args_delta", { name: "write_file" }, undefined],
  [
    "context.snapshot.created",
    { memoryDocuments: ["a", "b"], workspaceInstructions: "none" },
    { memoryDocuments: 2, workspaceInstructions: "none" },
  ],
  [
    "message.user",
    { messageId: "m", content: "x".repeat(4001), blocks: [] },
    { messageId: "m", content: `${"x".repeat(4000)}…`, blockCount: 0 },
  ],
  [
    "constructor",
    { a: { b: { c: { d: { e: 1 } } } }, list: list(25) },
    { a: { b: { c: { d: { e: "[omitted]" } } } }, list: list(20) },
  ],
])("projects %s", (type, payload, projected) => {
  // toEqual ignores members that are undefined. That is why the expected objects can leave out
  // fields such as providerId, which the projection sets even when the payload has none.
  expect(projectUserLogPayload(type, payload)).toEqual(projected);
});

test("checkpoints and histories keep who did what, without their texts", () => {
  // The input text has 600 characters, over the 500 that are kept, and the 7 among the calls is no
  // record at all. Neither may break the projection.
  const checkpoint = {
    status: "ready",
    prompt: "secret plan",
    previousToolCalls: [{ id: "c", name: "write_file", input: { content: "x".repeat(600) } }, 7],
    toolResults: [{ tool_use_id: "c", content: "written", is_error: true }],
  };
  // The prompt and the result's text must be gone: "written" survives only as its length of 7. The
  // stray 7 is kept as a text under "value", so the list still shows that something stood there.
  expect(projectUserLogPayload("tool_loop.checkpoint", { checkpoint, resumeQueue: {} })).toEqual({
    status: "ready",
    previousToolCalls: [{ id: "c", name: "write_file", input: { content: `${"x".repeat(500)}…` } }, { value: "7" }],
    toolResults: [{ tool_use_id: "c", is_error: true, contentLength: 7 }],
    toolResultCount: 1,
  });

  // Two text parts, so that the expected length of 8 proves a sum over the parts: 5 for "hello"
  // and 3 for "you".
  const content = [
    { type: "text", text: "hello" },
    { type: "text", text: "you" },
  ];
  // Thirty items exceed the 20 entries at which an ordinary list is cut, yet all of them must come
  // through.
  const items = list(30).map((number) => ({ id: `i${number}`, type: "message", role: "user", content }));
  // A reason that is no text, here 3, is expected to vanish.
  expect(projectUserLogPayload("context.items", { items, reason: 3 })).toEqual({
    items: items.map(({ id, type, role }) => ({ id, type, role, textLength: 8, images: 0 })),
  });
});
