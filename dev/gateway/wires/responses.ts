/*
 * Translates between the body of a Responses call and the gateway's own request and reply. On the
 * way in, input items become turns and tools become offered tools. On the way out, the reply is
 * first cut into output items, and these feed either one JSON response or an event stream, so both
 * forms carry the same content. Only the stream's closing event differs, in the encrypted text of
 * its reasoning.
 */
import { eventStream, json } from "../answer.ts";
import { listOf, offeredTool, parsedInput, type Turn, textOf, type Wire, type WrittenReply } from "../model-call.ts";

type Json = Record<string, unknown>;

export const responsesWire: Wire = {
  read(body) {
    // A bare string is wrapped as one user message, so that turnOf meets the same shape either
    // way.
    const input = typeof body.input === "string" ? [{ role: "user", content: body.input }] : listOf(body.input);
    return {
      model: String(body.model),
      stream: body.stream === true,
      turns: input.flatMap(turnOf),
      tools: listOf(body.tools).map((tool) => offeredTool(tool.name, tool.parameters)),
    };
  },
  write(reply, { model, stream }) {
    const items = outputItems(reply);
    const { promptTokens, completionTokens } = reply;
    const response = {
      id: reply.id,
      object: "response",
      model,
      status: reply.atLimit ? "incomplete" : "completed",
      incomplete_details: reply.atLimit ? { reason: "max_output_tokens" } : null,
      output: items.map(({ item }) => item),
      usage: {
        input_tokens: promptTokens,
        output_tokens: completionTokens,
        total_tokens: promptTokens + completionTokens,
      },
    };
    if (!stream) return json(response);
    // The event takes its name from the status, so a reply that hit its limit closes with
    // response.incomplete instead of response.completed.
    const finish = {
      type: `response.${response.status}`,
      response: { ...response, output: response.output.map(encryptedAnew) },
    };
    // The place in the list is the output_index of an item's added, delta and done events alike,
    // which lets a client put the pieces together. An unfinished reply still sends its items and
    // lacks just the closing event.
    return eventStream([
      { type: "response.created", response: { ...response, status: "in_progress", output: [], usage: null } },
      ...items.flatMap(({ opened, item, event, pieces }, output_index) => [
        { type: "response.output_item.added", output_index, item: opened },
        ...pieces.map((delta) => ({ type: event, output_index, delta })),
        { type: "response.output_item.done", output_index, item },
      ]),
      ...(reply.unfinished ? [] : [finish]),
    ]);
  },
};

/** The real server encrypts a reasoning item a second time for the finished response. */
function encryptedAnew(item: Json): Json {
  return item.type === "reasoning" ? { ...item, encrypted_content: `${item.encrypted_content}.again` } : item;
}

function turnOf(item: Json): Turn[] {
  if (item.type === "function_call") {
    return [{ kind: "call", id: String(item.call_id), name: String(item.name), input: parsedInput(item.arguments) }];
  }
  if (item.type === "function_call_output") {
    return [{ kind: "result", callId: String(item.call_id), text: textOf(item.output) }];
  }
  // Reasoning items that the client sends back, and messages of other roles, give no turn. Calls
  // and results have to be handled above, since they are known by type and not by role.
  if (item.role !== "user" && item.role !== "assistant") return [];
  return [{ kind: "message", role: item.role, text: textOf(item.content) }];
}

/** An item as it is opened and as it ends, with the event that carries its pieces. */
interface OutputItem {
  opened: Json;
  item: Json;
  event: string;
  pieces: string[];
}

/**
 * The order is reasoning, text, calls, and whatever is empty makes no item, so a reply with calls
 * alone starts them at index 0.
 */
function outputItems({ id, reasoning, text, toolCalls }: WrittenReply): OutputItem[] {
  const items: OutputItem[] = [];
  if (reasoning.length > 0) {
    const opened = { type: "reasoning", id: `reasoning-${id}`, summary: [] };
    // Joined before encoding, since base64 made piece by piece would get padding in the middle.
    const encrypted_content = Buffer.from(reasoning.join("")).toString("base64");
    const event = "response.reasoning_summary_text.delta";
    items.push({ opened, item: { ...opened, encrypted_content }, event, pieces: reasoning });
  }
  if (text.length > 0) {
    const opened = { type: "message", id: `message-${id}`, role: "assistant", content: [] };
    const content = [{ type: "output_text", text: text.join("") }];
    items.push({ opened, item: { ...opened, content }, event: "response.output_text.delta", pieces: text });
  }
  for (const call of toolCalls) {
    // The item and the call have ids of their own. A result refers to call_id, and that is the one
    // turnOf reads back.
    const opened = { type: "function_call", id: `item-${call.id}`, call_id: call.id, name: call.name, arguments: "" };
    const item = { ...opened, arguments: call.arguments.join("") };
    items.push({ opened, item, event: "response.function_call_arguments.delta", pieces: call.arguments });
  }
  return items;
}
