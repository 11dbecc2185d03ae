/*
 * Sends a chat completions request and returns one ChatPayload, whether the server streams its
 * answer or sends it as a single JSON body. whileAnswerFlows runs the sending and then the
 * reading, and hands both a signal. The reader picks its path by the format found in the response:
 * a stream is reduced line by line and finalized, while a JSON body is checked, reported to the
 * observer and given its usage and early end here.
 */
import type { ProviderConfig } from "../../../shared/providers/provider-settings.ts";
import { isRecord, isText } from "../../../shared/rules.ts";
import { answerFailed, ModelCallError } from "../provider-errors.ts";
import { applyAttributionHeaders } from "../settings/provider-headers.ts";
import { firstMessage, openAICompletionMetadata, textsOfContent } from "../wire/chat-answer.ts";
import { chatCompletionsAddress } from "../wire/provider-address.ts";
import type { ModelCallOptions } from "./call-options.ts";
import { whileAnswerFlows } from "./http/request-time.ts";
import { readProviderJson } from "./streams/answer-body.ts";
import { chatFailureMessage, reduceOpenAIStreamDataLine } from "./streams/chat-stream.ts";
import type { ProviderStreamObserver } from "./streams/stream-observer.ts";
import {
  announceAnswer,
  type ChatPayload,
  emptyResult,
  finalizeOpenAIStream,
  readStreamedAnswer,
  requestStream,
} from "./streams/streamed-answer.ts";
import { chatUsageMembers, normalizeProviderUsage } from "./token-usage.ts";
import { assertUsableAnswer, type EndedAnswer, earlyEndOf } from "./usable-answer.ts";

/** Sends one chat completions request. */
export async function requestOpenAICompatiblePayload(
  provider: ProviderConfig,
  body: object,
  options: ModelCallOptions = {},
): Promise<ChatPayload> {
  const address = chatCompletionsAddress(provider.baseUrl);
  // The reading happens inside this call too, so that it is covered along with the request;
  // returning the bare response would leave the answer unwatched.
  return whileAnswerFlows(
    address,
    options,
    (signal) => requestStream("chat", address, provider, body, signal, applyAttributionHeaders({}, provider)),
    (response, signal) => readOpenAICompatibleStream(response, options.streamObserver, signal),
  );
}

export async function readOpenAICompatibleStream(
  response: Response,
  observer: ProviderStreamObserver | undefined,
  signal: AbortSignal,
): Promise<ChatPayload> {
  const { format, answer } = await announceAnswer(response, observer);
  if (format === "sse") {
    // Holds what the whole stream amounted to. The check below needs all three signs: a blank
    // answer with another finish reason goes on to finalizeOpenAIStream.
    const streamed = await readStreamedAnswer(answer, reduceOpenAIStreamDataLine, signal, observer);
    // Nothing in it was an answer, nor the end of one.
    if (!streamed.content.trim() && streamed.toolCalls.length === 0 && streamed.finishReason === "transport_eof") {
      throw emptyResult("chat", streamed);
    }
    return finalizeOpenAIStream(streamed);
  }
  const body = await readProviderJson(answer, signal, observer);
  // Looked for before the choices, because an error body usually has none and would otherwise be
  // reported as an invalid response without the server's words.
  const failure = isRecord(body) ? chatFailureMessage(body) : undefined;
  if (failure !== undefined) throw answerFailed(failure);
  if (!isRecord(body) || !Array.isArray(body.choices)) {
    throw new ModelCallError({ code: "no_model_server" }, "Provider returned an invalid chat response.");
  }
  const usage = normalizeProviderUsage(body.usage, chatUsageMembers);
  // The observer hears of completion before the answer is judged, so a "complete" can still be
  // followed by a failure.
  observer?.onResponseProgress?.({ phase: "complete", format, ...openAICompletionMetadata(body) });
  const ended = endedAnswer(body);
  assertUsableAnswer(ended);
  // The order matters: the members after the spread replace the server's own, so callers get the
  // normalized usage and not the raw one.
  return { ...body, choices: body.choices, usage, earlyEnd: earlyEndOf(ended) };
}

/**
 * Brings the first message into the form that assertUsableAnswer and earlyEndOf take. Content in
 * several parts is joined without a separator, and a refusal that is no text counts as none. A
 * call whose arguments are not text is given "{}", while text is passed on untouched, so arguments
 * cut off as '{"a":' stay recognizable.
 */
function endedAnswer(body: object): EndedAnswer {
  const { content, refusal, tool_calls } = firstMessage(body);
  const calls = Array.isArray(tool_calls) ? tool_calls.filter(isRecord) : [];
  return {
    finishReason: openAICompletionMetadata(body).finishReason,
    content: textsOfContent(content).join(""),
    refusal: isText(refusal) ? refusal : "",
    toolArguments: calls.map((call) =>
      isRecord(call.function) && isText(call.function.arguments) ? call.function.arguments : "{}",
    ),
  };
}
