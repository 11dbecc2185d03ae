/*
 * Makes a Messages request and turns the answer into a ModelCallResult. requestAnthropic gives
 * callWithRetries a call that can repeat itself once with a smaller token limit; requestMessage
 * does the sending, and readMessage interprets the body. The request is not a streaming one, but
 * an answer that arrives as an event stream is read all the same and ends up in the same message
 * form. Refusals by status, errors inside a successful answer and unusable answers all leave as
 * thrown failures, which the retry logic then judges.
 */
import type { ToolCallUse } from "../../../shared/agent/tool-records.ts";
import type { ProviderConfig } from "../../../shared/providers/provider-settings.ts";
import { isRecord, isText } from "../../../shared/rules.ts";
import { errorMessage } from "../../../shared/text/error-message.ts";
import { answerFailed, ModelCallError } from "../provider-errors.ts";
import { applyAnthropicAuthHeaders } from "../settings/provider-headers.ts";
import { failedRequestStatus } from "../transient-failure.ts";
import { answerPlaceholders } from "../wire/answer-text.ts";
import { buildAnthropicRequestBody } from "../wire/formats/anthropic-format.ts";
import { formatProviderRequest } from "../wire/formats/format-request.ts";
import { providerAddress } from "../wire/provider-address.ts";
import type { RequestAssembly } from "../wire/provider-items.ts";
import type { ModelCallOptions, ModelCallResult } from "./call-options.ts";
import { callWithRetries } from "./call-retries.ts";
import { inspectProviderFetch } from "./http/fetch-inspection.ts";
import { httpErrorDetail, requestFailure } from "./http/http-failure.ts";
import { patienceWith, requestSignal, UNSTREAMED_REQUEST_TIMEOUT_MS } from "./http/request-time.ts";
import { readArguments } from "./read-arguments.ts";
import { recognizeAnswer } from "./streams/answer-body.ts";
import { readMessagesStream } from "./streams/messages-stream.ts";
import type { ProviderStreamObserver } from "./streams/stream-observer.ts";
import { normalizeAnthropicUsage } from "./token-usage.ts";
import { assertUsableAnswer, earlyEndOf } from "./usable-answer.ts";

