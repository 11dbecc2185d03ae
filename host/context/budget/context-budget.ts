/*
 * Gathers what is known of a session's context and hands it to buildContextBudgetSnapshot. The
 * history is loaded first, then a route is settled on, and the window and both token counts depend
 * on that route. Both counts work alike: a total measured for an earlier request is topped up with
 * an estimate of the items added since, and it is dropped when the route no longer matches.
 */
import type { ContextBudgetSnapshot } from "../../../shared/context/context-budget.ts";
import type { ContextItem } from "../../../shared/context/context-item.ts";
import type { FrozenProviderRoute } from "../../../shared/providers/frozen-provider-route.ts";
import type { Session } from "../../../shared/session/session.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { estimateContextItemsTokens } from "../history/token-estimates.ts";
import { ensureContextHistory } from "../recording/history-loading.ts";
import { isModelOutput } from "../recording/items.ts";
import { buildContextBudgetSnapshot } from "./budget-snapshot.ts";
import { autoCompactRatioForModel, contextWindowForRoute, declaredContextWindow } from "./context-window.ts";

type Route = FrozenProviderRoute | null | undefined;

/** How full the session's context is, for the page and for the decision to compact. */
export function getSessionContextBudget(host: CorvantaBackendHost, { id }: Pick<Session, "id">): ContextBudgetSnapshot {
  ensureContextHistory(host, id);
  const items = host.contextManager.normalizedItems(id);
  // The route already frozen for the session wins. Without a route the reported count is
  // undefined, the estimate covers the bare items, and only the surface can supply a window.
  const route =
    host.frozenRouteBySession.get(id) ?? (host.accountModelCatalog ? host.resolveFrozenProviderRoute(id) : null);
  return buildContextBudgetSnapshot({
    autoCompactRatio: autoCompactRatioForModel(host, route?.model),
    contextWindow: windowOf(host, id, route),
    providerUsageTokens: reportedContextTokens(host, id, route, items),
    estimatedTokens: estimatedContextTokens(host, id, route, items),
    compactionState: compactionStateOf(host, id),
  });
}

/** The provider's own count, brought up to date; it holds only on the very route that it came from. */
export function reportedContextTokens(
  host: CorvantaBackendHost,
  sessionId: string,
  route: Route,
  items: readonly ContextItem[],
): number | undefined {
  const reported = host.providerUsageTokensBySession.get(sessionId);
  const usageRoute = host.providerUsageRouteBySession.get(sessionId);
  const isSameRoute =
    leadsToSameModel(route, usageRoute) && route?.configurationFingerprint === usageRoute?.configurationFingerprint;
  if (reported === undefined || !isSameRoute) return undefined;
  // The count is taken to reach up to the last model output. With 1,000 reported and that output
  // at index 2 of 5 items, the items at 3 and 4 are added. Without an output the index is -1, so
  // the slice starts at 0 and takes in the whole history.
  return reported + estimateContextItemsTokens(items.slice(items.findLastIndex(isModelOutput) + 1));
}

/** The estimate of the last request, which also counted instructions and tools, goes before that of the bare items. */
function estimatedContextTokens(
  host: CorvantaBackendHost,
  sessionId: string,
  route: Route,
  items: readonly ContextItem[],
) {
  const request = host.providerRequestEstimateBySession.get(sessionId);
  // A history shorter than the request was is no longer the one that was estimated. For a request
  // of 10 items and 900 tokens, a history of 12 gives 900 plus the items at 10 and 11.
  return request && request.itemCount <= items.length && leadsToSameModel(route, request.route)
    ? request.tokens + estimateContextItemsTokens(items.slice(request.itemCount))
    : estimateContextItemsTokens(items);
}

function windowOf(host: CorvantaBackendHost, sessionId: string, route: Route): number | undefined {
  const surface = host.contextSurfaces.get(sessionId);
  // A window measured for another model or provider must not be used; without a route there is
  // nothing to contradict it.
  const isOfRoute = !route || (surface?.modelId === route.model && surface.providerId === route.providerId);
  const measured = isOfRoute ? (surface?.contextWindow ?? undefined) : undefined;
  // The order matters: contextWindowForRoute falls back to an assumed size for any route, so asked
  // earlier it would hide the measured window.
  return (route && declaredContextWindow(host, route)) ?? measured ?? contextWindowForRoute(host, route);
}

function compactionStateOf(host: CorvantaBackendHost, sessionId: string): "paused" | "compacting" | undefined {
  // Paused is tested first, so it also wins over a compaction that is running or pending.
  if (host.compactionPausedSessions.has(sessionId)) return "paused";
  const isRunning = host.sessionRuntimeRegistry.get(sessionId)?.getState() === "compacting";
  return isRunning || host.pendingCompactionsBySession.has(sessionId) ? "compacting" : undefined;
}

function leadsToSameModel(left: Route, right: Route): boolean {
  // Two missing routes would be equal in all three comparisons, so both must exist before they
  // count as the same.
  return (
    Boolean(left && right) &&
    left?.providerId === right?.providerId &&
    left?.model === right?.model &&
    left?.requestProtocol === right?.requestProtocol
  );
}
