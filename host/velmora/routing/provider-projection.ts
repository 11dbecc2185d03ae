import { isDeepStrictEqual } from "node:util";
import type { ModelBinding, ProviderConfig, ProviderSettings } from "../../../shared/providers/provider-settings.ts";
import { nowIso } from "../../core/clock.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { accountProviderId, type VelmoraProviderProjection } from "../account/account-records.ts";
import { velmoraSecretRef } from "../stores/velmora-credential.ts";

/** Makes the account the provider of the user's prompts, or takes it out of the provider settings. */
export async function projectVelmoraProvider(
  host: CorvantaBackendHost,
  projection: VelmoraProviderProjection | null,
): Promise<void> {
  const settings = host.providerService.getSettings();
  host.providerSettings = host.providerService.updateSettings(
    projection ? withAccount(settings, projection) : withoutAccount(settings),
  );
  host.velmoraAccountProjectionUnavailable = projection === null;
  host.providerRuntimeStatus = { ...host.providerService.testActiveRoute(), lastCheckedAt: nowIso() };
  host.refreshRoutePolicy();
  // Every start and every refresh of the models projects the account again, mostly as it already is. The route policy
  // is worked out anew whenever it is shown.
  if (!isDeepStrictEqual(host.providerSettings, settings)) host.persist();
}

function withAccount(settings: ProviderSettings, projection: VelmoraProviderProjection): ProviderSettings {
  const provider = projectedProvider(projection);
  const binding: ModelBinding = { providerId: provider.id, model: provider.model };
  const providers = [provider, ...otherProviders(settings)];
  // Whoever has turned to a model of their own may not want their threads to reach any other.
  if (servesInPlaceOfAccount(settings)) return { ...settings, providers };
  return {
    ...settings,
    activeProviderId: provider.id,
    providers,
    modelBindings: { ...settings.modelBindings, reasoning: binding, vision: { ...binding } },
  };
}

const servesInPlaceOfAccount = ({ activeProviderId, providers }: ProviderSettings): boolean =>
  providers.some(({ id, enabled }) => id === activeProviderId && id !== accountProviderId && enabled);

/** The key stays with the credential store, which is asked for it at each request. */
function projectedProvider(projection: VelmoraProviderProjection): ProviderConfig {
  return {
    id: projection.providerId,
    kind: projection.requestProtocol === "anthropic" ? "anthropic-compatible" : "openai-compatible",
    name: projection.providerName,
    baseUrl: projection.baseUrl,
    apiKey: "",
    credentialRef: velmoraSecretRef,
    model: projection.modelId,
    anthropicAuthHeader: "bearer",
    enabled: true,
  };
}

function withoutAccount(settings: ProviderSettings): ProviderSettings {
  const providers = otherProviders(settings);
  const { reasoning, vision, embedding } = settings.modelBindings;
  const { webSearch } = settings.toolBindings;
  const freed = (binding: ModelBinding): ModelBinding =>
    binding.providerId === accountProviderId ? { providerId: null, model: "" } : binding;
  return {
    ...settings,
    activeProviderId: providers.find(({ id }) => id === settings.activeProviderId)?.id ?? null,
    providers,
    modelBindings: { reasoning: freed(reasoning), vision: freed(vision), embedding: freed(embedding) },
    toolBindings: {
      webSearch: webSearch.providerId === accountProviderId ? { ...webSearch, providerId: null } : webSearch,
    },
  };
}

function otherProviders({ providers }: ProviderSettings): ProviderConfig[] {
  return providers.filter(({ id }) => id !== accountProviderId);
}
