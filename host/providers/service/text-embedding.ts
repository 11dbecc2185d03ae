/*
 * Resolves the embedding route from the present settings, adds the key and posts the texts,
 * throwing a plain error when the route cannot serve.
 */
import { getProviderDefinition } from "../../../shared/providers/provider-definitions.ts";
import { requestOpenAICompatibleEmbeddings } from "../transport/embeddings.ts";
import type { ProviderService } from "./provider-service.ts";
import { hasOpenAIStyle, resolveRoute } from "./route-resolution.ts";

/** One vector for each text. The provider need not be enabled: binding it to embeddings is enough. */
export async function embedTexts(
  service: ProviderService,
  texts: readonly string[],
  options: { abortSignal?: AbortSignal } = {},
): Promise<number[][]> {
  // For embeddings resolveRoute puts neither the active provider nor the provider's own model in
  // place of an empty binding, so both must be bound explicitly.
  const { provider, model, missing } = resolveRoute(service.getSettings(), "embedding");
  if (!provider) throw new Error("Embedding route is not configured.");
  if (missing.length > 0) throw new Error(`Embedding route is incomplete: ${missing.join(", ")}`);
  const materialized = await service.materializeProvider(provider);
  if (!hasOpenAIStyle(provider)) {
    const { label } = getProviderDefinition(provider.kind);
    throw new Error(`Embedding route requires an OpenAI-compatible provider, got ${label}.`);
  }
  // The model goes separately, since the provider's own may be a different one.
  return requestOpenAICompatibleEmbeddings(materialized, model, texts, options);
}
