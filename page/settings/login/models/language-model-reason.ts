import type { VelmoraCapabilities } from "../../../../shared/account/account-records.ts";
import type { ProviderSettings } from "../../../../shared/providers/provider-settings.ts";
import { t } from "../texts.ts";

export const accountProviderId = "account-velmora";

/** Why the user can't chat, or null when they can. Of an account that tells nothing of its models, nothing is said. */
export function velmoraLlmUnavailableReason(
  capabilities: VelmoraCapabilities | undefined,
  hasCustomRoute: boolean,
): string | null {
  if (hasCustomRoute || !capabilities || capabilities.llm.length > 0) return null;
  const hasMedia = capabilities.image.length > 0 || capabilities.video.length > 0;
  return t(hasMedia ? "velmora.models.onlyMedia" : "velmora.models.noLanguage");
}

/** Whether prompts go to a provider of the user's own instead of the account. */
export function hasCustomRoute(settings: ProviderSettings | null): boolean {
  const route = settings?.modelBindings.reasoning.providerId ?? settings?.activeProviderId;
  return settings?.providers.some(({ id, enabled }) => id === route && enabled && id !== accountProviderId) ?? false;
}
