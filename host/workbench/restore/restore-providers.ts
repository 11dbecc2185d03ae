import type { ProviderSettings } from "../../../shared/providers/provider-settings.ts";
import { isRecord } from "../../../shared/rules.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { openProviderSecrets } from "../../providers/settings/provider-secrets.ts";
import {
  createDefaultProviderSettings,
  normalizeProviderSettings,
} from "../../providers/settings/provider-settings.ts";
import { isPristineAnthropicDefault } from "../defaults/legacy-seed.ts";

/** Only settings that a document holds are written: a start without them must not replace what the providers' own file has. */
export function restoreProviderSettings(host: CorvantaBackendHost, stored: unknown): void {
  const sealed = validSettings(stored);
  host.sealedProviderRecord = sealed && { settings: null, sealed };
  if (sealed) {
    // Tests the sealed settings, so that a key that can't be decrypted right now still counts as set.
    const isUntouched = isPristineAnthropicDefault(sealed);
    const settings = isUntouched ? createDefaultProviderSettings() : openProviderSecrets(sealed, host.secretBox);
    try {
      host.providerSettings = host.providerService.updateSettings(settings);
      return;
    } catch (error) {
      console.warn("The providers' own file could not be brought up to date.", error);
    }
  }
  host.providerSettings = host.providerService.getSettings();
}

function validSettings(stored: unknown): ProviderSettings | null {
  if (!isRecord(stored)) return null;
  try {
    return normalizeProviderSettings(stored);
  } catch {
    console.warn("The stored workbench held provider settings that are not valid; the providers' own file counts.");
    return null;
  }
}
