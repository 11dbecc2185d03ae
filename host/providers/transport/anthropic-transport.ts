import type { ToolCallUse } from "../../../shared/agent/tool-records.ts";
import type { ProviderConfig } from "../../../shared/providers/provider-settings.ts";
import { isRecord, isText } from "../../../shared/rules.ts";
import { applyAnthropicAuthHeaders } from "../settings/provider-headers.ts";
import { answerPlaceholders } from "../wire/answer-text.ts";
import { buildAnthropicRequestBody } from "../wire/formats/anthropic-format.ts";
import { formatProviderRequest } from "../wire/formats/format-request.ts";
import { providerAddress } from "../wire/provider-address.ts";
import type { RequestAssembly } from "../wire/provider-items.ts";
import type { ModelCallOptions, ModelCallResult } from "./call-options.ts";
import { inspectProviderFetch } from "./http/fetch-inspection.ts";
import { httpErrorDetail, requestFailure } from "./http/http-failure.ts";
import {
  abortableDelay,
  ROUTE_RETRY_DELAYS_MS,
  requestSignal,
  UNSTREAMED_REQUEST_TIMEOUT_MS,
} from "./http/request-time.ts";
import { normalizeAnthropicUsage } from "./token-usage.ts";
import { assertUsableAnswer, earlyEndOf } from "./usable-answer.ts";

/** Makes one Anthropic Messages call, whose answer is not streamed. */
export async function requestAnthropic(
  provider: ProviderConfig,
  { instructions, items }: RequestAssembly,
  options: ModelCallOptions = {},
): Promise<ModelCallResult> {
  const { streamObserver, toolDefinitions, forceToolName, maxOutputTokens = 700 } = options;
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
  const response = await postUntilRouted(provider, JSON.stringify(body), options);
  const json: unknown = await response.json();
  const answer = isRecord(json) ? json : {};
  if (answer.type === "error" || answer.error) {
    throw new Error(`Provider response failed: ${httpErrorDetail(JSON.stringify(answer))}`);
  }
  const blocks = Array.isArray(answer.content) ? answer.content.filter(isRecord) : [];
  const toolCalls = blocks.flatMap(toolCallOf);
  const finishReason = isText(answer.stop_reason) ? answer.stop_reason : undefined;
  const earlyEnd = earlyEndOf({ finishReason });
  // The server closes the arguments of a call that it cut, so they look whole.
  const cutCall = earlyEnd && blocks.at(-1)?.type === "tool_use" ? toolCalls.at(-1) : undefined;
  const toolArguments = toolCalls.map((call) => (call === cutCall ? "" : "{}"));
  assertUsableAnswer({ finishReason, content: textOf(blocks), refusal: "", toolArguments });
  if (cutCall) Object.assign(cutCall, { input: {}, unreadable: "output_limit" } satisfies Partial<ToolCallUse>);
  const content = textOf(blocks) || answerPlaceholders[toolCalls.length > 0 ? "toolUse" : "noAnthropicText"];
  const usage = normalizeAnthropicUsage(answer.usage);
  streamObserver?.onResponseProgress?.({
    phase: "complete",
    format: "json",
    ...(finishReason && { finishReason }),
    outputCharacters: content.length,
  });
  return { content, toolCalls, ...(usage && { usage }), ...(earlyEnd && { earlyEnd }) };
}

/** The gateway can pick a channel that refuses the form of the request; the next attempt may reach another one. */
async function postUntilRouted(provider: ProviderConfig, body: string, options: ModelCallOptions): Promise<Response> {
  const { retryDelaysMs = ROUTE_RETRY_DELAYS_MS, abortSignal, streamObserver } = options;
  const { timeoutMs = UNSTREAMED_REQUEST_TIMEOUT_MS } = options;
  const headers = applyAnthropicAuthHeaders({ "content-type": "application/json" }, provider);
  const address = providerAddress(provider.baseUrl, "/v1/messages");
  for (let attempt = 0; ; attempt += 1) {
    const request = { method: "POST", headers, body, signal: requestSignal({ abortSignal, timeoutMs }) };
    const response = await inspectProviderFetch("anthropic", address, request);
    streamObserver?.onResponseProgress?.({ phase: "headers", format: "json", status: response.status });
    if (response.ok) return response;
    const failure = await requestFailure("Anthropic request failed", response, provider.apiKey);
    const delay = retryDelaysMs[attempt];
    const isRouteMismatch =
      provider.id === "account-velmora" && response.status === 400 && failure.message.includes("not_claude_code_shape");
    if (!isRouteMismatch || delay === undefined) throw failure;
    await abortableDelay(delay, abortSignal);
  }
}

function toolCallOf({ type, id, name, input }: Record<string, unknown>): ToolCallUse[] {
  if (type !== "tool_use" || !isText(id) || !isText(name)) return [];
  return [{ id, name, input: isRecord(input) ? input : {} }];
}

function textOf(blocks: Record<string, unknown>[]): string {
  return blocks
    .flatMap(({ type, text }) => (type === "text" && isText(text) ? [text.trim()] : []))
    .filter(Boolean)
    .join("\n\n");
}
