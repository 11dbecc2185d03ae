/*
 * Defines the contract for working with outside agenda sources, gives an implementation for when
 * none are set up, and builds the health records that describe a source. healthFromConnection
 * starts from sourceHealth and changes the sync fields only for a connected source.
 */
import { SOURCES_NOT_CONFIGURED } from "../../../../shared/agenda/errors.ts";
import type { AgendaSourceConnection } from "../../../../shared/agenda/source-connection.ts";
import type {
  AgendaSourceHealth,
  AgendaSourceRefreshResult,
  AgendaSourceRequest,
  AgendaSourceState,
} from "../../../../shared/agenda/source-state.ts";

export interface AgendaRemoteDeleteRequest {
  source: "feishu_task";
  accountId: string;
  remoteItemId: string;
  /**
   * The literal type means that a request without the confirmation doesn't compile.
   */
  confirmed: true;
}

/** The agenda's one way to its outside calendars and task lists. */
export interface AgendaSourceCoordinator {
  getConnections(): Promise<AgendaSourceConnection[]>;
  connect(request: Pick<AgendaSourceRequest, "source">): Promise<AgendaSourceConnection>;
  disconnect(request: AgendaSourceRequest): Promise<{ disconnected: true }>;
  refresh(request: AgendaSourceRequest): Promise<AgendaSourceRefreshResult>;
  deleteTask(request: AgendaRemoteDeleteRequest): Promise<unknown>;
  snapshotState(): Promise<AgendaSourceState>;
}

export function createDisconnectedAgendaSourceCoordinator(): AgendaSourceCoordinator {
  // A function, so that a rejected promise arises only when a method is called and has a caller to
  // handle it.
  const refuse = () => Promise.reject(new Error(SOURCES_NOT_CONFIGURED));
  return {
    getConnections: async () => [],
    connect: refuse,
    // With nothing connected the wished state already holds, so this succeeds where the others
    // refuse.
    disconnect: async () => ({ disconnected: true }),
    refresh: refuse,
    deleteTask: refuse,
    snapshotState: async () => ({ calendarProjections: [], readonlyTasks: [], sourceHealth: [] }),
  };
}

/** A source counts as synced when it has a time of its last sync. */
export function sourceHealth(
  { source, accountId }: AgendaSourceRequest,
  connectionState: AgendaSourceHealth["connectionState"],
  lastSuccessfulSyncAt: string | null = null,
): AgendaSourceHealth {
  // The age of the time isn't looked at: only its absence makes a source stale.
  const stale = lastSuccessfulSyncAt === null;
  return {
    source,
    accountId: accountId || null,
    connectionState,
    syncState: stale ? "stale" : "synced",
    lastSuccessfulSyncAt,
    nextRetryAt: null,
    stale,
    error: null,
  };
}

/**
 * A connected source counts as synced from connectedAt, even when that is null, where sourceHealth
 * alone would say stale. Every other state keeps the stale default, and the error is carried over
 * in both cases.
 */
export function healthFromConnection(connection: AgendaSourceConnection): AgendaSourceHealth {
  const { state, connectedAt, error } = connection;
  const health = { ...sourceHealth(connection, state), error };
  return state === "connected"
    ? { ...health, syncState: "synced", lastSuccessfulSyncAt: connectedAt, stale: false }
    : health;
}
