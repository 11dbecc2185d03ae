// A model call to a provider of the OpenAI style, on the chat or the Responses protocol.

import { setTimeout as wait } from "node:timers/promises";
import type { ToolCallUse } from "../../../shared/agent/tool-records.ts";
import type { ProviderConfig } from "../../../shared/providers/provider-settings.ts";
import { isNonBlank, isRecord } from "../../../shared/rules.ts";
import { isTransientModelFailure } from "../transient-failure.ts";
import {
  extractOpenAICompatibleText,
  extractProviderToolErrors,
  firstMessage,
  textsOfContent,
} from "../wire/chat-answer.ts";
import { buildChatRequestBody } from "../wire/formats/chat-format.ts";
import { packChatReasoning } from "../wire/formats/chat-reasoning.ts";
import { formatProviderRequest } from "../wire/formats/format-request.ts";
import { shouldUseResponsesApi } from "../wire/provider-address.ts";
import type { RequestAssembly, ToolDefinition } from "../wire/provider-items.ts";
import { inventToolCallId } from "../wire/tool-call-ids.ts";
import type { ModelCallOptions, ModelCallResult } from "./call-options.ts";
import { requestOpenAICompatiblePayload } from "./chat-transport.ts";
import { ROUTE_RETRY_DELAYS_MS } from "./http/request-time.ts";
import { parseRecord } from "./parse-record.ts";
import { requestOpenAIResponsesPayload } from "./responses-transport.ts";
import type { ProviderStreamObserver } from "./streams/stream-observer.ts";
import type { ChatPayload } from "./streams/streamed-answer.ts";

/** Makes the call again after a transient failure, as long as nothing of the answer was shown. */
export async function requestOpenAICompatibleWithToolRetries(
  provider: ProviderConfig,
  assembly: RequestAssembly,
  toolDefinitions: readonly ToolDefinition[],
  options: ModelCallOptions = {},
): Promise<ModelCallResult> {
  const { retryDelaysMs = ROUTE_RETRY_DELAYS_MS, abortSignal } = options;
  let hasDelivered = false;
  const streamObserver = noteDeliveries(options.streamObserver, () => {
    hasDelivered = true;
  });
  for (let attempt = 0; ; attempt += 1) {
    try {
      return await requestOpenAICompatible(provider, assembly, toolDefinitions, { ...options, streamObserver });
    } catch (failure) {
      const delay = retryDelaysMs[attempt];
      if (delay === undefined || !isTransientModelFailure(failure, { abortSignal, hasDelivered })) throw failure;
      await wait(delay);
    }
  }
}

export async function requestOpenAICompatible(
  provider: ProviderConfig,
  assembly: RequestAssembly,
  toolDefinitions: readonly ToolDefinition[],
  options: ModelCallOptions = {},
): Promise<ModelCallResult> {
  const { model, kind: providerKind } = provider;
  if (shouldUseResponsesApi(provider) || options.openaiWire === "responses") {
    const payload = await requestOpenAIResponsesPayload(provider, assembly, model, toolDefinitions, options);
    return parseOpenAICompatibleToolResponse(payload);
  }
  const { maxOutputTokens, reasoningEffort, forceToolName } = options;
  const { messages } = formatProviderRequest("chat", assembly.instructions, assembly.items, model);
  const body = buildChatRequestBody({
    model,
    messages,
    maxOutputTokens,
    reasoningEffort,
    providerKind,
    toolDefinitions,
    forceToolName,
    stream: true,
  });
  return parseOpenAICompatibleToolResponse(await requestOpenAICompatiblePayload(provider, body, options));
}

/** Sends a chat that is ready to go and returns its text. */
export async function requestOpenAICompatibleWithBody(
  provider: ProviderConfig,
  body: object,
  options: ModelCallOptions = {},
): Promise<string> {
  const payload = await requestOpenAICompatiblePayload(provider, body, options);
  const errors = extractProviderToolErrors(payload);
  if (errors.length > 0) throw new Error(`Provider tool call failed: ${errors.join(" | ")}`);
  return extractOpenAICompatibleText(payload);
}

export function parseOpenAICompatibleToolResponse(payload: ChatPayload): ModelCallResult {
  const { usage, reasoning_items: encrypted = [] } = payload;
  const { content, tool_calls, reasoning_content } = firstMessage(payload);
  const now = Date.now();
  const toolCalls = Array.isArray(tool_calls)
    ? tool_calls.flatMap((call, index) => toolCallOf(call, `tc-${now}-${index}`))
    : [];
  const isWantedBack = toolCalls.length > 0 && isNonBlank(reasoning_content);
  const reasoningItems = isWantedBack ? [packChatReasoning(reasoning_content)] : encrypted;
  return {
    content: textsOfContent(content).join(""),
    toolCalls,
    ...(usage && { usage }),
    ...(reasoningItems.length > 0 && { reasoningItems }),
  };
}

function toolCallOf(call: unknown, idStem: string): ToolCallUse[] {
  if (!isRecord(call) || (call.type || "function") !== "function" || !isRecord(call.function)) return [];
  const { name, arguments: args } = call.function;
  if (!isNonBlank(name)) return [];
  const id = isNonBlank(call.id) ? call.id : inventToolCallId(idStem);
  return [{ id, name, input: isRecord(args) ? args : (parseRecord(String(args)) ?? {}) }];
}

function noteDeliveries(
  observer: ProviderStreamObserver | undefined,
  note: () => void,
): ProviderStreamObserver | undefined {
  const noting = <Piece>(handOn: ((piece: Piece) => void) | undefined) =>
    handOn &&
    ((piece: Piece) => {
      note();
      handOn.call(observer, piece);
    });
  return (
    observer && {
      onTextDelta: noting(observer.onTextDelta),
      onReasoningDelta: noting(observer.onReasoningDelta),
      onToolArgsDelta: noting(observer.onToolArgsDelta),
      onResponseProgress: (progress) => observer.onResponseProgress?.(progress),
    }
  );
}
