/*
 * Sends a model call on the Responses protocol and reads the answer, whether it comes as a stream
 * or as one JSON document. The request asks for a stream, but the format is settled only when the
 * answer arrives. Both ways fill the same kind of accumulator and end in finalizeOpenAIStream, so
 * the caller sees no difference. Failures found on the way are thrown.
 */
import type { ProviderConfig } from "../../../shared/providers/provider-settings.ts";
import { isRecord, isText } from "../../../shared/rules.ts";
import type { FailureCode } from "../../../shared/session/turn-failure.ts";
import { answerFailed, ModelCallError } from "../provider-errors.ts";
import { formatProviderRequest } from "../wire/formats/format-request.ts";
import { buildResponsesRequestBody } from "../wire/formats/responses-format.ts";
import { responsesAddress } from "../wire/provider-address.ts";
import type { RequestAssembly, ToolDefinition } from "../wire/provider-items.ts";
import type { ModelCallOptions } from "./call-options.ts";
import { whileAnswerFlows } from "./http/request-time.ts";
import { readProviderJson } from "./streams/answer-body.ts";
import {
  reduceResponsesStreamChunk,
  reduceResponsesStreamDataLine,
  responsesFailureMessage,
} from "./streams/responses-stream.ts";
import type { ProviderStreamObserver } from "./streams/stream-observer.ts";
import {
  announceAnswer,
  type ChatPayload,
  createOpenAIStreamAccumulator,
  emptyResult,
  finalizeOpenAIStream,
  readStreamedAnswer,
  requestStream,
} from "./streams/streamed-answer.ts";
import { assertUsableAnswer, earlyEndOf } from "./usable-answer.ts";

/** Sends one Responses request; its answer takes the form of a chat completion. */
export async function requestOpenAIResponsesPayload(
  provider: ProviderConfig,
  { instructions, items }: RequestAssembly,
  model: string,
  toolDefinitions: readonly ToolDefinition[],
  options: ModelCallOptions = {},
): Promise<ChatPayload> {
  const { maxOutputTokens, forceToolName, promptCacheKey, reasoningEffort: effort } = options;
  const { input } = formatProviderRequest("responses", instructions, items, model);
  // The check is for the key, not its value: reasoningEffort set to undefined still counts as a
  // choice by the caller, and only a missing key gives the default of "high".
  const body = buildResponsesRequestBody({
    model,
    input,
    instructions,
    maxOutputTokens,
    toolDefinitions,
    forceToolName,
    promptCacheKey,
    stream: true,
    reasoning: "reasoningEffort" in options ? { mode: "option", effort } : { mode: "default", effort: "high" },
  });
  const address = responsesAddress(provider);
  // The request and the reading of its answer belong to one call here, and each step gets a signal
  // that can end it.
  return whileAnswerFlows(
    address,
    options,
    (signal) => requestStream("responses", address, provider, body, signal),
    (response, signal) => readOpenAIResponsesStream(response, options.streamObserver, signal),
  );
}

export async function readOpenAIResponsesStream(
  response: Response,
  observer: ProviderStreamObserver | undefined,
  signal: AbortSignal,
): Promise<ChatPayload> {
  // Read on from answer, not from response, since recognizing the format takes the first bytes of
  // a body.
  const { format, answer } = await announceAnswer(response, observer);
  if (format === "json") return readWholeResponse(answer, observer, signal);
  const streamed = await readStreamedAnswer(answer, reduceResponsesStreamDataLine, signal, observer);
  // Blank text counts as none. An answer that ended early may be empty, because the caller then
  // learns the reason from the payload.
  if (!streamed.content.trim() && streamed.toolCalls.length === 0 && !earlyEndOf(streamed)) {
    throw emptyResult("Responses", streamed);
  }
  return finalizeOpenAIStream(streamed);
}

async function readWholeResponse(
  response: Response,
  observer: ProviderStreamObserver | undefined,
  signal: AbortSignal,
): Promise<ChatPayload> {
  const body = await readProviderJson(response, signal, observer);
  const incomplete = (code: FailureCode) =>
    new ModelCallError({ code }, "Provider returned an incomplete Responses result.");
  // Comes before the check of output, as an error body may have none and its message would be
  // lost.
  if (isRecord(body) && isRecord(body.error)) throw answerFailed(responsesFailureMessage(body));
  if (!isRecord(body) || !Array.isArray(body.output)) throw incomplete("no_model_server");
  const answer = createOpenAIStreamAccumulator();
  // The document is treated like the last event of a stream, so one reducer extracts text, calls
  // and reasoning for both formats.
  reduceResponsesStreamChunk(answer, { type: "response.completed", response: body });
  const { status } = body;
  // Reported before the checks below, so an observer can hear "complete" for an answer that is
  // then rejected.
  observer?.onResponseProgress?.({
    phase: "complete",
    format: "json",
    ...(isText(status) && { finishReason: status }),
    outputCharacters: answer.content.length,
  });
  // A missing status is accepted. Any other than completed needs a known reason for the early end;
  // "failed" without one is thrown as unanswered.
  if (status && status !== "completed" && !answer.incompleteReason) throw incomplete("unanswered");
  assertUsableAnswer({ ...answer, toolArguments: Array.from(answer.toolCalls, (call) => call.argsBuffer) });
  return finalizeOpenAIStream(answer);
}
