// The events of a streamed Responses answer. An event that is not known or odd is passed over.
import { isNonBlank, isRecord, isText } from "../../../../shared/rules.ts";
import { inventToolCallId } from "../../wire/tool-call-ids.ts";
import { parseRecord } from "../parse-record.ts";
import { normalizeProviderUsage, responsesUsageMembers } from "../token-usage.ts";
import { deliver, type ProviderStreamObserver } from "./stream-observer.ts";
import type { OpenAIStreamAccumulator } from "./streamed-answer.ts";
import type { StreamedToolCall } from "./streamed-tool-calls.ts";

/**
 * Events, the response inside them and its items all share this loose shape, so every member is
 * tested before it is used.
 */
type Event = Record<string, unknown>;

/**
 * Typed as unknown so that an unchecked event type can be looked up. These events are still
 * reduced before reading stops, because the finished response can bring items, usage and the
 * finish reason.
 */
const lastEvents: readonly unknown[] = ["response.completed", "response.incomplete", "response.failed", "error"];

/** Returns true if the stream is finished. */
export function reduceResponsesStreamDataLine(
  accumulator: OpenAIStreamAccumulator,
  data: string,
  observer?: ProviderStreamObserver,
): boolean {
  // No finish reason is set here, unlike for a chat completion; if none was recorded before,
  // readStreamedAnswer notes "transport_eof".
  if (data === "[DONE]") return true;
  const event = parseRecord(data);
  if (!event) return false;
  reduceResponsesStreamChunk(accumulator, event);
  notifyResponsesReasoningDelta(event, observer);
  notifyResponsesTextDelta(event, observer);
  notifyResponsesToolArgsDelta(event, observer);
  return lastEvents.includes(event.type);
}

export function reduceResponsesStreamChunk(accumulator: OpenAIStreamAccumulator, event: Event): void {
  const { type, delta, item } = event;
  switch (type) {
    case "error":
    case "response.failed":
      // The failure is only stored; readStreamedAnswer throws it once the reading has ended.
      accumulator.failure = responsesFailureMessage(event);
      break;
    case "response.output_text.delta":
      if (!isText(delta)) break;
      accumulator.content += delta;
      // Even an empty delta sets this, and from then on takeFinishedItem leaves the content alone,
      // which it would otherwise overwrite.
      accumulator.textDeltaReceived = true;
      break;
    case "response.output_item.added":
      if (isRecord(item) && item.type === "function_call") openToolCall(accumulator, event, item);
      break;
    case "response.function_call_arguments.delta": {
      if (!isText(delta)) break;
      const { toolCalls } = accumulator;
      const index = outputIndex(accumulator, event);
      // Arguments can come for a place that no added item has opened; that call starts without id
      // and name, and the finished item fills them in.
      toolCalls.appendArguments(toolCalls.at(index) ?? toolCalls.add(index), delta);
      break;
    }
    case "response.output_item.done":
      if (isRecord(item)) takeFinishedItem(accumulator, event, item);
      break;
    case "response.completed":
    case "response.incomplete":
      completeResponse(accumulator, event);
      break;
  }
}

/** The tool call that an id or a place names; a new one when there is none yet. */
function streamedToolCall({ toolCalls }: OpenAIStreamAccumulator, index: number, callId?: string): StreamedToolCall {
  // The id goes before the place, so a call is found again even if a later event puts it
  // elsewhere.
  const known = callId && toolCalls.withId(callId);
  if (known) return known;
  // Without an id the place alone tells: the same call comes up again in the finished response.
  const placed = toolCalls.at(index);
  // Two different ids never share a call. If place 1 holds "a" and "b" arrives for it, add() finds
  // the place taken and puts "b" behind the highest place so far.
  return placed && !(callId && placed.id) ? placed : toolCalls.add(index);
}

/** Such as "rate_limit_exceeded: Try again later." */
export function responsesFailureMessage(event: Event): string {
  const { error, response, type } = event;
  // The details can stand under error, under response.error or directly in the event, and are
  // looked for in that order. If neither code nor message is usable, the event type serves as the
  // text.
  const record = isRecord(error) ? error : isRecord(response) && isRecord(response.error) ? response.error : event;
  return [record.code, record.message].filter(isNonBlank).join(": ") || String(type);
}

export function extractResponsesMessageText({ content }: Event): string {
  if (!Array.isArray(content)) return "";
  return content
    .flatMap((part) => (isRecord(part) && /^(?:output_)?text$/.test(String(part.type)) ? [part.text] : []))
    .filter(isText)
    .join("");
}

export function notifyResponsesTextDelta({ type, delta }: Event, observer?: ProviderStreamObserver): void {
  if (type !== "response.output_text.delta" || !isText(delta) || !delta) return;
  deliver(() => observer?.onTextDelta?.(delta));
}

