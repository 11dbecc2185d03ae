// A session's coordinator, and the three stored records that outlive it.
import type { CompactionSnapshot } from "../../../shared/context/compaction-snapshot.ts";
import type { Session } from "../../../shared/session/session.ts";
import { nowIso } from "../../core/clock.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { contextWindowForRoute } from "../budget/context-window.ts";
import type { ContextSurface, DurableCompactionState, LocalCompactionSnapshot } from "./compaction-state.ts";
import { ContextCompactionCoordinator, requestNumber } from "./coordinator.ts";
import { contextCompactionTargetModel } from "./route.ts";

/**
 * Gives a session the same coordinator until it is dropped from the map, so that its active flag
 * holds for all who come through here. On first use the durable state goes first; without one,
 * only a surface and a request number are taken up.
 */
export function getContextCompactionCoordinator(
  host: CorvantaBackendHost,
  session: Session,
): ContextCompactionCoordinator {
  const known = host.contextCompactionCoordinators.get(session.id);
  if (known) return known;
  const state = host.compactionStates.get(session.id);
  const coordinator = state ? restoreCoordinator(host, session.id, state) : createCoordinator(host, session);
  // A restored or newly built surface may differ from what the map holds, so the map is brought in
  // line with the coordinator.
  host.contextSurfaces.set(session.id, coordinator.snapshot().surface);
  host.contextCompactionCoordinators.set(session.id, coordinator);
  return coordinator;
}

/** A failed compaction gets a transaction again, so that it can be retried after a restart. */
function restoreCoordinator(host: CorvantaBackendHost, sessionId: string, state: DurableCompactionState) {
  // Other states need no transaction, since canRetry accepts only a failed one.
  if (state.snapshot.state !== "failed") return ContextCompactionCoordinator.restore(state);
  // The reason and the model come from the record where it has them, so that the retry repeats
  // what failed.
  const transaction = host.buildCompactionTransaction(sessionId, {
    reason: state.snapshot.reason ?? "manual",
    targetModelId: state.targetModelId ?? contextCompactionTargetModel(host, sessionId),
  });
  return ContextCompactionCoordinator.restore(state, transaction);
}

function createCoordinator(host: CorvantaBackendHost, session: Session) {
  const snapshot = host.compactionSnapshots.get(session.id);
  // The snapshot's surface is preferred to the one in the map, and a new one is built only when
  // neither exists.
  const surface =
    snapshot?.surface ?? host.contextSurfaces.get(session.id) ?? buildInitialContextSurface(host, session);
  // Only the number is taken over, not the old state: after compaction-3 the coordinator starts
  // without an id, and its next request is compaction-4.
  return new ContextCompactionCoordinator(surface, { requestSequenceSeed: requestNumber(snapshot?.requestId ?? "") });
}

export function buildInitialContextSurface(host: CorvantaBackendHost, { id }: Session): ContextSurface {
  const route = host.frozenRouteBySession.get(id) ?? host.resolveFrozenProviderRoute(id);
  // Without a route the model, provider and window fields are left out altogether. A session with
  // no runtime starts at revision 0.
  return {
    revision: host.sessionRuntimeRegistry.get(id)?.snapshot().contextSurfaceRevision ?? 0,
    sessionId: id,
    ...(route && {
      modelId: route.model,
      providerId: route.providerId,
      contextWindow: contextWindowForRoute(host, route),
    }),
    updatedAt: nowIso(),
  };
}

/** Changes the records in memory only; the caller asks for the save. */
export function persistCompactionProjection(
  host: CorvantaBackendHost,
  sessionId: string,
  coordinator: ContextCompactionCoordinator,
): void {
  storeCompactionState(host, sessionId, coordinator.snapshotForPersistence());
}

/**
 * Writes the three maps together so that they agree. They share one surface object, so a change
 * has to replace it, as describeContextSurface does, rather than edit it in place.
 */
export function storeCompactionState(
  host: CorvantaBackendHost,
  sessionId: string,
  state: DurableCompactionState,
): void {
  host.contextSurfaces.set(sessionId, state.snapshot.surface);
  host.compactionSnapshots.set(sessionId, state.snapshot);
  host.compactionStates.set(sessionId, state);
}

/** Says which model the context now serves; its revision stays. */
export function describeContextSurface(
  host: CorvantaBackendHost,
  session: Session,
  metadata: Partial<ContextSurface>,
): void {
  const surface = {
    ...(host.contextSurfaces.get(session.id) ?? buildInitialContextSurface(host, session)),
    ...metadata,
  };
  host.contextSurfaces.set(session.id, surface);
  const state = host.compactionStates.get(session.id);
  // In other states, or with no stored state, only the surface map changes. A completed one must
  // be rewritten too, because a coordinator restored from it would bring back the old surface.
  if (state?.snapshot.state !== "completed") return;
  storeCompactionState(host, session.id, { ...state, snapshot: { ...state.snapshot, surface } });
  // The next use restores it from the new state.
  host.contextCompactionCoordinators.delete(session.id);
}

/** A compaction as the page and the logs see it: without the context that it works on. */
export function sharedCompactionSnapshot({ surface: _, ...snapshot }: LocalCompactionSnapshot): CompactionSnapshot {
  const { state, reason } = snapshot;
  // Waiting is reported as requested, and a null reason, which a snapshot has before its first
  // request, as manual.
  return { ...snapshot, state: state === "waiting" ? "requested" : state, reason: reason ?? "manual" };
}
