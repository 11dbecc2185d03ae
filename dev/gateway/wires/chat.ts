/*
 * Translates between the Chat Completions protocol and the gateway's own turns and replies. `read`
 * flattens messages into turns, and `write` sends a reply either as a stream of chunks or as one
 * JSON object, depending on the call. Both forms take signatures, finish reasons and usage from
 * the same helpers, so they can't disagree on them. Nothing is kept between calls.
 */
import { mergedMessageBreak } from "../../../host/providers/wire/formats/chat-roles.ts";
import { type Answer, eventStream, json } from "../answer.ts";
import { listOf, offeredTool, parsedInput, type Turn, textOf, type Wire, type WrittenReply } from "../model-call.ts";
import { signsItsCalls, thoughtSignature } from "./thought-signatures.ts";

export const chatWire: Wire = {
  read(body) {
    return {
      model: String(body.model),
      stream: body.stream === true,
      turns: listOf(body.messages).flatMap(turnsOf),
      tools: listOf(body.tools).map((tool) => {
        // This protocol nests a tool's name and parameters under `function`.
        const { name, parameters } = tool.function as Record<string, unknown>;
        return offeredTool(name, parameters);
      }),
    };
  },
  write(reply, { model, stream }) {
    return stream ? streamed(reply, model) : whole(reply, model);
  },
};

/**
 * One message may become several turns: an assistant message with text and two calls gives three,
 * the text first.
 */
function turnsOf(message: Record<string, unknown>): Turn[] {
  const text = textOf(message.content);
  if (message.role === "tool") return [{ kind: "result", callId: String(message.tool_call_id), text }];
  // Messages that were merged for this protocol are read apart again, so that turns are the same on every wire.
  if (message.role === "user")
    return text.split(mergedMessageBreak).map((text) => ({ kind: "message", role: "user", text }));
  // Messages in other roles, such as system, leave no turn.
  if (message.role !== "assistant") return [];
  const calls = listOf(message.tool_calls).map((call): Turn => {
    const made = call.function as Record<string, unknown>;
    return { kind: "call", id: String(call.id), name: String(made.name), input: parsedInput(made.arguments) };
  });
  // Without text only the calls remain, so a pure tool call adds no empty message.
  return text ? [{ kind: "message", role: "assistant", text }, ...calls] : calls;
}

function streamed(reply: WrittenReply, model: string): Answer {
  // `last` is spread into the choice, so a chunk has a null finish reason unless it is given
  // another.
  const chunk = (delta: object, last: object = { finish_reason: null }) => ({
    id: reply.id,
    object: "chat.completion.chunk",
    model,
    choices: [{ index: 0, delta, ...last }],
  });
  // Each call opens with a chunk that has its id, name and empty arguments, followed by one chunk
  // for each piece. The client joins the pieces by `index`, so `{"path":` and `"a.md"}` become one
  // input even when there are several calls.
  const calls = reply.toolCalls.flatMap((call, index) => [
    chunk({ tool_calls: [{ index, ...callOf(reply, model, index), function: { name: call.name, arguments: "" } }] }),
    // Some servers repeat id, type and name as empty texts.
    ...call.arguments.map((piece) =>
      chunk({ tool_calls: [{ index, id: "", type: "", function: { name: "", arguments: piece } }] }),
    ),
  ]);
  // In the usage chunk `choices` comes after the spread, which replaces the one choice with an
  // empty list.
  const finish = [
    chunk({}, { finish_reason: finishReason(reply) }),
    // As on real servers, the usage follows the finish reason in a chunk of its own.
    { ...chunk({}), choices: [], usage: usage(reply) },
    "[DONE]",
  ];
  // An unfinished reply stops after its last piece, with no finish reason, usage or end mark, so a
  // client can tell it from a complete one.
  return eventStream([
    chunk({ role: "assistant", content: "" }),
    ...reply.reasoning.map((piece) => chunk({ reasoning_content: piece })),
    ...reply.text.map((piece) => chunk({ content: piece })),
    ...calls,
    ...(reply.unfinished ? [] : finish),
  ]);
}

function whole(reply: WrittenReply, model: string): Answer {
  const toolCalls = reply.toolCalls.map((call, index) => ({
    ...callOf(reply, model, index),
    function: { name: call.name, arguments: call.arguments.join("") },
  }));
  // Content is null rather than empty when there is no text, and `tool_calls` is left out entirely
  // when there are no calls.
  const message = {
    role: "assistant",
    content: reply.text.join("") || null,
    ...(toolCalls.length > 0 && { tool_calls: toolCalls }),
  };
  return json({
    id: reply.id,
    object: "chat.completion",
    model,
    choices: [{ index: 0, message, finish_reason: finishReason(reply) }],
    usage: usage(reply),
  });
}

/** Of several calls in one reply only the first is signed. */
function callOf({ toolCalls }: WrittenReply, model: string, index: number) {
  // `index` comes from walking this same list, so the entry exists.
  const { id, name } = toolCalls[index]!;
  const signed = index === 0 && signsItsCalls(model);
  return {
    id,
    type: "function",
    ...(signed && { extra_content: { google: { thought_signature: thoughtSignature(name) } } }),
  };
}

/**
 * The limit outranks the calls: a reply that hit it while calling a tool reports "length", not
 * "tool_calls".
 */
function finishReason({ atLimit, toolCalls }: WrittenReply): string {
  if (atLimit) return "length";
  return toolCalls.length > 0 ? "tool_calls" : "stop";
}

const usage = ({ promptTokens, completionTokens }: WrittenReply) => ({
  prompt_tokens: promptTokens,
  completion_tokens: completionTokens,
  total_tokens: promptTokens + completionTokens,
});
