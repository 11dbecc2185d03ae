/*
 * Turns the settings into two records: a status for display and a route for a turn to keep. Both
 * go through resolveRoute and stop at a disabled provider or a gap. The kept route goes back in
 * through resolveVisionRoute, where null is refused while undefined means the present settings.
 */
import type { FrozenProviderRoute } from "../../../shared/providers/frozen-provider-route.ts";
import type { ProviderRouteStatus } from "../../../shared/session/workbench-records.ts";
import { buildProviderRouteFingerprint } from "../settings/route-fingerprint.ts";
import { providerNotConfigured } from "./provider-completion.ts";
import type { ProviderService } from "./provider-service.ts";
import { hasOpenAIStyle, localRunbook, resolveRoute } from "./route-resolution.ts";

/** How model calls would fare, by the settings alone: nothing is sent. */
export function testActiveRoute(service: ProviderService, _developerSettings?: unknown): ProviderRouteStatus {
  const settings = service.getSettings();
  const reasoning = resolveRoute(settings, "reasoning");
  const vision = resolveRoute(settings, "vision");
  const { provider } = reasoning;
  // The reasoning provider alone decides this case. Having none chosen counts as healthy, unlike a
  // chosen one with gaps.
  if (!provider?.enabled) {
    return {
      routeLabel: localRunbook,
      reasoningRouteLabel: localRunbook,
      visionRouteLabel: localRunbook,
      mode: "fallback",
      summary: providerNotConfigured,
      healthy: true,
      reason: "provider_not_selected",
    };
  }
  const labels = {
    routeLabel: `${provider.name} dual route`,
    reasoningRouteLabel: reasoning.providerLabel,
    visionRouteLabel: vision.providerLabel,
  };
  // One gap on either route turns the whole status to fallback: a complete reasoning route with an
  // incomplete vision route gives healthy false, though both labels still name their providers.
  if (reasoning.missing.length > 0 || vision.missing.length > 0) {
    return {
      ...labels,
      mode: "fallback",
      summary: providerNotConfigured,
      healthy: false,
      reason: "provider_incomplete",
    };
  }
  const summary = `${reasoning.providerLabel} is ready for reasoning. ${vision.providerLabel} is ready for image understanding.`;
  return { ...labels, mode: "provider", summary, healthy: true, reason: "live" };
}

/** The route on which a turn will show images to a model; null when there is none now. */
export function captureVisionRoute(service: ProviderService): FrozenProviderRoute | null {
  const { provider, model, missing } = resolveRoute(service.getSettings(), "vision");
  if (!provider?.enabled || missing.length > 0 || !hasOpenAIStyle(provider)) return null;
  // resolveFrozenRoute compares this fingerprint later, so a provider reconfigured in between
  // shows up as a gap.
  return {
    providerId: provider.id,
    model,
    requestProtocol: "openai",
    configurationFingerprint: buildProviderRouteFingerprint(provider),
  };
}
