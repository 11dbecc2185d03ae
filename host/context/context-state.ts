import { randomUUID } from "node:crypto";
import { join } from "node:path";
import type { FrozenProviderRoute } from "../../shared/providers/frozen-provider-route.ts";
import type { CorvantaBackendHost } from "../corvanta-backend-host.ts";
import { TaskChainManager } from "./chains/task-chain-manager.ts";
import type { ContextSurface, DurableCompactionState, LocalCompactionSnapshot } from "./compaction/compaction-state.ts";
import type { ContextCompactionCoordinator } from "./compaction/coordinator.ts";
import { ContextManager, type ContextPersistence } from "./history/context-manager.ts";
import { ContextImageStore } from "./images/context-image-store.ts";
import { WorkspaceMemoryRecall } from "./memory/recall.ts";
import { recalledFiles } from "./memory/recalled-files.ts";

/** What every session's model requests are built from. */
export interface ContextState {
  readonly contextManager: ContextManager;
  readonly contextImageStore: ContextImageStore;
  /** Restored threads whose history has not been loaded yet; if they have none, it is made from their transcript. */
  readonly contextMigrationPending: Set<string>;
  readonly workspaceMemory: WorkspaceMemoryRecall;
  readonly taskChains: TaskChainManager;

  readonly contextCompactionCoordinators: Map<string, ContextCompactionCoordinator>;
  /** The model that a running model switch compacts for. */
  readonly compactionTargetModelBySession: Map<string, string>;
  /** The route of the last usage that a provider reported. */
  readonly providerUsageRouteBySession: Map<string, FrozenProviderRoute>;
  readonly providerRequestEstimateBySession: Map<string, RequestEstimate>;
  /** By route: windows that turned out smaller than announced. */
  readonly provenContextWindows: Map<string, { tokens: number; isGuess: boolean; at: number }>;

  // The context of each session, as far as it outlives a restart.
  readonly contextSurfaces: Map<string, ContextSurface>;
  readonly compactionSnapshots: Map<string, LocalCompactionSnapshot>;
  readonly compactionStates: Map<string, DurableCompactionState>;
  /** The tokens that the provider counted for the session's last model call. */
  readonly providerUsageTokensBySession: Map<string, number>;
}

/** What the last request to a provider was estimated at, over the first items of the history. */
export interface RequestEstimate {
  tokens: number;
  itemCount: number;
  route: FrozenProviderRoute;
}

const chainFile = "task-chains.json";

export function createContextState(host: CorvantaBackendHost): ContextState {
  const legacyRoot = host.options.storageLayout?.legacyStateRoot();
  return {
    contextManager: new ContextManager(sessionLogPersistence(host)),
    contextImageStore: new ContextImageStore(join(host.storageRoot, "context-images")),
    contextMigrationPending: new Set(),
    workspaceMemory: new WorkspaceMemoryRecall(recalledFiles(host)),
    taskChains: new TaskChainManager({
      snapshotFile: join(host.storageRoot, chainFile),
      legacySnapshotFile: legacyRoot && join(legacyRoot, chainFile),
    }),
    contextCompactionCoordinators: new Map(),
    compactionTargetModelBySession: new Map(),
    providerUsageRouteBySession: new Map(),
    providerRequestEstimateBySession: new Map(),
    provenContextWindows: new Map(),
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
