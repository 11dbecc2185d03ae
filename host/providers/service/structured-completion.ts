/*
 * Gets one validated JSON value out of a model, with or without images. Both entry points check
 * the options, settle the route, refuse a disabled or incomplete one, fetch the key and hand a
 * request function to completeWithRepair. That function sends the prompt, validates the answer and
 * may ask once more with a repair prompt. Failures reach the caller as thrown errors, not as a
 * fallback value.
 */
import { isFrozenProviderRoute } from "../../../shared/providers/frozen-provider-route.ts";
import { StructuredProviderError } from "../provider-errors.ts";
import { type StructuredResponseShape, validateSingleJsonWithMetadata } from "../structured/json-document.ts";
import { buildStructuredRepairPrompt, withStructuredDiagnostics } from "../structured/repair.ts";
import { type StructuredRequestOptions, validateStructuredOptions } from "../structured/structured-options.ts";
import { requestStructuredProviderWithRetries, type StructuredAnswer } from "../structured/structured-request.ts";
import { loadStructuredVisionImages, type VisionAttachment } from "../structured/vision-images.ts";
import type { ProviderService } from "./provider-service.ts";
import { hasOpenAIStyle, resolveFrozenRoute, resolveRoute, resolveVisionRoute } from "./route-resolution.ts";

export interface StructuredCompletion<Value = unknown> {
  /** As the caller's validator gave it. */
  value: Value;
  providerLabel: string;
  repairCount: 0 | 1;
  /**
   * Size of the answer that was accepted; after a repair, the first answer is not counted in.
   */
  rawResponseBytes: number;
  responseShape: StructuredResponseShape;
}

/** Asks the reasoning model for one JSON document that the caller's validator accepts. */
export async function completeStructuredPrompt<Value>(
  service: ProviderService,
  prompt: string,
  workspacePath: string | null | undefined,
  options: StructuredRequestOptions<Value>,
): Promise<StructuredCompletion<Value>> {
  validateStructuredOptions(options);
  // A copy, since the caller may change its route while the request is under way.
  const frozenRoute = options.frozenRoute && { ...options.frozenRoute };
  // A null or undefined route passes by here and the present settings decide. The vision variant
  // differs: there null is an error.
  if (frozenRoute && !isFrozenProviderRoute(frozenRoute)) {
    throw new StructuredProviderError("provider_incomplete", "Frozen provider route is invalid.");
  }
  const settings = service.getSettings();
  const { provider, model, providerLabel, missing } = frozenRoute
    ? resolveFrozenRoute(settings, "reasoning", frozenRoute)
    : resolveRoute(settings, "reasoning");
  // Tested before the gaps, because a route without a provider also lists "Provider" as missing
  // and would otherwise be reported as incomplete.
  if (!provider?.enabled) {
    throw new StructuredProviderError("provider_not_configured", "Structured provider route is not configured.");
  }
  if (missing.length > 0) {
    const gaps = `Structured provider route is incomplete: ${missing.join(", ")}`;
    throw new StructuredProviderError("provider_incomplete", gaps);
  }
  // The route's model replaces the provider's own: with a frozen "m1" and a provider now set to
  // "m2", the request asks for "m1".
  const routed = { ...(await service.materializeProvider(provider)), model };
  const request = { ...options, frozenRoute };
  return completeWithRepair(prompt, options, providerLabel, (text) =>
    requestStructuredProviderWithRetries(routed, text, workspacePath, request),
  );
}

/** The same with images, on the vision route. */
export async function completeStructuredVisionPrompt<Value>(
  service: ProviderService,
  prompt: string,
  workspacePath: string | null | undefined,
  attachments: readonly VisionAttachment[],
  options: StructuredRequestOptions<Value>,
): Promise<StructuredCompletion<Value>> {
  validateStructuredOptions(options);
  const route = resolveVisionRoute(service.getSettings(), options.frozenRoute);
  const { provider, model, providerLabel, missing } = route;
  if (!provider?.enabled) {
    throw new StructuredProviderError("provider_not_configured", "Structured vision provider route is not configured.");
  }
  if (missing.length > 0 || !hasOpenAIStyle(provider)) {
    throw new StructuredProviderError(
      "provider_incomplete",
      "Structured vision requires an OpenAI-compatible provider route.",
    );
  }
  // Loaded once, ahead of the key, so unreadable images end the call before a credential is looked
  // up. A repair request sends the same images again.
  const images = await loadStructuredVisionImages(attachments, options.abortSignal);
  const routed = { ...(await service.materializeProvider(provider)), model };
  return completeWithRepair(prompt, options, providerLabel, (text) =>
    requestStructuredProviderWithRetries(routed, text, workspacePath, options, images),
  );
}

/**
 * At most two rounds of asking. A failure of the first request lies outside the try and is passed
 * on without a repair.
 */
async function completeWithRepair<Value>(
  prompt: string,
  { validate }: StructuredRequestOptions<Value>,
  providerLabel: string,
  ask: (prompt: string) => Promise<StructuredAnswer>,
): Promise<StructuredCompletion<Value>> {
  const accept = ({ text, rawResponseBytes }: StructuredAnswer, repairCount: 0 | 1): StructuredCompletion<Value> => {
    const diagnostics = { responseBytes: rawResponseBytes, repairCount };
    const { value, responseShape } = validateSingleJsonWithMetadata(text, validate, diagnostics);
    return { value, providerLabel, repairCount, rawResponseBytes, responseShape };
  };
  const answer = await ask(prompt);
  try {
    return accept(answer, 0);
  } catch (error) {
    // Only an answer that came but did not validate is worth a repair; other errors go on
    // unchanged.
    if (!(error instanceof StructuredProviderError && error.code === "response_invalid")) throw error;
    const { responseShape, responseBytes } = error;
    // When the repair request itself fails, its error carries the shape and size of the first
    // answer, the only one received.
    const repaired = await ask(buildStructuredRepairPrompt(prompt, answer.text, error)).catch((failure) => {
      throw withStructuredDiagnostics(failure, { responseShape, responseBytes, repairCount: 1 });
    });
    // Runs inside the catch block, so a second invalid answer throws to the caller instead of
    // starting another repair.
    return accept(repaired, 1);
  }
}
