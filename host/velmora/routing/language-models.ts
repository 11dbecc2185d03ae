import {
  getActiveProvider,
  type ProviderConfig,
  type ProviderSettings,
} from "../../../shared/providers/provider-settings.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";

/** False while the account has no language model and the user has named no provider in its place. */
export function hasLanguageModel(host: CorvantaBackendHost, settings: ProviderSettings): boolean {
  const isMediaOnly = host.accountModelCatalog !== null && host.accountDefaultModelPreference === null;
  if (!host.velmoraAccountProjectionUnavailable && !isMediaOnly) return true;
  return Boolean(settings.modelBindings.reasoning.providerId || settings.activeProviderId);
}

/** The provider settings as they are now; fails while they lead to no language model. */
export function readRoutableSettings(host: CorvantaBackendHost): ProviderSettings {
  const settings = host.providerService.getSettings();
  if (!hasLanguageModel(host, settings)) throw new Error("velmora_llm_unavailable");
  return settings;
}

export function assertVelmoraLlmRoute(host: CorvantaBackendHost): void {
  readRoutableSettings(host);
}

/** The provider that answers prompts. */
export function reasoningProvider(settings: ProviderSettings): ProviderConfig | undefined {
  const { providers, modelBindings } = settings;
  return (
    providers.find(({ id }) => id === modelBindings.reasoning.providerId) ??
    getActiveProvider(settings) ??
    providers.find(({ enabled }) => enabled)
  );
}
