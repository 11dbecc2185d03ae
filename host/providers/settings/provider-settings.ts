import { getProviderDefinition, PROVIDER_DEFINITIONS } from "../../../shared/providers/provider-definitions.ts";
import type {
  ModelBinding,
  ModelRouteKind,
  ProviderConfig,
  ProviderSettings,
  WebSearchToolBinding,
  WebToolSettings,
} from "../../../shared/providers/provider-settings.ts";
import { isNonBlank, isRecord, isText } from "../../../shared/rules.ts";
import { completeAddress, splitLogin } from "../wire/provider-address.ts";

/** The kinds that work once a key is in. Those whose default address is only a marker are left to the user. */
const DEFAULT_SEED_KINDS = [
  "anthropic",
  "openrouter",
  "xai",
  "deepseek",
  "qwen",
  "kimi",
  "glm",
  "openai-codex",
  "openai-compatible",
  "anthropic-compatible",
] as const;

export function createDefaultProviderSettings(): ProviderSettings {
  const unbound = (): ModelBinding => ({ providerId: null, model: "" });
  return {
    activeProviderId: null,
    providers: DEFAULT_SEED_KINDS.map((kind) => {
      const { label, defaultBaseUrl, defaultModel } = PROVIDER_DEFINITIONS[kind];
      return {
        id: `provider-${kind}`,
        kind,
        name: label,
        baseUrl: defaultBaseUrl,
        apiKey: "",
        model: defaultModel,
        enabled: false,
      };
    }),
    modelBindings: { reasoning: unbound(), vision: unbound(), embedding: unbound() },
    toolBindings: { webSearch: { providerId: null, backend: "zai-web-tools", enabled: true } },
    webTools: createDefaultWebTools(),
  };
}

/** Brings what a file or the page holds into the one valid form; fails when a text of it is something else. */
export function normalizeProviderSettings(input: unknown): ProviderSettings {
  const given = isRecord(input) ? input : {};
  const providers = withSeededProviders(given.providers).map(normalizeProviderConfig);
  const firstEnabled = providers.find((provider) => provider.enabled);
  const activeProviderId =
    given.activeProviderId === null
      ? null
      : (findProvider(providers, given.activeProviderId)?.id ?? firstEnabled?.id ?? null);
  const preferred = findProvider(providers, activeProviderId) ?? firstEnabled ?? providers[0];
  return {
    activeProviderId,
    providers,
    modelBindings: normalizeProviderModelBindings(given.modelBindings, providers, preferred),
    toolBindings: normalizeProviderToolBindings(given.toolBindings, providers, preferred),
    webTools: normalizeWebToolSettings(given.webTools),
  };
}

export function normalizeProviderConfig(provider: unknown): ProviderConfig {
  if (!isRecord(provider)) throw new TypeError("A provider must be a record.");
  const { credentialRef, ...given } = provider as unknown as ProviderConfig;
  const definition = getProviderDefinition(given.kind);
  const { address, login } = splitLogin(completeAddress(trimmed(given.baseUrl, "baseUrl")));
  return {
    ...given,
    name: trimmed(given.name, "name") || definition.label,
    baseUrl: address || definition.defaultBaseUrl,
    // Both go in the same header, and only here a password is kept as a secret.
    apiKey: login || trimmed(given.apiKey, "apiKey"),
    model: trimmed(given.model, "model") || definition.defaultModel,
    anthropicAuthHeader: given.anthropicAuthHeader === "bearer" ? "bearer" : "x-api-key",
    ...(isNonBlank(credentialRef) && { credentialRef: credentialRef.trim() }),
  };
}

/** A seeded provider that was removed comes back at the end, unless there is another one of its kind. */
function withSeededProviders(given: unknown): unknown[] {
  const defaults = createDefaultProviderSettings().providers;
  if (!Array.isArray(given) || given.length === 0) return defaults;
  const isGiven = (seed: ProviderConfig) =>
    given.some((provider) => provider?.id === seed.id || provider?.kind === seed.kind);
  return [...given, ...defaults.filter((seed) => !isGiven(seed))];
}

function normalizeProviderModelBindings(
  input: unknown,
  providers: ProviderConfig[],
  preferred: ProviderConfig | undefined,
): Record<ModelRouteKind, ModelBinding> {
  const given = isRecord(input) ? input : {};
  const normalize = (kind: ModelRouteKind): ModelBinding => {
    const binding = isRecord(given[kind]) ? given[kind] : {};
    const model = binding.model === undefined ? "" : trimmed(binding.model, "model");
    if (binding.providerId === null) return { providerId: null, model };
    const named = findProvider(providers, binding.providerId);
    if (kind === "embedding") return { providerId: named?.id ?? null, model };
    const provider = named ?? preferred;
    return { providerId: provider?.id ?? null, model: normalizeBindingModel(model, kind, provider) };
  };
  return { reasoning: normalize("reasoning"), vision: normalize("vision"), embedding: normalize("embedding") };
}

function normalizeBindingModel(model: string, kind: "reasoning" | "vision", provider?: ProviderConfig): string {
  if (model || !provider) return model;
  if (provider.kind === "glm") return kind === "reasoning" ? "glm-5.1" : "glm-4.5v";
  return provider.model;
}

function normalizeProviderToolBindings(
  input: unknown,
  providers: ProviderConfig[],
  preferred: ProviderConfig | undefined,
): { webSearch: WebSearchToolBinding } {
  const binding = isRecord(input) && isRecord(input.webSearch) ? input.webSearch : {};
  return {
    webSearch: {
      providerId: (findProvider(providers, binding.providerId) ?? preferred)?.id ?? null,
      backend: "zai-web-tools",
      enabled: typeof binding.enabled === "boolean" ? binding.enabled : true,
    },
  };
}

function normalizeWebToolSettings(input: unknown): WebToolSettings {
  if (!isRecord(input) || !isNonBlank(input.relayBaseUrl)) return createDefaultWebTools();
  return {
    relayBaseUrl: input.relayBaseUrl.trim(),
    ...(isNonBlank(input.relayToken) && { relayToken: input.relayToken.trim() }),
    enabled: input.enabled === true,
  };
}

/** The user sets the relay up: nothing is built in. */
function createDefaultWebTools(): WebToolSettings {
  return { relayBaseUrl: "", enabled: true };
}

function findProvider(providers: ProviderConfig[], id: unknown): ProviderConfig | undefined {
  return providers.find((provider) => provider.id === id);
}

function trimmed(value: unknown, member: string): string {
  if (!isText(value)) throw new TypeError(`The ${member} of a provider must be a text.`);
  return value.trim();
}