/** Makes an Anthropic Messages call, whose answer is not streamed. */
export function requestAnthropic(
  provider: ProviderConfig,
  assembly: RequestAssembly,
  options: ModelCallOptions = {},
): Promise<ModelCallResult> {
  // The gateway can pick a channel that refuses the form of the request; the next attempt may reach another one.
  const isRouteMismatch = (failure: unknown) =>
    provider.id === "account-velmora" &&
    failedRequestStatus(failure) === 400 &&
    errorMessage(failure).includes("not_claude_code_shape");
  // Lies inside a single attempt, so a corrected token limit uses up none of the retry delays.
  const call = (attempt: ModelCallOptions) =>
    requestMessage(provider, assembly, attempt).catch((failure: unknown) => {
      // Such as "max_tokens: 16384 > 8192": the protocol demands a limit, and models differ in what they take for one.
      const most = /max_tokens\b.*(?: > |\[\d+, ?)(\d+)/.exec(errorMessage(failure))?.[1];
      // The pattern takes the number after " > " or the upper end of a range: "max_tokens must be
      // in [1, 8192]" gives 8192. Without such a number the failure goes on unchanged.
      if (!most) throw failure;
      // This second request has no handler of its own, so a repeated complaint about the limit
      // cannot loop here.
      return requestMessage(provider, assembly, { ...attempt, maxOutputTokens: Number(most) });
    });
  // The mismatch test only adds a reason to try again; the number of retry delays still bounds the
  // attempts.
  return callWithRetries(options, options.toolDefinitions ?? [], assembly, call, isRouteMismatch);
}

async function requestMessage(
  provider: ProviderConfig,
  { instructions, items }: RequestAssembly,
  options: ModelCallOptions,
): Promise<ModelCallResult> {
  const { streamObserver, toolDefinitions, forceToolName, maxOutputTokens = 700, abortSignal } = options;
  const address = providerAddress(provider.baseUrl, "/v1/messages");
  // The default is evaluated only when the caller set no time limit, so patienceWith is not asked
  // otherwise.
  const { timeoutMs = await patienceWith(address, UNSTREAMED_REQUEST_TIMEOUT_MS) } = options;
  const { messages } = formatProviderRequest("anthropic", instructions, items);
  const body = buildAnthropicRequestBody({
    model: provider.model,
    messages,
    instructions,
    toolDefinitions,
    forceToolName,
    maxOutputTokens,
    cacheControl: true,
  });
  // The same signal goes to the fetch and to the stream reader, so the time limit and the caller's
  // abort also hold while a streamed answer arrives.
  const signal = requestSignal({ abortSignal, timeoutMs });
  const response = await inspectProviderFetch("anthropic", address, {
    method: "POST",
    headers: applyAnthropicAuthHeaders({ "content-type": "application/json" }, provider),
    body: JSON.stringify(body),
    signal,
  });
  streamObserver?.onResponseProgress?.({ phase: "headers", format: "json", status: response.status });
  if (!response.ok) {
    // The body is read to its end first, since the failure is built from its text as well as from
    // the response.
    throw requestFailure("Anthropic request failed", response, await response.text(), provider.apiKey);
  }
  return readMessage(await readMessageBody(response, signal), streamObserver);
}

async function readMessageBody(response: Response, signal: AbortSignal): Promise<Record<string, unknown>> {
  const { format, answer } = await recognizeAnswer(response);
  // The format comes from recognizeAnswer and not from what was requested. An event stream without
  // a body falls through to the JSON reading.
  if (format === "sse" && answer.body) return readMessagesStream(answer.body, signal);
  const json: unknown = await answer.json();
  // JSON that is no object becomes an empty one, which has no content list and so is refused by
  // readMessage as an invalid message.
  return isRecord(json) ? json : {};
}

function readMessage(answer: Record<string, unknown>, streamObserver?: ProviderStreamObserver): ModelCallResult {
  // The status was a success by now, so this error stands only in the body. It has to be looked
  // for before the content, or its details would be lost behind the invalid message failure.
  if (answer.type === "error" || answer.error) throw answerFailed(httpErrorDetail(JSON.stringify(answer)));
  if (!Array.isArray(answer.content)) {
    throw new ModelCallError({ code: "no_model_server" }, "Anthropic returned an invalid message.");
  }
  const blocks = answer.content.filter(isRecord);
  const toolCalls = blocks.flatMap(toolCallOf);
  const finishReason = isText(answer.stop_reason) ? answer.stop_reason : undefined;
  const earlyEnd = earlyEndOf({ finishReason });
  // The server closes the arguments of a call that it cut, so they look whole.
  const cutCall = earlyEnd && blocks.at(-1)?.type === "tool_use" ? toolCalls.at(-1) : undefined;
  // The inputs have been read already, so a fixed "{}" stands for the arguments of a whole call,
  // and empty text for those of the cut one.
  const toolArguments = toolCalls.map((call) => (call === cutCall ? "" : "{}"));
  assertUsableAnswer({ finishReason, content: textOf(blocks), refusal: "", toolArguments });
  // cutCall is the very object in toolCalls, so changing it changes the returned list. Its input
  // is emptied, because arguments that merely look complete must not be taken for what the model
  // meant.
  if (cutCall) Object.assign(cutCall, { input: {}, unreadable: "output_limit" } satisfies Partial<ToolCallUse>);
  // The placeholder is chosen after the usability check, which therefore sees the real text, even
  // when that is empty.
  const content = textOf(blocks) || answerPlaceholders[toolCalls.length > 0 ? "toolUse" : "noAnthropicText"];
  const usage = normalizeAnthropicUsage(answer.usage);
  // Reported only once the answer has passed the check. The character count is that of the
  // returned content, a placeholder included.
  streamObserver?.onResponseProgress?.({
    phase: "complete",
    format: "json",
    ...(finishReason && { finishReason }),
    outputCharacters: content.length,
  });
  return { content, toolCalls, ...(usage && { usage }), ...(earlyEnd && { earlyEnd }) };
}

/**
 * Returns a list of one or none, so that flatMap drops other blocks and calls without a usable id
 * or name.
 */
function toolCallOf({ type, id, name, input }: Record<string, unknown>): ToolCallUse[] {
  if (type !== "tool_use" || !isText(id) || !isText(name)) return [];
  // An input that arrives as text goes through readArguments; an object is taken as it is, and
  // anything else becomes an empty input.
  return [{ id, name, ...(isText(input) ? readArguments(input) : { input: isRecord(input) ? input : {} }) }];
}

/**
 * Blocks of " a ", blank text and "b" give "a" and "b" with an empty line between them; blank
 * blocks leave no gap.
 */
function textOf(blocks: Record<string, unknown>[]): string {
  return blocks
    .flatMap(({ type, text }) => (type === "text" && isText(text) ? [text.trim()] : []))
    .filter(Boolean)
    .join("\n\n");
}
