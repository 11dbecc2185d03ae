import { json } from "../answer.ts";
import { listOf, offeredTool, parsedInput, type Turn, textOf, type Wire } from "../model-call.ts";

/** The application reads these answers whole, so they are never streamed. */
export const messagesWire: Wire = {
  read(body) {
    return {
      model: String(body.model),
      stream: false,
      turns: listOf(body.messages).flatMap(turnsOf),
      tools: listOf(body.tools).map((tool) => offeredTool(tool.name, tool.input_schema)),
    };
  },
  write({ id, text, toolCalls, atLimit, promptTokens, completionTokens }, { model }) {
    const orderlyEnd = toolCalls.length > 0 ? "tool_use" : "end_turn";
    return json({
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
    });
  },
};

function turnsOf(message: Record<string, unknown>): Turn[] {
  const role = message.role === "assistant" ? "assistant" : "user";
  if (typeof message.content === "string") return [{ kind: "message", role, text: message.content }];
  return listOf(message.content).flatMap((block): Turn[] => {
    if (block.type === "text") return [{ kind: "message", role, text: String(block.text) }];
    if (block.type === "tool_result") {
      return [{ kind: "result", callId: String(block.tool_use_id), text: textOf(block.content) }];
    }
    if (block.type !== "tool_use") return [];
    return [
      { kind: "call", id: String(block.id), name: String(block.name), input: block.input as Record<string, unknown> },
    ];
  });
}
