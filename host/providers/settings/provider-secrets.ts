// The keys of provider settings: in the clear in memory, sealed in every file that holds the settings.
import type { ProviderConfig, ProviderSettings } from "../../../shared/providers/provider-settings.ts";
import { isSealed, type SecretBox } from "../../core/storage/secret-box.ts";

/** The owner of the relay's token, beside the providers. */
const relay = "relay";

/** A key that cannot be opened reads as none; `sealProviderSecrets` keeps it in the file all the same. */
export function openProviderSecrets(sealed: ProviderSettings, box: SecretBox): ProviderSettings {
  return mapProviderSecrets(sealed, (secret) => openSecret(secret, box));
}

/**
 * The form for a file. `before` is what the file holds now: a key that is still the same keeps its sealed text, since
 * sealing gives another one each time. So does a key that cannot be opened, until a new one is entered: one refused
 * question for the keychain must not cost all keys. A new key that cannot be sealed is left out; one that an earlier
 * release wrote in the clear stays so until it can be.
 */
export function sealProviderSecrets(
  settings: ProviderSettings,
  before: ProviderSettings | undefined,
  box: SecretBox,
): ProviderSettings {
  const secretsBefore = before && providerSecrets(before);
  return mapProviderSecrets(settings, (secret, owner) => {
    const stored = secretsBefore?.get(owner) ?? "";
    if (isSealed(stored) && openSecret(stored, box) === secret) return stored;
    const sealed = secret && sealSecret(secret, box);
    return sealed || (stored === secret ? stored : "");
  });
}

export function hasSecretInTheClear(settings: ProviderSettings): boolean {
  return [...providerSecrets(settings).values()].some((secret) => secret && !isSealed(secret));
}

/** Empties the key of every provider that names one in a credential store. */
export function stripReferencedProviderSecrets(settings: ProviderSettings): ProviderSettings {
  return mapProviderSecrets(settings, (secret) => secret);
}

export function providerSecrets({ providers, webTools }: ProviderSettings): Map<string, string> {
  return new Map([
    ...providers.map((provider) => [ownerOf(provider), provider.apiKey] as const),
    [relay, webTools.relayToken ?? ""],
  ]);
}

/** A copy with other secrets. A provider whose key lies in a credential store has none, nor has a relay not set up. */
export function mapProviderSecrets(
  settings: ProviderSettings,
  change: (secret: string, owner: string) => string,
): ProviderSettings {
  const { relayBaseUrl, relayToken = "", enabled } = settings.webTools;
  const token = relayBaseUrl && change(relayToken, relay);
  return {
    ...settings,
    providers: settings.providers.map((provider) => ({
      ...provider,
      apiKey: provider.credentialRef ? "" : change(provider.apiKey, ownerOf(provider)),
    })),
    webTools: { relayBaseUrl, ...(token && { relayToken: token }), enabled },
  };
}

function ownerOf(provider: ProviderConfig): string {
  return `provider ${provider.id}`;
}

/** A text in the clear is answered as it is, one that this desktop cannot open as empty. */
function openSecret(secret: string, box: SecretBox): string {
  if (!isSealed(secret)) return secret;
  try {
    return box.available ? box.open(secret) : "";
  } catch {
    return "";
  }
}

/** Empty without secure storage, or when it refuses. */
function sealSecret(secret: string, box: SecretBox): string {
  try {
    return box.available ? box.seal(secret) : "";
  } catch {
    return "";
  }
}
