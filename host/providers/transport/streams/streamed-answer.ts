// What the two streaming protocols share: both collect an answer piece by piece into the form of a chat completion.

import type { ProviderConfig } from "../../../../shared/providers/provider-settings.ts";
import { MAX_TEXT_LENGTH } from "../../../../shared/session/progress/task-timeline.ts";
import { answerFailed, ModelCallError } from "../../provider-errors.ts";
import { applyBearerHeader } from "../../settings/provider-headers.ts";
import type { WireProtocol } from "../../wire/formats/format-request.ts";
import { sendAccepted } from "../http/accepted-request.ts";
import { inspectProviderFetch } from "../http/fetch-inspection.ts";
import { requestFailure } from "../http/http-failure.ts";
import type { TokenUsage } from "../token-usage.ts";
import { assertUsableAnswer, type EarlyEnd, earlyEndOf } from "../usable-answer.ts";
import { readEventStream, recognizeAnswer } from "./answer-body.ts";
import type { AnswerFormat, ProviderStreamObserver } from "./stream-observer.ts";
import { StreamedToolCalls } from "./streamed-tool-calls.ts";

/** Most servers send the usage right behind the finish reason; some send nothing more and keep the connection open. */
const usageWaitMs = 1_000;

export interface OpenAIStreamAccumulator {
  content: string;
  readonly toolCalls: StreamedToolCalls;
  finishReason?: string;
  incompleteReason?: string;
  /** At least one event has arrived. */
  hasBegun?: boolean;
  usage?: TokenUsage;
  /** Encrypted reasoning, by the id of its item. */
  reasoningItems: Map<string, string>;
  /** The reasoning of a server that wants it back with the tool calls. */
  reasoningContent: string;
  /** The same for a server that sends it as signed or encrypted blocks. */
  reasoningDetails: Record<string, unknown>[];
  /** What the model said instead of an answer. */
  refusal: string;
  /** The answer is complete; only its usage can still follow. */
  isAwaitingUsage: boolean;
  /** The texts of the finished messages of a Responses answer, by their place. */
  messageTexts: Map<number, string>;
  /** Why the provider gave up on the answer. */
  failure?: string;
  /** Text came in pieces, so the finished message that follows holds nothing new. */
  textDeltaReceived: boolean;
}

/** An answer like a chat completion that was not streamed. */
export interface ChatPayload {
  usage?: TokenUsage;
  reasoning_items?: string[];
  earlyEnd?: EarlyEnd;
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
  return sendAccepted(address, body, async (accepted) => {
    const response = await inspectProviderFetch(protocol, address, {
      method: "POST",
      headers: applyBearerHeader(headers, provider),
      body: JSON.stringify(accepted),
      signal,
    });
    if (response.ok) return response;
    throw requestFailure("Provider request failed", response, await response.text(), provider.apiKey);
  });
}

export async function announceAnswer(
  response: Response,
  observer?: ProviderStreamObserver,
): Promise<{ format: AnswerFormat; answer: Response }> {
  const format = response.headers.get("content-type")?.includes("application/json") ? "json" : "sse";
  observer?.onResponseProgress?.({ phase: "headers", format, status: response.status });
  return recognizeAnswer(response);
}

/** Of reasoning, and of the arguments of all calls together: more than any model may write in one reply. */
const longestUnseen = 2_000_000;

/** Some models lose their way and repeat themselves until somebody stops them. */
function goesOnForEver({ content, toolCalls }: OpenAIStreamAccumulator, thoughtLength: number): boolean {
  return content.length > MAX_TEXT_LENGTH || Math.max(thoughtLength, toolCalls.argumentsLength) > longestUnseen;
}

export async function readStreamedAnswer(
  { body }: Response,
  reduce: DataLineReducer,
  signal: AbortSignal,
  observer?: ProviderStreamObserver,
): Promise<OpenAIStreamAccumulator> {
  if (!body) throw new Error("Provider request failed: streaming response body is missing.");
  const accumulator = createOpenAIStreamAccumulator();
  const usageWait = new AbortController();
  let timer: NodeJS.Timeout | undefined;
  let thoughtLength = 0;
  const listener: ProviderStreamObserver = {
    ...observer,
    onReasoningDelta(text) {
      thoughtLength += text.length;
      observer?.onReasoningDelta?.(text);
    },
  };
  const takeData = (data: string) => {
    accumulator.hasBegun ||= data !== "[DONE]";
    const isFinished = reduce(accumulator, data, listener);
    if (!isFinished && goesOnForEver(accumulator, thoughtLength)) {
      accumulator.finishReason = "endless";
      return true;
    }
    if (accumulator.isAwaitingUsage) timer ??= setTimeout(() => usageWait.abort(), usageWaitMs);
    return isFinished;
  };
  try {
    await readEventStream(body, takeData, AbortSignal.any([signal, usageWait.signal]), observer);
  } catch (error) {
    // A complete answer counts also when its usage never comes.
    if (!accumulator.isAwaitingUsage || signal.aborted) throw error;
  } finally {
    clearTimeout(timer);
  }
  accumulator.finishReason ??= "transport_eof";
  const { finishReason, content, failure } = accumulator;
  observer?.onResponseProgress?.({
    phase: "complete",
    format: "sse",
    finishReason,
    outputCharacters: content.length,
  });
  if (failure !== undefined) throw answerFailed(failure);
  assertUsableAnswer({ ...accumulator, toolArguments: Array.from(accumulator.toolCalls, (call) => call.argsBuffer) });
  if (finishReason === "transport_eof" && (content.trim() || accumulator.toolCalls.length > 0)) {
    const message = "Provider response ended before it was finished (finish: transport_eof).";
    throw new ModelCallError({ code: "interrupted" }, message);
  }
  return accumulator;
}

/** A stream that closed while the model was still thinking broke off; one without any event never was an answer. */
export function emptyResult(protocol: string, { finishReason, hasBegun }: OpenAIStreamAccumulator): Error {
  const message = `Provider returned an empty ${protocol} result (finish: ${finishReason}).`;
  const silence = hasBegun ? "interrupted" : "no_model_server";
  return new ModelCallError({ code: finishReason === "transport_eof" ? silence : "silent" }, message);
}

export function createOpenAIStreamAccumulator(): OpenAIStreamAccumulator {
  return {
    content: "",
    toolCalls: new StreamedToolCalls(),
    reasoningItems: new Map(),
    reasoningContent: "",
    reasoningDetails: [],
    refusal: "",
    isAwaitingUsage: false,
    messageTexts: new Map(),
    textDeltaReceived: false,
  };
}

export function finalizeOpenAIStream(answer: OpenAIStreamAccumulator): ChatPayload {
  const { content, toolCalls, usage, reasoningItems, reasoningContent, reasoningDetails } = answer;
  const tool_calls = [...toolCalls]
    .sort((one, other) => one.index - other.index)
    .map(({ id, type = "function", name, argsBuffer, extraContent }) => ({
      id,
      type,
      function: { name, arguments: argsBuffer },
      extra_content: extraContent,
    }));
  return {
    ...(usage && { usage }),
    ...(reasoningItems.size > 0 && { reasoning_items: [...reasoningItems.values()] }),
    earlyEnd: earlyEndOf(answer),
    choices: [
      {
        message: {
          content,
          ...(tool_calls.length > 0 && {
            tool_calls,
            ...(reasoningContent && { reasoning_content: reasoningContent }),
            ...(reasoningDetails.length > 0 && { reasoning_details: reasoningDetails }),
          }),
        },
      },
    ],
  };
}
