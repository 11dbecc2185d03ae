/*
 * Works out provider, model and protocol for a session's next turn and returns them as one plain
 * record. The provider comes from the settings; if it is the account, the session's model options
 * take precedence over what the settings name. Resolving can have an effect: those options may
 * store a preference on the session.
 */
import type { FrozenProviderRoute } from "../../../shared/providers/frozen-provider-route.ts";
import { getProviderDefinition } from "../../../shared/providers/provider-definitions.ts";
import type { ProviderConfig } from "../../../shared/providers/provider-settings.ts";
import { isNonBlank } from "../../../shared/rules.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { buildProviderRouteFingerprint } from "../../providers/settings/route-fingerprint.ts";
import { accountProviderId } from "../account/account-records.ts";
import { hasLanguageModel, reasoningProvider } from "./language-models.ts";
import { resolveSessionAccountModelOptions } from "./model-options.ts";

/** The route on which the session's next turn runs; null while no model can answer. */
export function resolveFrozenProviderRoute(host: CorvantaBackendHost, sessionId?: string): FrozenProviderRoute | null {
  const settings = host.providerService.getSettings();
  // Tested here because resolving the account's options throws when no language model is
  // available, whereas this function answers null.
  const provider = hasLanguageModel(host, settings) ? reasoningProvider(settings) : undefined;
  if (!provider) return null;
  // The user's own providers don't know the account's models.
  const options = provider.id === accountProviderId ? resolveSessionAccountModelOptions(host, sessionId) : {};
  // The first name that isn't blank wins: with no override, a binding of "  " and a provider model
  // of " m1 ", the route gets "m1".
  const model = [options.modelOverride, settings.modelBindings.reasoning.model, provider.model].find(isNonBlank);
  if (!model) return null;
  return {
    providerId: provider.id,
    model: model.trim(),
    requestProtocol: options.requestProtocol ?? getProviderDefinition(provider.kind).compatibleStyle,
    configurationFingerprint: buildProviderRouteFingerprint(provider),
    ...declaredFacts(provider),
  };
}

/** What the provider tells of its model, as far as it is valid. */
function declaredFacts(provider: ProviderConfig): Partial<FrozenProviderRoute> {
  const { endpointTypes, contextWindow, supportsTools, toolContractVersion } = provider;
  // A fact that fails its test leaves its key out instead of setting it to undefined. A
  // contextWindow of 0 or 1.5 is dropped, while supportsTools false is kept, because its type is
  // tested and not its truth.
  return {
    ...(endpointTypes?.length && { endpointTypes: [...endpointTypes] }),
    ...(Number.isSafeInteger(contextWindow) && contextWindow! > 0 && { contextWindow }),
    ...(typeof supportsTools === "boolean" && { supportsTools }),
    ...(isNonBlank(toolContractVersion) && { toolContractVersion: toolContractVersion.trim() }),
  };
}
