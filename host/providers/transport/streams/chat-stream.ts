// The events of a streamed chat completion. Servers differ, so whatever is odd in them is passed over.
import { isDeepStrictEqual } from "node:util";
import { isNonBlank, isRecord, isText } from "../../../../shared/rules.ts";
import { firstChoice, textsOfContent } from "../../wire/chat-answer.ts";
import { parseRecord } from "../parse-record.ts";
import { chatUsageMembers, normalizeProviderUsage } from "../token-usage.ts";
import { responsesFailureMessage } from "./responses-stream.ts";
import { deliver, type ProviderStreamObserver } from "./stream-observer.ts";
import type { OpenAIStreamAccumulator } from "./streamed-answer.ts";
import type { StreamedToolCall, StreamedToolCalls } from "./streamed-tool-calls.ts";

type Chunk = Record<string, unknown>;
type ToolCallPiece = Record<"index" | "id" | "type" | "name" | "args" | "extra", unknown>;
type ArgumentPiece = Parameters<NonNullable<ProviderStreamObserver["onToolArgsDelta"]>>[0];

/** After these only the usage follows; "length" can still be followed by the rest of it. */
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
  if (accumulator.isAwaitingUsage) {
    takeUsage(accumulator, chunk);
    return false;
  }
  notifyOpenAIReasoningDelta(chunk, observer);
  notifyOpenAITextDelta(chunk, observer);
  notifyOpenAIToolArgsDelta(reduceOpenAIStreamChunk(accumulator, chunk), observer);
  return accumulator.failure !== undefined;
}

/** Returns the pieces of arguments that the chunk brought, each under the place of its call. */
export function reduceOpenAIStreamChunk(accumulator: OpenAIStreamAccumulator, chunk: Chunk): ArgumentPiece[] {
  accumulator.failure ??= chatFailureMessage(chunk);
  takeUsage(accumulator, chunk);
  const { finish_reason } = firstChoice(chunk);
  if (isNonBlank(finish_reason)) accumulator.finishReason = finish_reason;
  accumulator.isAwaitingUsage = finalReasons.includes(finish_reason);
  const { content, reasoning_content, reasoning_details, refusal } = delta(chunk);
  accumulator.content += textsOfContent(content).join("");
  if (isText(reasoning_content)) accumulator.reasoningContent += reasoning_content;
  if (Array.isArray(reasoning_details)) takeReasoningDetails(accumulator, reasoning_details.filter(isRecord));
  if (isText(refusal)) accumulator.refusal += refusal;
  return toolCallPieces(chunk).flatMap((piece) => takeToolCallPiece(accumulator, piece));
}

/** The server's words for a failure that it reports with status 200, in a whole answer or in a piece of a stream. */
export function chatFailureMessage(answer: Chunk): string | undefined {
  const error = answer.error ?? firstChoice(answer).error;
  if (isRecord(error)) return responsesFailureMessage({ type: "error", error });
  return isNonBlank(error) ? error : undefined;
}

function takeUsage(accumulator: OpenAIStreamAccumulator, chunk: Chunk): void {
  if ("usage" in chunk) accumulator.usage = normalizeProviderUsage(chunk.usage, chatUsageMembers) ?? accumulator.usage;
}

/** A block of readable reasoning arrives in pieces, its signature last, and is accepted back only whole. */
function takeReasoningDetails({ reasoningDetails }: OpenAIStreamAccumulator, pieces: readonly Chunk[]): void {
  for (const piece of pieces) {
    const last = reasoningDetails.at(-1);
    const member = /^reasoning\.(text|summary)$/.exec(String(piece.type))?.[1];
    if (!member || !last || last.type !== piece.type || last.index !== piece.index || last.signature) {
      reasoningDetails.push(piece);
      continue;
    }
    const filled = Object.entries(piece).filter(([, value]) => value);
    Object.assign(last, Object.fromEntries(filled), { [member]: `${last[member] ?? ""}${piece[member] ?? ""}` });
  }
}

