import {
  getActiveProvider,
  type ModelRouteKind,
  type ProviderConfig,
  type ProviderSettings,
} from "../../../shared/providers/provider-settings.ts";
import { validateProviderReadiness } from "./provider-readiness.ts";

export interface ProviderRouteDescription {
  label: string;
  detail: string;
  configured: boolean;
}

/** The short description that the workbench shows among its signals. */
export function describeProviderRoute(settings: ProviderSettings): ProviderRouteDescription {
  const active = getActiveProvider(settings);
  if (!active) return { label: "Local runbook", detail: "No model provider configured yet.", configured: false };

  const bound = (kind: ModelRouteKind) =>
    settings.providers.find((provider) => provider.id === settings.modelBindings[kind].providerId);
  const routeLabel = (kind: ModelRouteKind, provider: ProviderConfig) =>
    `${provider.name}:${settings.modelBindings[kind].model || provider.model}`;

  const reasoning = bound("reasoning") ?? active;
  const vision = bound("vision") ?? reasoning;
  const embedding = bound("embedding");
  return {
    label: `${active.name} routed`,
    detail: [
      `Reasoning ${routeLabel("reasoning", reasoning)}`,
      `Vision ${routeLabel("vision", vision)}`,
      embedding ? `Embedding ${routeLabel("embedding", embedding)}` : "Embedding pending",
    ].join(" | "),
    configured: validateProviderReadiness(active).length === 0,
  };
}
