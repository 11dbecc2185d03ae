import { getProviderDefinition } from "../../../shared/providers/provider-definitions.ts";
import type { ProviderConfig } from "../../../shared/providers/provider-settings.ts";

/** What a route lacks; people read these words. */
export type ReadinessGap =
  "API key" | "Base URL" | "Model" | "Provider configuration" | "OpenAI-compatible vision protocol" | "Provider";

export function validateProviderReadiness(provider: ProviderConfig, model = provider.model): ReadinessGap[] {
  const needsKey = getProviderDefinition(provider.kind).requiresApiKey && !provider.credentialRef;
  const gaps: ReadinessGap[] = [];
  if (needsKey && !provider.apiKey.trim()) gaps.push("API key");
  if (!provider.baseUrl.trim()) gaps.push("Base URL");
  if (!model.trim()) gaps.push("Model");
  return gaps;
}
