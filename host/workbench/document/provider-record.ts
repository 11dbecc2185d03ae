import type { ProviderSettings } from "../../../shared/providers/provider-settings.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { sealProviderSecrets } from "../../providers/settings/provider-secrets.ts";

/** The provider settings as the document last held them, and what they were sealed from. */
export interface SealedProviderSettings {
  settings: ProviderSettings | null;
  sealed: ProviderSettings;
}

/** Sealing asks the desktop's secure storage, so it is done once for each state of the settings. */
export function sealedProviderSettings(host: CorvantaBackendHost): ProviderSettings {
  const { providerSettings: settings, sealedProviderRecord: last } = host;
  if (last?.settings === settings) return last.sealed;
  const sealed = sealProviderSecrets(settings, last?.sealed, host.secretBox);
  host.sealedProviderRecord = { settings, sealed };
  return sealed;
}
