/*
 * Sums up the active provider's settings as a short label. Without an enabled provider it names
 * the local fallback. Otherwise the provider's name is followed by a word that tells whether
 * anything needed is still blank and whether vision and embedding share the reasoning model.
 */
import {
  getActiveProvider,
  type ModelRouteKind,
  type ProviderSettings,
} from "../../shared/providers/provider-settings.ts";

/** Where prompts go, as far as the settings tell. */
export function providerRouteLabel(settings: ProviderSettings | null): string {
  const provider = settings && getActiveProvider(settings);
  if (!provider?.enabled) return "Local planner";
  // A blank binding falls back to the provider's own model: with provider model "a" and only
  // vision bound to "b", the label ends in "routed".
  const modelOf = (route: ModelRouteKind) => settings?.modelBindings[route].model.trim() || provider.model.trim();
  const reasoning = modelOf("reasoning");
  const hasKey = provider.apiKey.trim() !== "" || Boolean(provider.credentialRef);
  // A key typed in or a reference to a stored one will do, but the address and a reasoning model
  // must be there too. Values of nothing but spaces count as blank.
  if (!hasKey || provider.baseUrl.trim() === "" || reasoning === "") return `${provider.name} staged`;
  const isRouted = modelOf("vision") !== reasoning || modelOf("embedding") !== reasoning;
  return `${provider.name} ${isRouted ? "routed" : "live"}`;
}
