// Decides which provider and model serve a request.
import { type FrozenProviderRoute, isFrozenProviderRoute } from "../../../shared/providers/frozen-provider-route.ts";
import { getProviderDefinition } from "../../../shared/providers/provider-definitions.ts";
import {
  getActiveProvider,
  type ModelRouteKind,
  type ProviderConfig,
  type ProviderSettings,
} from "../../../shared/providers/provider-settings.ts";
import { StructuredProviderError } from "../provider-errors.ts";
import { type ReadinessGap, validateProviderReadiness } from "../settings/provider-readiness.ts";
import { buildProviderRouteFingerprint } from "../settings/route-fingerprint.ts";

export interface ResolvedProviderRoute {
  routeKind: ModelRouteKind;
  /** It can be disabled: each operation decides what that means. */
  provider?: ProviderConfig;
  model: string;
  providerLabel: string;
  missing: ReadinessGap[];
}

/** The label of a route without a provider. */
export const localRunbook = "Local runbook";

/** The route that the settings bind to a kind of work; `modelOverride` asks the same provider for another model. */
export function resolveRoute(
  settings: ProviderSettings,
  routeKind: ModelRouteKind,
  modelOverride = "",
): ResolvedProviderRoute {
  const binding = settings.modelBindings[routeKind];
  const bound = settings.providers.find((provider) => provider.id === binding.providerId);
  // Vectors of another model would not fit those that are stored.
  const standIn = routeKind === "embedding" ? undefined : getActiveProvider(settings);
  const provider = bound ?? standIn;
  const ownModel = routeKind === "embedding" ? "" : (provider?.model ?? "");
  return routeTo(routeKind, provider, modelOverride.trim() || binding.model.trim() || ownModel.trim());
}

/** The route that a turn keeps. A provider that is gone or was reconfigured since is never replaced by another. */
export function resolveFrozenRoute(
  settings: ProviderSettings,
  routeKind: ModelRouteKind,
  frozen: FrozenProviderRoute,
): ResolvedProviderRoute {
  const provider = settings.providers.find(({ id }) => id === frozen.providerId);
  const route = routeTo(routeKind, provider, frozen.model.trim());
  const { configurationFingerprint } = frozen;
  if (provider && configurationFingerprint && configurationFingerprint !== buildProviderRouteFingerprint(provider)) {
    route.missing.push("Provider configuration");
  }
  return route;
}

/** Any given frozen route counts, also one that is null: the turn had no way to show images then. */
export function resolveVisionRoute(
  settings: ProviderSettings,
  frozenRoute?: FrozenProviderRoute | null,
): ResolvedProviderRoute {
  if (frozenRoute === undefined) return resolveRoute(settings, "vision");
  if (!isFrozenProviderRoute(frozenRoute)) {
    throw new StructuredProviderError("provider_incomplete", "Frozen vision provider route is invalid or unavailable.");
  }
  const route = resolveFrozenRoute(settings, "vision", frozenRoute);
  if (route.provider && !(frozenRoute.requestProtocol === "openai" && hasOpenAIStyle(route.provider))) {
    route.missing.push("OpenAI-compatible vision protocol");
  }
  return route;
}

export function hasOpenAIStyle(provider: ProviderConfig): boolean {
  return getProviderDefinition(provider.kind).compatibleStyle === "openai";
}

function routeTo(
  routeKind: ModelRouteKind,
  provider: ProviderConfig | undefined,
  model: string,
): ResolvedProviderRoute {
  if (!provider) return { routeKind, model, providerLabel: localRunbook, missing: ["Provider"] };
  const providerLabel = `${provider.name} (${model || provider.model.trim() || "model pending"})`;
  return { routeKind, provider, model, providerLabel, missing: validateProviderReadiness(provider, model) };
}
