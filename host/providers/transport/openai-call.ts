// A model call to a provider of the OpenAI style, on the chat or the Responses protocol.
import type { ToolCallUse } from "../../../shared/agent/tool-records.ts";
import type { ProviderConfig } from "../../../shared/providers/provider-settings.ts";
import { isNonBlank, isRecord } from "../../../shared/rules.ts";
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
import { withoutThinking } from "../wire/written/read-reply.ts";
import type { ModelCallOptions, ModelCallResult } from "./call-options.ts";
import { callWithRetries } from "./call-retries.ts";
import { requestOpenAICompatiblePayload } from "./chat-transport.ts";
import { readArguments } from "./read-arguments.ts";
import { requestOpenAIResponsesPayload } from "./responses-transport.ts";
import type { ChatPayload } from "./streams/streamed-answer.ts";

/**
 * Makes one call of requestOpenAICompatible per attempt. The attempt runs with the options that
 * callWithRetries hands over, not with the outer ones.
 */
export function requestOpenAICompatibleWithToolRetries(
  provider: ProviderConfig,
  assembly: RequestAssembly,
  toolDefinitions: readonly ToolDefinition[],
  options: ModelCallOptions = {},
): Promise<ModelCallResult> {
  return callWithRetries(options, toolDefinitions, assembly, (attempt) =>
    requestOpenAICompatible(provider, assembly, toolDefinitions, attempt),
  );
}

/**
 * Makes a single attempt. Both protocols deliver a ChatPayload, which is why one parser serves
 * them both.
 */
export async function requestOpenAICompatible(
  provider: ProviderConfig,
  assembly: RequestAssembly,
  toolDefinitions: readonly ToolDefinition[],
  options: ModelCallOptions = {},
): Promise<ModelCallResult> {
  const { model, kind: providerKind } = provider;
  // The option can switch a provider to Responses, but it cannot switch one away whose settings
  // already call for it.
  if (shouldUseResponsesApi(provider) || options.openaiWire === "responses") {
    const payload = await requestOpenAIResponsesPayload(provider, assembly, model, toolDefinitions, options);
    return parseOpenAICompatibleToolResponse(payload);
  }
  const { maxOutputTokens, reasoningEffort, forceToolName } = options;
  // The model is passed along because earlier reasoning goes back only to the model that it came
  // from.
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

export type TextAnswer = Pick<ModelCallResult, "content" | "earlyEnd">;

/** Sends a chat that is ready to go and returns its text. */
export async function requestOpenAICompatibleWithBody(
  provider: ProviderConfig,
  body: object,
  options: ModelCallOptions = {},
): Promise<TextAnswer> {
  const payload = await requestOpenAICompatiblePayload(provider, body, options);
  const errors = extractProviderToolErrors(payload);
  // Tool errors inside an answer that was otherwise received make the call fail, so they are not
  // mistaken for text.
  if (errors.length > 0) throw new Error(`Provider tool call failed: ${errors.join(" | ")}`);
  const { earlyEnd } = payload;
  return { content: withoutThinking(extractOpenAICompatibleText(payload)), ...(earlyEnd && { earlyEnd }) };
}

/**
 * Optional parts are left out of the result when they are absent, rather than set to undefined.
 */
export function parseOpenAICompatibleToolResponse(payload: ChatPayload): ModelCallResult {
  const { usage, earlyEnd, reasoning_items: encrypted = [] } = payload;
  const message = firstMessage(payload);
  // Anything but an array counts as no calls, and entries that are not usable function calls are
  // dropped before indexes are given out.
  const calls = Array.isArray(message.tool_calls) ? message.tool_calls.filter(isFunctionCall) : [];
  // One time serves the whole answer, so the index keeps invented ids apart: two calls without ids
  // start from tc-<now>-0 and tc-<now>-1.
  const now = Date.now();
  // Only the last call can have been cut by an early end. Of three calls, unreadable arguments in
  // the third are then marked output_limit, while those in the first two remain invalid_json.
  const toolCalls = calls.map(
    ({ id, function: { name, arguments: args } }, index): ToolCallUse => ({
      id: isNonBlank(id) ? id : inventToolCallId(`tc-${now}-${index}`),
      name,
      ...readArguments(args, earlyEnd !== undefined && index === calls.length - 1),
    }),
  );
  // The chat reasoning is packed together with the filtered calls, so it never refers to a dropped
  // one.
  const reasoningItems = [...encrypted, ...packChatReasoning(message, calls)];
  return {
    content: textsOfContent(message.content).join(""),
    toolCalls,
    ...(usage && { usage }),
    ...(earlyEnd && { earlyEnd }),
    ...(reasoningItems.length > 0 && { reasoningItems }),
  };
}

/**
 * The shape as far as isFunctionCall has checked it. Fields typed unknown come from the provider
 * as they are and need a check before use.
 */
interface FunctionCall {
  id?: unknown;
  function: { name: string; arguments?: unknown };
  /**
   * Not read while parsing, but it travels with the call to packChatReasoning.
   */
  extra_content?: unknown;
}

function isFunctionCall(call: unknown): call is FunctionCall {
  // A missing, null or empty type counts as a function, since some servers leave it out; another
  // type, such as mcp, does not.
  if (!isRecord(call) || (call.type || "function") !== "function") return false;
  // The arguments are not checked here, because readArguments copes with any value.
  return isRecord(call.function) && isNonBlank(call.function.name);
}
