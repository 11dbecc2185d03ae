/*
 * Converts between stored provider settings and the flat draft that the form edits. A draft is
 * read from a provider and the route bindings, turned back into a provider config after editing,
 * and then worked into the complete settings. The functions return new objects and leave their
 * arguments as they were, so they can be applied to whichever settings are current.
 */
import { getProviderDefinition, type ProviderStyle } from "../../../shared/providers/provider-definitions.ts";
import type {
  AnthropicAuthHeader,
  ModelRouteKind,
  ProviderConfig,
  ProviderSettings,
} from "../../../shared/providers/provider-settings.ts";

/** What the provider form holds. */
export interface ProviderDraft extends Record<ModelRouteKind, string> {
  protocol: ProviderStyle;
  authHeader: AnthropicAuthHeader;
  baseUrl: string;
  apiKey: string;
}

export function providerDraftOf(provider: ProviderConfig, { modelBindings }: ProviderSettings): ProviderDraft {
  // A route served by another provider gives an empty string, so that provider's model name
  // doesn't turn up in this form.
  const bound = (route: ModelRouteKind) =>
    modelBindings[route].providerId === provider.id ? modelBindings[route].model : "";
  // `??` and `||` differ here on purpose. A stored `visionModel` of "" wins over a binding to
  // "one", so the field stays empty; only a provider without the property takes the bound model.
  // For reasoning and embedding an empty binding falls through to the provider's own model.
  return {
    protocol: getProviderDefinition(provider.kind).compatibleStyle,
    authHeader: provider.anthropicAuthHeader ?? "x-api-key",
    baseUrl: provider.baseUrl,
    apiKey: provider.apiKey,
    reasoning: bound("reasoning") || provider.model,
    // The host binds the reasoning model where the user has named none, which must not stay when that changes.
    vision: provider.visionModel ?? bound("vision"),
    embedding: bound("embedding") || (provider.embeddingModel ?? ""),
  };
}

export function buildEditedProviderConfig(provider: ProviderConfig, draft: ProviderDraft): ProviderConfig {
  // Taken out before the rest is copied, so a provider switched to the OpenAI protocol has no such
  // property at all, not even an undefined one. It is put back only for the Anthropic protocol;
  // spreading `false` adds nothing.
  const { anthropicAuthHeader: _, ...carried } = provider;
  return {
    ...carried,
    kind: `${draft.protocol}-compatible`,
    enabled: true,
    baseUrl: draft.baseUrl.trim(),
    model: draft.reasoning.trim() || provider.model,
    visionModel: draft.vision.trim(),
    embeddingModel: draft.embedding.trim(),
    apiKey: draft.apiKey.trim(),
    ...(draft.protocol === "anthropic" && { anthropicAuthHeader: draft.authHeader }),
  };
}

/** The settings with the edited provider as the one that serves every route. */
export function routedThrough(
  settings: ProviderSettings,
  edited: ProviderConfig,
  draft: ProviderDraft,
): ProviderSettings {
  const providerId = edited.id;
  // All three routes move to the edited provider at once. Web search follows it too but keeps its
  // other options, and the remaining providers stay in the list unchanged.
  const binding = (route: ModelRouteKind) => ({ providerId, model: draft[route].trim() });
  return {
    activeProviderId: providerId,
    providers: settings.providers.map((provider) => (provider.id === providerId ? edited : provider)),
    modelBindings: { reasoning: binding("reasoning"), vision: binding("vision"), embedding: binding("embedding") },
    toolBindings: { webSearch: { ...settings.toolBindings.webSearch, providerId } },
    webTools: settings.webTools,
  };
}

/** The settings with the account answering again; the user's own providers stay as they were entered. */
export function routedToAccount(settings: ProviderSettings, account: ProviderConfig): ProviderSettings {
  // The account's one model serves both reasoning and vision, while embedding is left unbound.
  const binding = { providerId: account.id, model: account.model };
  // Only the account's entry is touched. A user's provider thus keeps its `visionModel`, from
  // which the form can fill the field again when that provider is next saved.
  return {
    ...settings,
    activeProviderId: account.id,
    providers: settings.providers.map((provider) =>
      provider.id === account.id ? { ...provider, enabled: true } : provider,
    ),
    modelBindings: { reasoning: binding, vision: binding, embedding: { providerId: null, model: "" } },
    toolBindings: { webSearch: { ...settings.toolBindings.webSearch, providerId: account.id } },
  };
}
