/*
 * Puts a structured question to the model and returns its validated value, or the caller's
 * fallback, in one shape. Both outcomes carry a provider label and a fallback reason, which is
 * null when the model answered. Callers use the same origin record for requests they refuse before
 * asking.
 */
import type { AdviceFallbackReason, AdviceOrigin } from "../../../../shared/video/advice.ts";
import { StructuredProviderError } from "../../../providers/provider-errors.ts";
import type { ProviderService } from "../../../providers/service/provider-service.ts";
import type { StructuredRequestOptions } from "../../../providers/structured/structured-options.ts";

export type AdvisorModel = Pick<ProviderService, "completeStructuredPrompt">;

export const withoutModel = (fallbackReason: AdviceFallbackReason): AdviceOrigin => ({
  providerLabel: "deterministic",
  fallbackReason,
});

/** Asks once, without naming the workspace. Never rejects: a failure yields the fallback and its reason. */
export async function askAdvisor<Advice extends object>(
  model: AdvisorModel,
  prompt: string,
  options: StructuredRequestOptions<Advice>,
  fallback: Advice,
): Promise<Advice & AdviceOrigin> {
  try {
    // The empty list of delays follows the caller's options, so it overrides any delays among
    // them.
    const { value, providerLabel } = await model.completeStructuredPrompt(prompt, "", {
      ...options,
      retryDelaysMs: [],
    });
    return { ...value, providerLabel, fallbackReason: null };
  } catch (error) {
    // Anything thrown that isn't an invalid response counts as the provider being unavailable.
    const isInvalid = error instanceof StructuredProviderError && error.code === "response_invalid";
    return { ...fallback, ...withoutModel(isInvalid ? "provider_invalid" : "provider_unavailable") };
  }
}
