/** How the key travels on the Anthropic protocol. */
export type AnthropicAuthHeader = "x-api-key" | "bearer";

export interface ProviderConfig {
  id: string;
  kind: string;
  name: string;
  baseUrl: string;
  /** In the clear here, sealed in files, and always empty beside a `credentialRef`. */
  apiKey: string;
  /** Names a key that a credential store holds; it is looked up when a request is made. */
  credentialRef?: string;
  model: string;
  enabled: boolean;
  anthropicAuthHeader?: AnthropicAuthHeader;
  endpointTypes?: string[];
  contextWindow?: number;
  supportsTools?: boolean;
  toolContractVersion?: string;
  /** As entered, for the day when the provider is chosen again: the bindings are those of the one in use. */
  visionModel?: string;
  embeddingModel?: string;
}

export interface ModelBinding {
  providerId: string | null;
  /** Empty for the provider's own model. */
  model: string;
}

export type ModelRouteKind = "reasoning" | "vision" | "embedding";

export interface WebSearchToolBinding {
  providerId: string | null;
  backend: "zai-web-tools";
  enabled: boolean;
}

/** The operator relay through which web searches and page fetches go when it is set up. */
export interface WebToolSettings {
  relayBaseUrl: string;
  relayToken?: string;
  enabled: boolean;
}

export interface ProviderSettings {
  activeProviderId: string | null;
  providers: ProviderConfig[];
  modelBindings: Record<ModelRouteKind, ModelBinding>;
  toolBindings: { webSearch: WebSearchToolBinding };
  webTools: WebToolSettings;
}

/** The active provider itself; an enabled one never takes the place of a missing one. */
export function getActiveProvider(settings: ProviderSettings): ProviderConfig | undefined {
  return settings.providers.find((provider) => provider.id === settings.activeProviderId);
}
