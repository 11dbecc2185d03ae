// What the two streaming protocols share: both collect an answer piece by piece into the form of a chat completion.
import type { ProviderConfig } from "../../../../shared/providers/provider-settings.ts";
import { applyBearerHeader } from "../../settings/provider-headers.ts";
import type { WireProtocol } from "../../wire/formats/format-request.ts";
import { inspectProviderFetch } from "../fetch-inspection.ts";
import { requestFailure } from "../http-failure.ts";
import type { TokenUsage } from "../token-usage.ts";
import { readEventStream } from "./answer-body.ts";
import type { AnswerFormat, ProviderStreamObserver } from "./stream-observer.ts";

export interface StreamedToolCall {
  index: number;
  id?: string;
  type?: string;
  name?: string;
  /** The JSON text of the arguments, as far as it has arrived. */
  argsBuffer: string;
}

export interface OpenAIStreamAccumulator {
  content: string;
  toolCalls: StreamedToolCall[];
  finishReason?: string;
  usage?: TokenUsage;
  reasoningItems: string[];
  /** Why the provider gave up on the answer. */
  failure?: string;
  /** Text came in pieces, so the finished message that follows holds nothing new. */
  textDeltaReceived: boolean;
}

/** An answer like a chat completion that was not streamed. */
export interface ChatPayload {
  usage?: TokenUsage;
  reasoning_items?: string[];
  choices: unknown[];
}

export type DataLineReducer = (
  accumulator: OpenAIStreamAccumulator,
  data: string,
  observer?: ProviderStreamObserver,
) => boolean;

/** Asks for a streamed answer; a refusal is told with the status and the provider's own words. */
export async function requestStream(
  protocol: WireProtocol,
  address: string,
  provider: ProviderConfig,
  body: object,
  signal: AbortSignal,
  extraHeaders: Record<string, string> = {},
): Promise<Response> {
  const headers = { "content-type": "application/json", accept: "text/event-stream", ...extraHeaders };
  const response = await inspectProviderFetch(protocol, address, {
    method: "POST",
    headers: applyBearerHeader(headers, provider),
    body: JSON.stringify(body),
    signal,
  });
  if (!response.ok) throw await requestFailure("Provider request failed", response, provider.apiKey);
  return response;
}

export function announceAnswer(response: Response, observer?: ProviderStreamObserver): AnswerFormat {
  const format = response.headers.get("content-type")?.includes("application/json") ? "json" : "sse";
  observer?.onResponseProgress?.({ phase: "headers", format, status: response.status });
  return format;
}

export async function readStreamedAnswer(
  { body }: Response,
  reduce: DataLineReducer,
  signal: AbortSignal,
  observer?: ProviderStreamObserver,
): Promise<OpenAIStreamAccumulator> {
  if (!body) throw new Error("Provider request failed: streaming response body is missing.");
  const accumulator = createOpenAIStreamAccumulator();
  await readEventStream(body, (data) => reduce(accumulator, data, observer), signal, observer);
  accumulator.finishReason ??= "transport_eof";
  const { finishReason, content, failure } = accumulator;
  observer?.onResponseProgress?.({
    phase: "complete",
    format: "sse",
    finishReason,
    outputCharacters: content.length,
  });
  if (failure !== undefined) throw new Error(`Provider response failed: ${failure}`);
  return accumulator;
}

export function createOpenAIStreamAccumulator(): OpenAIStreamAccumulator {
  return { content: "", toolCalls: [], reasoningItems: [], textDeltaReceived: false };
}

/** A new call; one that finds its place taken goes to the end. */
export function addToolCall({ toolCalls }: OpenAIStreamAccumulator, index: number): StreamedToolCall {
  const taken = toolCalls.map((call) => call.index);
  const call = { index: taken.includes(index) ? Math.max(...taken) + 1 : index, argsBuffer: "" };
  toolCalls.push(call);
  return call;
}

export function finalizeOpenAIStream({
  content,
  toolCalls,
  usage,
  reasoningItems,
}: OpenAIStreamAccumulator): ChatPayload {
  const tool_calls = toolCalls
    .toSorted((one, other) => one.index - other.index)
    .map(({ id, type = "function", name, argsBuffer }) => ({ id, type, function: { name, arguments: argsBuffer } }));
  return {
    ...(usage && { usage }),
    ...(reasoningItems.length > 0 && { reasoning_items: [...reasoningItems] }),
    choices: [{ message: { content, ...(tool_calls.length > 0 && { tool_calls }) } }],
  };
}