/** Later pieces often repeat id, type and name as empty texts, which replace nothing. */
function takeToolCallPiece({ toolCalls }: OpenAIStreamAccumulator, piece: ToolCallPiece): ArgumentPiece[] {
  const { id, type, name, args, extra } = piece;
  const argsDelta = isRecord(args) ? JSON.stringify(args) : isText(args) ? args : "";
  const call = callOfPiece(toolCalls, piece, argsDelta);
  if (isNonBlank(id) && !call.id) toolCalls.identify(call, id);
  if (isNonBlank(type)) call.type = type;
  if (isNonBlank(name)) call.name = name;
  if (isRecord(extra)) call.extraContent = extra;
  if (!argsDelta) return [];
  if (isWhole(toolCalls, call)) {
    // Some servers send all the arguments once more at the end, or an empty object before the real ones.
    if (argsDelta.trim()) toolCalls.replaceArguments(call, argsDelta);
    return [];
  }
  toolCalls.appendArguments(call, argsDelta);
  return [{ index: call.index, ...(call.name && { name: call.name }), argsDelta }];
}

/**
 * Some servers send no index, or the same for every call. Then a new id with a name opens a new call, and so do new
 * arguments behind whole ones.
 */
function callOfPiece(
  toolCalls: StreamedToolCalls,
  { index, id, name }: ToolCallPiece,
  argsDelta: string,
): StreamedToolCall {
  const serverIndex = typeof index === "number" ? index : undefined;
  const known = isNonBlank(id) && toolCalls.withId(id, serverIndex);
  if (known) return known;
  const last = toolCalls.last(serverIndex);
  const hasOtherId = isNonBlank(id) && last?.id !== undefined;
  if (last && !(isNonBlank(name) && hasOtherId) && !followsWholeCall(toolCalls, last, name, argsDelta)) return last;
  const opened = toolCalls.add(serverIndex ?? 0, serverIndex);
  // Behind a piece that only repeated the name, the arguments of the next call come without one.
  if (!isNonBlank(name) && last?.name) opened.name = last.name;
  return opened;
}

function followsWholeCall(
  toolCalls: StreamedToolCalls,
  last: StreamedToolCall,
  name: unknown,
  argsDelta: string,
): boolean {
  const hasOtherName = isNonBlank(name) && name !== last.name;
  if (hasOtherName) return isWhole(toolCalls, last);
  if (!argsDelta.trim() || !isWhole(toolCalls, last) || last.argsBuffer.trim() === "{}") return false;
  return !isDeepStrictEqual(parseRecord(argsDelta), parseRecord(last.argsBuffer));
}

const isWhole = (toolCalls: StreamedToolCalls, call: StreamedToolCall): boolean =>
  toolCalls.mayBeWhole(call) && parseRecord(call.argsBuffer) !== undefined;

export function notifyOpenAITextDelta(chunk: Chunk, observer?: ProviderStreamObserver): void {
  const text = textsOfContent(delta(chunk).content).join("");
  if (text) deliver(() => observer?.onTextDelta?.(text));
}

export function notifyOpenAIReasoningDelta(chunk: Chunk, observer?: ProviderStreamObserver): void {
  const { reasoning_content, reasoning } = delta(chunk);
  const text = isText(reasoning_content) ? reasoning_content : reasoning;
  if (isText(text) && text) deliver(() => observer?.onReasoningDelta?.(text));
}

export function notifyOpenAIToolArgsDelta(pieces: readonly ArgumentPiece[], observer?: ProviderStreamObserver): void {
  for (const piece of pieces) deliver(() => observer?.onToolArgsDelta?.(piece));
}

function toolCallPieces(chunk: Chunk): ToolCallPiece[] {
  const { tool_calls } = delta(chunk);
  if (!Array.isArray(tool_calls)) return [];
  return tool_calls.filter(isRecord).map(({ index, id, type, function: made, extra_content: extra }) => {
    const { name, arguments: args } = isRecord(made) ? made : {};
    return { index, id, type, name, args, extra };
  });
}

function delta(chunk: Chunk): Chunk {
  const { delta } = firstChoice(chunk);
  return isRecord(delta) ? delta : {};
}
