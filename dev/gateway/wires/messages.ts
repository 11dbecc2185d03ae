/*
 * Translates between the Messages protocol, where content is a list of typed blocks, and the
 * gateway's turns and replies. `write` always builds the complete message first, then sends it as
 * JSON or lets `streamed` take it apart into events, so both forms carry the same blocks and stop
 * reason.
 */
import { eventStream, json } from "../answer.ts";
import { listOf, offeredTool, parsedInput, type Turn, textOf, type Wire } from "../model-call.ts";

export const messagesWire: Wire = {
  read(body) {
    return {
      model: String(body.model),
      stream: body.stream === true,
      turns: listOf(body.messages).flatMap(turnsOf),
      tools: listOf(body.tools).map((tool) => offeredTool(tool.name, tool.input_schema)),
    };
  },
  write({ id, text, toolCalls, atLimit, promptTokens, completionTokens }, { model, stream }) {
    const orderlyEnd = toolCalls.length > 0 ? "tool_use" : "end_turn";
    // Text comes before the calls, and its pieces are joined. At the limit the last call gets an
    // empty input instead of its parsed arguments, while earlier calls keep theirs.
    const message = {
      id,
      type: "message",
      role: "assistant",
      model,
      content: [
        ...(text.length > 0 ? [{ type: "text", text: text.join("") }] : []),
        ...toolCalls.map((call) => ({
          type: "tool_use",
          id: call.id,
          name: call.name,
          input: atLimit && call === toolCalls.at(-1) ? {} : parsedInput(call.arguments.join("")),
        })),
      ],
      stop_reason: atLimit ? "max_tokens" : orderlyEnd,
      usage: { input_tokens: promptTokens, output_tokens: completionTokens },
    };
    return stream ? streamed(message) : json(message);
  },
};

/** Each block in one piece. */
function streamed({
  content,
  stop_reason,
  usage,
  ...message
}: {
  content: object[];
  stop_reason: string;
  usage: object;
}) {
  const blocks = content.flatMap((block, index) => {
    // A text block is known by having `text`, even an empty one. Anything else is treated as a
    // tool call.
    const { text, input } = block as { text?: string; input?: object };
    // Blocks open empty because the client adds the deltas to them. With the content already here,
    // it would count twice.
    const opened = text === undefined ? { ...block, input: {} } : { ...block, text: "" };
    const delta =
      text === undefined
        ? { type: "input_json_delta", partial_json: JSON.stringify(input) }
        : { type: "text_delta", text };
    // The shared index ties the three events to one block.
    return [
      { type: "content_block_start", index, content_block: opened },
      { type: "content_block_delta", index, delta },
      { type: "content_block_stop", index },
    ];
  });
  // The stop reason is null at the start and becomes known only in `message_delta`, after all
  // blocks.
  return eventStream([
    { type: "message_start", message: { ...message, content: [], stop_reason: null, usage } },
    ...blocks,
    { type: "message_delta", delta: { stop_reason }, usage },
    { type: "message_stop" },
  ]);
}

/**
 * A plain string stands for a single text block. A list may give several turns: a tool result
 * followed by text becomes a result and then a user message, in that order.
 */
function turnsOf(message: Record<string, unknown>): Turn[] {
  const role = message.role === "assistant" ? "assistant" : "user";
  if (typeof message.content === "string") return [{ kind: "message", role, text: message.content }];
  return listOf(message.content).flatMap((block): Turn[] => {
    if (block.type === "text") return [{ kind: "message", role, text: String(block.text) }];
    if (block.type === "tool_result") {
      return [{ kind: "result", callId: String(block.tool_use_id), text: textOf(block.content) }];
    }
    // Other kinds of block, such as images, are dropped.
    if (block.type !== "tool_use") return [];
    return [
      { kind: "call", id: String(block.id), name: String(block.name), input: block.input as Record<string, unknown> },
    ];
  });
}
