import { randomUUID } from "node:crypto";
import { join } from "node:path";
import type { CorvantaBackendHost } from "../corvanta-backend-host.ts";
import type { ContextSurface, DurableCompactionState, LocalCompactionSnapshot } from "./compaction/compaction-state.ts";
import { ContextManager, type ContextPersistence } from "./history/context-manager.ts";
import { ContextImageStore } from "./images/context-image-store.ts";
import { WorkspaceMemory } from "./memory/workspace-memory.ts";

/** What every session's model requests are built from. */
export interface ContextState {
  readonly contextManager: ContextManager;
  readonly contextImageStore: ContextImageStore;
  readonly workspaceMemory: WorkspaceMemory;

  // The context of each session, as far as it outlives a restart.
  readonly contextSurfaces: Map<string, ContextSurface>;
  readonly compactionSnapshots: Map<string, LocalCompactionSnapshot>;
  readonly compactionStates: Map<string, DurableCompactionState>;
  /** The tokens that the provider counted for the session's last model call. */
  readonly providerUsageTokensBySession: Map<string, number>;
}

export function createContextState(host: CorvantaBackendHost): ContextState {
  return {
    contextManager: new ContextManager(sessionLogPersistence(host)),
    contextImageStore: new ContextImageStore(join(host.storageRoot, "context-images")),
    workspaceMemory: new WorkspaceMemory(),
    contextSurfaces: new Map(),
    compactionSnapshots: new Map(),
    compactionStates: new Map(),
    providerUsageTokensBySession: new Map(),
  };
}

/** The session's log holds each change; replaying them in order rebuilds the history. */
function sessionLogPersistence(host: CorvantaBackendHost): ContextPersistence {
  return {
    append(sessionId, items, beforeItemId) {
      const place = beforeItemId === undefined ? {} : { beforeItemId };
      host.appendSessionEvent(sessionId, "context.items", `context-items:${randomUUID()}`, { items, ...place });
    },
    replace(sessionId, items, reason) {
      host.appendSessionEvent(sessionId, "context.replace", `context-replace:${randomUUID()}`, { items, reason });
    },
  };
}
