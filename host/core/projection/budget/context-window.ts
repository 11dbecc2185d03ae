/*
 * Settles how many tokens a model's context holds and at what share of it compaction starts. In
 * both, the user's preference for the model comes first, and a constant fills in when nothing is
 * set.
 */
import type { VelmoraCatalog } from "../../../../shared/account/model-catalog.ts";
import type { DesktopPreferences } from "../../../../shared/preferences/desktop-preferences.ts";
import type { FrozenProviderRoute } from "../../../../shared/providers/frozen-provider-route.ts";
import { AUTO_COMPACT_RATIO } from "./budget-snapshot.ts";

/** Assumed of a model whose window nobody declares. */
export const FALLBACK_CONTEXT_WINDOW = 272_000;

export interface ModelLimitsHost {
  readonly preferences: Pick<DesktopPreferences, "modelContextLimits">;
  readonly accountModelCatalog?: VelmoraCatalog | null;
}

/** The tokens that fit into a request on the route; the user's own limit wins over what the model declares. */
export function contextWindowForRoute(
  host: ModelLimitsHost,
  route: FrozenProviderRoute | null | undefined,
): number | undefined {
  // `||` rather than `??`, so a declared window of 0 also becomes 272,000. Without a route there
  // is no model to judge, and the result is undefined.
  return route ? declaredContextWindow(host, route) || FALLBACK_CONTEXT_WINDOW : undefined;
}

export function declaredContextWindow(host: ModelLimitsHost, route: FrozenProviderRoute): number | undefined {
  const { model, providerId, contextWindow } = route;
  // The account's catalog is consulted for its own provider only, as another provider may use the
  // same model id.
  const catalog = providerId === "account-velmora" ? host.accountModelCatalog?.entries : undefined;
  return (
    host.preferences.modelContextLimits?.[model]?.contextWindow ??
    contextWindow ??
    catalog?.find(({ id }) => id === model)?.contextWindow
  );
}

export function autoCompactRatioForModel(host: ModelLimitsHost, model: string | null | undefined): number {
  const percent = host.preferences.modelContextLimits?.[model ?? ""]?.autoCompactPercent;
  // The preference is a percentage and the result a fraction: 80 becomes 0.8.
  return percent === undefined ? AUTO_COMPACT_RATIO : percent / 100;
}
