import type { FrozenProviderRoute } from "../../../shared/providers/frozen-provider-route.ts";
import type { TurnFailure } from "../../../shared/session/turn-failure.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import type { TooLongRequest } from "../../providers/too-long-request.ts";
import { AUTO_COMPACT_RATIO } from "./budget-snapshot.ts";

/** Assumed of a model whose window nobody declares. */
export const FALLBACK_CONTEXT_WINDOW = 272_000;

/** How long a refusal counts: a local model can be loaded with more at any time. */
const PROOF_LASTS_MS = 10 * 60_000;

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
  const limit = host.preferences.modelContextLimits?.[model]?.contextWindow;
  const proven = host.provenContextWindows.get(routeKey(route));
  const isFresh = proven && Date.now() - proven.at < PROOF_LASTS_MS;
  if (isFresh) return Math.min(proven.tokens, limit || FALLBACK_CONTEXT_WINDOW);
  return limit ?? contextWindow ?? catalog?.find(({ id }) => id === model)?.contextWindow;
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
  host.provenContextWindows.set(routeKey(route), { tokens, isGuess: windowTokens === undefined, at: Date.now() });
}

export function noteAcceptedLength(host: CorvantaBackendHost, route: FrozenProviderRoute, requestTokens: number): void {
  const isMore = () => requestTokens > (declaredContextWindow(host, route) ?? Infinity);
  if (isMore()) host.provenContextWindows.delete(routeKey(route));
  // It was loaded with more after it had been listed; how much, only a refusal will tell.
  const proof = { tokens: FALLBACK_CONTEXT_WINDOW, isGuess: false, at: Infinity };
  if (isMore()) host.provenContextWindows.set(routeKey(route), proof);
}

/** Its models may have been loaded with more since. That one takes more than is said of it stays proven. */
export function forgetRefusedLengths({ provenContextWindows }: CorvantaBackendHost): void {
  for (const [route, { at }] of provenContextWindows) if (at !== Infinity) provenContextWindows.delete(route);
}

/** A guess serves one compaction: the server may have refused the bytes of pictures, which are gone by then. */
export function forgetGuessedWindow(host: CorvantaBackendHost, route: FrozenProviderRoute): void {
  if (host.provenContextWindows.get(routeKey(route))?.isGuess) host.provenContextWindows.delete(routeKey(route));
}

/**
 * Says how much context the model needs to be loaded with, unless the window is large enough. Beside instructions and
 * tools it must hold a summary and the user's own words, each of which takes up to a quarter of it.
 */
export function littleContext(window: number, ownTokens: number): TurnFailure | undefined {
  const needed = Math.ceil((ownTokens * 2.5) / 1000) * 1000;
  return window < needed ? { code: "little_context", name: needed.toLocaleString("en-US") } : undefined;
}

const routeKey = ({ providerId, model, configurationFingerprint }: FrozenProviderRoute) =>
  JSON.stringify([providerId, model, configurationFingerprint]);

export function autoCompactRatioForModel(host: CorvantaBackendHost, model: string | null | undefined): number {
  const percent = host.preferences.modelContextLimits?.[model ?? ""]?.autoCompactPercent;
  return percent === undefined ? AUTO_COMPACT_RATIO : percent / 100;
}
