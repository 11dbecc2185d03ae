import type { FrozenProviderRoute } from "../../../shared/providers/frozen-provider-route.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { AUTO_COMPACT_RATIO } from "./budget-snapshot.ts";

/** Assumed of a model whose window nobody declares. */
export const FALLBACK_CONTEXT_WINDOW = 272_000;

/** The tokens that fit into a request on the route; the user's own limit wins over what the model declares. */
export function contextWindowForRoute(
  host: CorvantaBackendHost,
  route: FrozenProviderRoute | null | undefined,
): number | undefined {
  return route ? declaredContextWindow(host, route) || FALLBACK_CONTEXT_WINDOW : undefined;
}

export function declaredContextWindow(host: CorvantaBackendHost, route: FrozenProviderRoute): number | undefined {
  const { model, providerId, contextWindow } = route;
  const catalog = providerId === "account-velmora" ? host.accountModelCatalog?.entries : undefined;
  return (
    host.preferences.modelContextLimits?.[model]?.contextWindow ??
    contextWindow ??
    catalog?.find(({ id }) => id === model)?.contextWindow
  );
}

export function autoCompactRatioForModel(host: CorvantaBackendHost, model: string | null | undefined): number {
  const percent = host.preferences.modelContextLimits?.[model ?? ""]?.autoCompactPercent;
  return percent === undefined ? AUTO_COMPACT_RATIO : percent / 100;
}
