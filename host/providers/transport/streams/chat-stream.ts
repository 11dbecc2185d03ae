// The events of a streamed chat completion. Servers differ, so whatever is odd in them is passed over.
import { isRecord, isText } from "../../../../shared/rules.ts";
import { firstChoice } from "../../wire/chat-answer.ts";
import { parseRecord } from "../parse-record.ts";
import { chatUsageMembers, normalizeProviderUsage } from "../token-usage.ts";
import { responsesFailureMessage } from "./responses-stream.ts";
import { deliver, type ProviderStreamObserver } from "./stream-observer.ts";
import { addToolCall, type OpenAIStreamAccumulator } from "./streamed-answer.ts";

type Chunk = Record<string, unknown>;

/** After these nothing follows that belongs to the answer; "length" can still be followed by the rest of it. */
const finalReasons: readonly unknown[] = ["stop", "tool_calls"];

/** Returns true if the stream is finished. */
export function reduceOpenAIStreamDataLine(
  accumulator: OpenAIStreamAccumulator,
  data: string,
  observer?: ProviderStreamObserver,
): boolean {
  if (data === "[DONE]") {
    accumulator.finishReason ??= "done";
    return true;
  }
  const chunk = parseRecord(data);
  if (!chunk) return false;
  reduceOpenAIStreamChunk(accumulator, chunk);
  notifyOpenAITextDelta(chunk, observer);
  notifyOpenAIReasoningDelta(chunk, observer);
  notifyOpenAIToolArgsDelta(chunk, observer);
  return accumulator.failure !== undefined || finalReasons.includes(firstChoice(chunk).finish_reason);
}

export function reduceOpenAIStreamChunk(accumulator: OpenAIStreamAccumulator, chunk: Chunk): void {
  if (isRecord(chunk.error)) accumulator.failure = responsesFailureMessage({ type: "error", error: chunk.error });
  if ("usage" in chunk) accumulator.usage = normalizeProviderUsage(chunk.usage, chatUsageMembers) ?? accumulator.usage;
  const { finish_reason } = firstChoice(chunk);
  if (isText(finish_reason)) accumulator.finishReason = finish_reason;
  const { content } = delta(chunk);
  if (isText(content)) accumulator.content += content;
  for (const { index, id, type, name, args } of toolCallPieces(chunk)) {
    if (typeof index !== "number") continue;
    const call = accumulator.toolCalls.find((known) => known.index === index) ?? addToolCall(accumulator, index);
    if (isText(id)) call.id = id;
    if (isText(type)) call.type = type;
    if (isText(name)) call.name = name;
    if (isText(args)) call.argsBuffer += args;
  }
}

export function notifyOpenAITextDelta(chunk: Chunk, observer?: ProviderStreamObserver): void {
  const { content } = delta(chunk);
  if (isText(content) && content) deliver(() => observer?.onTextDelta?.(content));
}

export function notifyOpenAIReasoningDelta(chunk: Chunk, observer?: ProviderStreamObserver): void {
  const { reasoning_content, reasoning } = delta(chunk);
  const text = isText(reasoning_content) ? reasoning_content : reasoning;
  if (isText(text) && text) deliver(() => observer?.onReasoningDelta?.(text));
}

export function notifyOpenAIToolArgsDelta(chunk: Chunk, observer?: ProviderStreamObserver): void {
  for (const { index, name, args } of toolCallPieces(chunk)) {
    if (!isText(args) || !args) continue;
    const place = typeof index === "number" ? index : 0;
    deliver(() => observer?.onToolArgsDelta?.({ index: place, ...(isText(name) && { name }), argsDelta: args }));
  }
}

function toolCallPieces(chunk: Chunk) {
  const { tool_calls } = delta(chunk);
  if (!Array.isArray(tool_calls)) return [];
  return tool_calls.filter(isRecord).map(({ index, id, type, function: made }) => {
    const { name, arguments: args } = isRecord(made) ? made : {};
    return { index, id, type, name, args };
  });
}

function delta(chunk: Chunk): Chunk {
  const { delta } = firstChoice(chunk);
  return isRecord(delta) ? delta : {};
}