/**
 * The summary is not kept in the accumulator. What is passed on here is also what
 * readStreamedAnswer counts towards its limit for reasoning, so skipping the call would disable
 * that limit.
 */
export function notifyResponsesReasoningDelta({ type, delta }: Event, observer?: ProviderStreamObserver): void {
  if (type !== "response.reasoning_summary_text.delta" || !isText(delta) || !delta) return;
  deliver(() => observer?.onReasoningDelta?.(delta));
}

export function notifyResponsesToolArgsDelta(event: Event, observer?: ProviderStreamObserver): void {
  const { type, delta, output_index } = event;
  if (type !== "response.function_call_arguments.delta" || !isText(delta) || !delta) return;
  const index = typeof output_index === "number" ? output_index : 0;
  deliver(() => observer?.onToolArgsDelta?.({ index, argsDelta: delta }));
}

/** The finished response repeats what was streamed and can hold what was not. */
function completeResponse(accumulator: OpenAIStreamAccumulator, { type, response }: Event): void {
  const { status, usage, output, incomplete_details: details } = isRecord(response) ? response : {};
  const isComplete = type === "response.completed";
  // Without a status the event type decides, so a bare "response.completed" still yields
  // "completed".
  accumulator.finishReason = isText(status) ? status : isComplete ? "completed" : "incomplete";
  if (isRecord(details) && isText(details.reason)) accumulator.incompleteReason = details.reason;
  if (isComplete) accumulator.usage = normalizeProviderUsage(usage, responsesUsageMembers) ?? accumulator.usage;
  if (!Array.isArray(output)) return;
  // The position in the output stands in for the place, so that a call without an id meets the one
  // streamed under the same output_index.
  for (const [output_index, item] of output.entries()) {
    if (isRecord(item)) takeFinishedItem(accumulator, { output_index }, item);
  }
}

/**
 * The same item can pass through here twice, in its own done event and in the finished response,
 * so each case has to bear repetition without doubling anything.
 */
function takeFinishedItem(accumulator: OpenAIStreamAccumulator, event: Event, item: Event): void {
  const { encrypted_content: reasoning } = item;
  switch (item.type) {
    case "reasoning":
      // The server encrypts the same item anew for the finished response, so only its id tells that it is the same.
      if (isNonBlank(reasoning)) {
        // Without an id the encrypted text is its own key, which merges exact repeats only.
        const id = isNonBlank(item.id) ? item.id : reasoning;
        if (!accumulator.reasoningItems.has(id)) accumulator.reasoningItems.set(id, reasoning);
      }
      break;
    case "message":
      accumulator.refusal ||= refusalOf(item);
      if (accumulator.textDeltaReceived) break;
      accumulator.messageTexts.set(Number(event.output_index ?? 0), extractResponsesMessageText(item));
      // The content is rebuilt from all finished messages each time, without empty or equal texts:
      // "Hi", "Hi" and "Bye" at three places become "Hi" and "Bye" with a blank line between.
      accumulator.content = [...new Set(accumulator.messageTexts.values())].filter(Boolean).join("\n\n");
      break;
    case "function_call": {
      if (!isText(item.name)) break;
      const { toolCalls } = accumulator;
      const call = openToolCall(accumulator, event, item);
      // The id is derived from the place, such as "response-call-2". On a repeat the call is found
      // by its place and keeps the id it has.
      if (!call.id) toolCalls.identify(call, inventToolCallId(`response-call-${call.index}`));
      // Replacing rather than appending matters, since the deltas have usually brought the same
      // text already.
      toolCalls.replaceArguments(call, isText(item.arguments) ? item.arguments : "{}");
      break;
    }
  }
}

function refusalOf({ content }: Event): string {
  const parts = Array.isArray(content) ? content.filter(isRecord) : [];
  return parts
    .map(({ refusal }) => refusal)
    .filter(isText)
    .join("");
}

/**
 * Serves both the added and the finished item, so a call that was opened early is completed
 * instead of opened twice. A blank call_id counts as none.
 */
function openToolCall(accumulator: OpenAIStreamAccumulator, event: Event, item: Event): StreamedToolCall {
  const callId = isNonBlank(item.call_id) ? item.call_id : undefined;
  const call = streamedToolCall(accumulator, outputIndex(accumulator, event), callId);
  if (callId) accumulator.toolCalls.identify(call, callId);
  if (isText(item.name)) call.name = item.name;
  return call;
}

function outputIndex({ toolCalls }: OpenAIStreamAccumulator, { output_index }: Event): number {
  // Without a place the number of calls so far is used: after calls at 0 and 1 that is 2.
  return typeof output_index === "number" ? output_index : toolCalls.length;
}
