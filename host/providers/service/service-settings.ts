import {
  getActiveProvider,
  type ProviderConfig,
  type ProviderSettings,
} from "../../../shared/providers/provider-settings.ts";
import { describeProviderRoute, type ProviderRouteDescription } from "../settings/route-description.ts";
import { forgetRefusedMembers } from "../transport/http/accepted-request.ts";
import type { ProviderService } from "./provider-service.ts";

export function getSettings({ store }: ProviderService): ProviderSettings {
  return store.read();
}

/** When the active provider is disabled, the answer names an enabled one in its place; the file keeps what was chosen. */
export function updateSettings({ store, modelLimits }: ProviderService, settings: ProviderSettings): ProviderSettings {
  modelLimits.forgetAll();
  forgetRefusedMembers();
  const stored = store.write(settings);
  const active = getActiveProvider(stored);
  if (!active || active.enabled) return stored;
  const enabled = stored.providers.find((provider) => provider.enabled);
  return enabled ? { ...stored, activeProviderId: enabled.id } : stored;
}

export function describeRoute({ store }: ProviderService): ProviderRouteDescription {
  return describeProviderRoute(store.read());
}

/** The provider with its key, which a credential store can hold. */
export async function materializeProvider(service: ProviderService, provider: ProviderConfig): Promise<ProviderConfig> {
  if (provider.apiKey.trim() || !provider.credentialRef) return provider;
  const apiKey = (await service.credentialResolver(provider)).trim();
  if (!apiKey) throw new Error("Referenced Provider credential is unavailable.");
  return { ...provider, apiKey };
}
