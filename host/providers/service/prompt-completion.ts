/*
 * Resolves a route, assembles the request, sends it in the provider's protocol and wraps what
 * comes back in a ProviderCompletion. A route that isn't ready is answered before anything is
 * sent; from the check of the options on, whatever is thrown becomes a fallback with the key kept
 * out of its texts. The call itself goes through the service's modelLimits, which may run it again
 * without tools or pictures. For that the observer of the stream and the retry share one flag,
 * which tells whether the user has already seen a part of an answer.
 */
import type { Language } from "../../../shared/preferences/desktop-preferences.ts";
import { type FrozenProviderRoute, isFrozenProviderRoute } from "../../../shared/providers/frozen-provider-route.ts";
import { getProviderDefinition, type ProviderStyle } from "../../../shared/providers/provider-definitions.ts";
import { buildFallbackContent, failureOfCall, validateProviderRequestOptions } from "../provider-errors.ts";
import { tooLongRequest } from "../too-long-request.ts";
import { requestAnthropic } from "../transport/anthropic-transport.ts";
import type { ModelCallOptions, ModelCallResult } from "../transport/call-options.ts";
import { noteDeliveries } from "../transport/call-retries.ts";
import { failureMessage } from "../transport/http/http-failure.ts";
import { requestOpenAICompatibleWithToolRetries } from "../transport/openai-call.ts";
import { sanitizeProviderContent } from "../wire/answer-text.ts";
import {
  buildRequestAssembly,
  type RequestContents,
  type RequestPromptContext,
} from "../wire/assembly/request-assembly.ts";
import { hasImages, type OfferedRequest } from "./model-limits.ts";
import { type ProviderCompletion, providerNotConfigured } from "./provider-completion.ts";
import type { ProviderService } from "./provider-service.ts";
import { localRunbook, resolveFrozenRoute, resolveRoute } from "./route-resolution.ts";

export interface PromptRequestOptions extends ModelCallOptions, RequestContents {
  /** Where it is given, neither the settings nor the next two members change the route. */
  frozenRoute?: FrozenProviderRoute | null;
  /**
   * A blank one counts as none, and the model of the settings is used.
   */
  modelOverride?: string;
  requestProtocol?: ProviderStyle;
  /** Of the text that tells the user of a failure. */
  language?: Language;
}

/** One call to the reasoning model. It never fails: what went wrong is in the completion. */
export async function completePrompt(
  service: ProviderService,
  prompt: string,
  workspacePath: string | null | undefined,
  _developerSettings?: unknown,
  context?: RequestPromptContext | null,
  options: PromptRequestOptions = {},
): Promise<ProviderCompletion> {
  const { frozenRoute, modelOverride } = options;
  // Checked before the route is resolved, because a damaged frozen route must not fall back to the
  // settings and quietly ask another model.
  if (frozenRoute && !isFrozenProviderRoute(frozenRoute)) return notConfigured(localRunbook, "provider_incomplete");
  const settings = service.getSettings();
  const { provider, model, providerLabel, missing } = frozenRoute
    ? resolveFrozenRoute(settings, "reasoning", frozenRoute)
    : resolveRoute(settings, "reasoning", modelOverride);
  if (!provider?.enabled) return notConfigured(localRunbook, "provider_not_selected");
  if (missing.length > 0) return notConfigured(providerLabel, "provider_incomplete");

  const { compatibleStyle } = getProviderDefinition(provider.kind);
  // The first one given wins: the frozen route, then the caller, then the style that belongs to
  // the provider's kind.
  const protocol = frozenRoute?.requestProtocol ?? options.requestProtocol ?? compatibleStyle;
  // Kept outside the try so that the catch can redact it. Until the provider is materialized it is
  // the key of the settings, afterwards the one that is really sent, which may come from a
  // credential reference.
  let { apiKey } = provider;
  try {
    validateProviderRequestOptions(options);
    const routed = { ...(await service.materializeProvider(provider)), model };
    apiKey = routed.apiKey;
    const assembly = buildRequestAssembly(prompt, workspacePath, context, options);
    const tools = options.toolDefinitions ?? service.toolCatalogue();
    let hasDelivered = false;
    const streamObserver = noteDeliveries(options.streamObserver, () => {
      hasDelivered = true;
    });
    // Takes its tools from the fitted request and not from the options, because a retry may have
    // emptied them. The spread of the options comes first for the same reason: `toolDefinitions`
    // has to replace theirs.
    const call = (fitted: OfferedRequest) =>
      protocol === "anthropic"
        ? requestAnthropic(routed, fitted, { ...options, streamObserver, toolDefinitions: fitted.tools })
        : requestOpenAICompatibleWithToolRetries(routed, fitted, fitted.tools, { ...options, streamObserver });
    const request = { ...assembly, tools };
    // Limits are remembered by server and model together, so that one server's refusal takes
    // nothing from a model of the same name elsewhere.
    const limited = `${routed.baseUrl} ${model}`;
    // A new prompt: the user may have turned tool calling on in the server.
    if (tools.length > 0 && !options.toolContinuation) service.modelLimits.forget(limited, "noTools");
    const { answer, limits } = await service.modelLimits.keep(limited, request, call, () => hasDelivered);
    const missedTools = limits.has("noTools") && tools.length > 0;
    // Looks only at the running turn. With five items and a currentTurnIndex of 3, a picture in
    // item 1 is left out without a word, while one in item 3 sets missedImages. Without an index
    // all items are looked at.
    const missedImages =
      limits.has("noImages") && hasImages((context?.items ?? assembly.items).slice(context?.currentTurnIndex));
    return {
      ...liveCompletion(answer, providerLabel, model),
      ...(missedImages && { missedImages }),
      ...(missedTools && { missedTools }),
    };
  } catch (error) {
    const tooLong = tooLongRequest(error);
    return {
      mode: "fallback",
      routeKind: "reasoning",
      providerLabel,
      content: buildFallbackContent(error, options.language),
      failure: failureOfCall(error, apiKey),
      errorDetail: failureMessage(error, apiKey),
      ...(tooLong && { tooLong }),
      healthy: false,
      reason: "provider_request_failed",
    };
  }
}

/**
 * Members that have nothing to tell are absent rather than undefined. Encrypted reasoning carries
 * the model's name, because it is of use only to the model that wrote it.
 */
function liveCompletion(
  { content, toolCalls, usage, earlyEnd, hasUnknownCall, reasoningItems }: ModelCallResult,
  providerLabel: string,
  model: string,
): ProviderCompletion {
  return {
    mode: toolCalls.length > 0 ? "tool_use" : "provider",
    routeKind: "reasoning",
    providerLabel,
    content: sanitizeProviderContent(content),
    ...(toolCalls.length > 0 && { toolCalls }),
    ...(usage && { usage }),
    ...(earlyEnd && { earlyEnd }),
    ...(hasUnknownCall && { hasUnknownCall }),
    ...(reasoningItems && { reasoning: { model, encryptedItems: reasoningItems } }),
    healthy: true,
    reason: "live",
  };
}

/** Having chosen no provider is a healthy state; one that is not ready is none. */
function notConfigured(
  providerLabel: string,
  reason: "provider_not_selected" | "provider_incomplete",
): ProviderCompletion {
  return {
    mode: "fallback",
    routeKind: "reasoning",
    providerLabel,
    content: providerNotConfigured,
    failure: { code: "no_model" },
    healthy: reason === "provider_not_selected",
    reason,
  };
}
