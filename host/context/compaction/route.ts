/*
 * Picks the provider route and the model for a session's compaction by going down a list of
 * sources, with what is running or explicitly set before the session's general settings. A blank
 * model name counts as missing, and the last resort is the word current.
 */
import type { FrozenProviderRoute } from "../../../shared/providers/frozen-provider-route.ts";
import { executionContext, providerRouteContext } from "../../core/call-contexts.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";

/** The route on which the summary is written: that of the running turn, else the session's. */
export function resolveCompactionProviderRoute(
  host: CorvantaBackendHost,
  sessionId: string,
): FrozenProviderRoute | null {
  const current = host.operationIdBySession.get(sessionId);
  const running = host
    .getSessionInbox(sessionId)
    .snapshot()
    .items.find(({ operationId, status }) => operationId === current && (status === "claimed" || status === "running"));
  // A running turn settles the matter even when it has no route: the answer is then null, not the
  // session's route.
  if (running) return running.frozenRoute ?? null;
  // The caller's route counts only if its async context belongs to this same session.
  const ofCaller = executionContext.getStore() === sessionId ? providerRouteContext.getStore() : null;
  return ofCaller ?? host.frozenRouteBySession.get(sessionId) ?? host.resolveFrozenProviderRoute(sessionId);
}

/** The model for which the history is prepared. */
export function contextCompactionTargetModel(host: CorvantaBackendHost, sessionId: string): string {
  return (
    host.compactionTargetModelBySession.get(sessionId)?.trim() ||
    host.sessionRuntimeRegistry.get(sessionId)?.snapshot().model?.trim() ||
    host.sessions.get(sessionId)?.modelPreference?.modelId.trim() ||
    host.resolveFrozenProviderRoute(sessionId)?.model ||
    "current"
  );
}
