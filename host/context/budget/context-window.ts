import type { FrozenProviderRoute } from "../../../shared/providers/frozen-provider-route.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import type { TooLongRequest } from "../../providers/too-long-request.ts";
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

/** What is said of the model's window, unless the server has refused less. */
export function declaredContextWindow(host: CorvantaBackendHost, route: FrozenProviderRoute): number | undefined {
  const { model, providerId, contextWindow } = route;
  const catalog = providerId === "account-velmora" ? host.accountModelCatalog?.entries : undefined;
  const declared =
    host.preferences.modelContextLimits?.[model]?.contextWindow ??
    contextWindow ??
    catalog?.find(({ id }) => id === model)?.contextWindow;
  const proven = host.provenContextWindows.get(routeKey(route));
  return proven ? Math.min(proven.tokens, declared || FALLBACK_CONTEXT_WINDOW) : declared;
}

/**
 * Many servers take less than their model could. From now on requests are kept below the refused one, whose size is an
 * estimate: the server's own figure alone could let the next one be refused as well.
 */
export function noteRefusedLength(
  host: CorvantaBackendHost,
  route: FrozenProviderRoute,
  requestTokens: number,
  { windowTokens }: TooLongRequest,
): void {
  const tokens = Math.floor(Math.min(windowTokens ?? requestTokens * 0.7, requestTokens * 0.9));
  host.provenContextWindows.set(routeKey(route), { tokens, isGuess: windowTokens === undefined });
}

/** A guess serves one compaction: the server may have refused the bytes of pictures, which are gone by then. */
export function forgetGuessedWindow(host: CorvantaBackendHost, route: FrozenProviderRoute): void {
  if (host.provenContextWindows.get(routeKey(route))?.isGuess) host.provenContextWindows.delete(routeKey(route));
}

const routeKey = ({ providerId, model, configurationFingerprint }: FrozenProviderRoute) =>
  JSON.stringify([providerId, model, configurationFingerprint]);

export function autoCompactRatioForModel(host: CorvantaBackendHost, model: string | null | undefined): number {
  const percent = host.preferences.modelContextLimits?.[model ?? ""]?.autoCompactPercent;
  return percent === undefined ? AUTO_COMPACT_RATIO : percent / 100;
}
