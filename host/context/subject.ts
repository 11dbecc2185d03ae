/*
 * Describes the context part of the host's state: how it is created, which stores are kept by
 * session, what is saved and how it is read back. Four of the session stores are saved, and
 * restore fills the same four under the same names, so a name must change in both places.
 */
import { isCount } from "../../shared/rules.ts";
import { ifValid } from "../core/storage/stored-records.ts";
import type { Subject } from "../subject.ts";
import { ContextSurface, isDurableCompactionState, isLocalCompactionSnapshot } from "./compaction/compaction-state.ts";
import { takeUpStoredCompactions } from "./compaction/restart-rules.ts";
import { answerContextRequests } from "./context-requests.ts";
import { type ContextState, createContextState } from "./context-state.ts";
import * as operations from "./operations.ts";

export const context: Subject<ContextState, typeof operations> = {
  operations,
  createState: createContextState,
  // The entries are used by session id. The first wraps forget in an object with a delete method,
  // so that the context manager fits in a list of stores.
  bySession: (host) => [
    { delete: (sessionId) => host.contextManager.forget(sessionId) },
    host.contextMigrationPending,
    host.contextCompactionCoordinators,
    host.compactionTargetModelBySession,
    host.providerUsageRouteBySession,
    host.providerRequestEstimateBySession,
    host.contextSurfaces,
    host.compactionSnapshots,
    host.compactionStates,
    host.providerUsageTokensBySession,
  ],
  save: { workspaceMemoryReceipts: (host) => host.workspaceMemory.list() },
  saveBySession: {
    providerUsageTokensBySession: (host, sessionId) => host.providerUsageTokensBySession.get(sessionId),
    contextSurfaces: (host, sessionId) => host.contextSurfaces.get(sessionId),
    compactionSnapshots: (host, sessionId) => host.compactionSnapshots.get(sessionId),
    compactionStates: (host, sessionId) => host.compactionStates.get(sessionId),
  },
  restore(host, stored) {
    // The schema only judges the entry. What is kept is the stored entry itself, not the parsed
    // result, and null stands for one that doesn't fit.
    stored.fillBySession(host.contextSurfaces, "contextSurfaces", (entry) =>
      ContextSurface.safeParse(entry).success ? (entry as ContextSurface) : null,
    );
    stored.fillBySession(host.compactionSnapshots, "compactionSnapshots", ifValid(isLocalCompactionSnapshot));
    stored.fillBySession(host.compactionStates, "compactionStates", ifValid(isDurableCompactionState));
    stored.fillBySession(host.providerUsageTokensBySession, "providerUsageTokensBySession", ifValid(isCount));
    // Must follow the fills above, because it is given only the host and would otherwise find the
    // stored compactions not yet there.
    takeUpStoredCompactions(host);
    // Sessions must already be loaded at this point. Those without messages have nothing to
    // migrate and are left out.
    for (const { id, messages } of host.sessions.values())
      if (messages.length > 0) host.contextMigrationPending.add(id);
  },
  answer: answerContextRequests,
};
