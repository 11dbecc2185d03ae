/*
 * Wraps a base coordinator and adds two WeCom sources, whose data sits in a memory cache for one
 * account at a time. A refresh checks the binding, reads, checks the binding again and only then
 * stores the result. snapshotState asks WeCom for no data: it joins the base's state with the
 * cache, after dropping the cache of a lost binding or marking it stale when the status carries an
 * error. Requests for other sources go on to the base.
 */
import { AgendaDomainError } from "../../../../shared/agenda/errors.ts";
import type { AgendaSourceConnection, WecomSource } from "../../../../shared/agenda/source-connection.ts";
import type {
  AgendaCalendarProjection,
  AgendaReadonlyTask,
  AgendaSourceHealth,
  AgendaSourceRefreshResult,
  AgendaSourceState,
} from "../../../../shared/agenda/source-state.ts";
import { isOneOf } from "../../../../shared/rules.ts";
import { SingleFlight } from "../../../core/single-flight.ts";
import { policyDenied, sourceDisconnected } from "../refusals.ts";
import { type AgendaSourceCoordinator, sourceHealth } from "./coordinator.ts";
import { readWecomCalendar, unreadableEvents } from "./wecom-calendar.ts";
import { type WecomAgendaPorts, wecomError } from "./wecom-ports.ts";
import { readWecomTodos } from "./wecom-todos.ts";

const WECOM_SOURCES = ["wecom_calendar", "wecom_todo"] as const;
const scopeLabels: Record<WecomSource, string> = { wecom_calendar: "日程只读", wecom_todo: "待办只读" };
const isWecomSource = isOneOf(WECOM_SOURCES);

export interface WecomCoordinatorOptions extends WecomAgendaPorts {
  /** Serves the Feishu sources. */
  base: AgendaSourceCoordinator;
  now(): string;
}

/**
 * Entries and health belong to the one accountId, so another account replaces the whole object and
 * the two never mix.
 */
interface WecomAgendaCache {
  accountId: string;
  calendarProjections: AgendaCalendarProjection[];
  readonlyTasks: AgendaReadonlyTask[];
  health: Record<WecomSource, AgendaSourceHealth>;
}

/**
 * Both sources start as connected but stale, since they have no sync time yet.
 */
function emptyCache(accountId: string): WecomAgendaCache {
  const needsRefresh = (source: WecomSource) => sourceHealth({ source, accountId }, "connected");
  const health = { wecom_calendar: needsRefresh("wecom_calendar"), wecom_todo: needsRefresh("wecom_todo") };
  return { accountId, calendarProjections: [], readonlyTasks: [], health };
}

const staleEntry = <Entry extends { cacheState: string }>(entry: Entry): Entry => ({ ...entry, cacheState: "stale" });

const staleHealth = (health: AgendaSourceHealth): AgendaSourceHealth => ({
  ...health,
  syncState: "stale",
  stale: true,
});

/**
 * Only a connected source turns offline; a disconnected one keeps its state.
 */
const offlineHealth = (health: AgendaSourceHealth): AgendaSourceHealth => ({
  ...staleHealth(health),
  connectionState: health.connectionState === "connected" ? "offline" : health.connectionState,
});

/** Adds WeCom's calendar and to-dos, which are only ever read, to the sources of the base. */
export function createWecomAgendaSourceCoordinator({
  base,
  connection,
  connector,
  now,
}: WecomCoordinatorOptions): AgendaSourceCoordinator {
  const refreshes = new SingleFlight<AgendaSourceRefreshResult, string>();
  let cache: WecomAgendaCache | null = null;
  // Stays empty until the base has answered once, so a base that fails from the start adds
  // nothing.
  let lastBaseState: AgendaSourceState = { calendarProjections: [], sourceHealth: [] };

  /** A failing base must not hide WeCom's data, nor its own last state. */
  async function baseState(): Promise<AgendaSourceState> {
    try {
      lastBaseState = await base.snapshotState();
      return lastBaseState;
    } catch {
      // The marks go on copies, and lastBaseState keeps what the base last said.
      const { calendarProjections, readonlyTasks, sourceHealth: health } = lastBaseState;
      return {
        calendarProjections: calendarProjections.map(staleEntry),
        ...(readonlyTasks && { readonlyTasks: readonlyTasks.map(staleEntry) }),
        sourceHealth: health.map(offlineHealth),
      };
    }
  }

  /**
   * Null when the status can't be read. A binding that reports an error still counts as one. The agenda never waits for
   * the client here: each refresh asks it, and follows behind.
   */
  async function readBinding() {
    const status = await connection.lastStatus().catch(() => null);
    // A fingerprint is needed in either case, because the cache is filed under it.
    return status && { ...status, isBound: Boolean(status.fingerprint && (status.connected || status.errorCode)) };
  }

  // Skips an account that isn't the cached one, so a late failure of the former account can't mark
  // the data of the present one.
  function markStale(source: WecomSource, accountId: string, error: unknown): void {
    if (cache?.accountId !== accountId) return;
    if (source === "wecom_calendar") cache.calendarProjections = cache.calendarProjections.map(staleEntry);
    else cache.readonlyTasks = cache.readonlyTasks.map(staleEntry);
    // Other errors carry no envelope to show, so they appear as WECOM_STATUS_UNAVAILABLE.
    const { envelope } = error instanceof AgendaDomainError ? error : wecomError("WECOM_STATUS_UNAVAILABLE");
    cache.health[source] = { ...offlineHealth(cache.health[source]), error: envelope };
  }

  // Asking for another account discards what was cached for the one before.
  function cacheOf(accountId: string): WecomAgendaCache {
    if (cache?.accountId !== accountId) cache = emptyCache(accountId);
    return cache;
  }

  async function requireBinding(accountId: string): Promise<void> {
    const { connected, fingerprint, errorCode } = await connection.status();
    // Comes before the check of connected, so that WeCom's own code reaches the caller and not a
    // plain disconnect.
    if (errorCode) throw wecomError(errorCode);
    if (!connected || !fingerprint) throw sourceDisconnected("wecom-agenda-disconnected");
    if (accountId !== fingerprint) throw policyDenied("wecom-agenda-account-binding");
    // The status and the connector must name the same account, since it is the connector that does
    // the reading.
    if ((await connector.bindingFingerprint()) !== fingerprint)
      throw sourceDisconnected("wecom-agenda-connector-binding");
  }

  /** What was read while the binding changed may be another account's. */
  async function requireSameBinding(accountId: string): Promise<void> {
    const { connected, fingerprint } = await connection.status();
    if (!connected || fingerprint !== accountId) throw sourceDisconnected("wecom-agenda-binding-changed");
    if ((await connector.bindingFingerprint()) !== accountId)
      throw sourceDisconnected("wecom-agenda-connector-binding-changed");
  }

  async function refreshWecom(source: WecomSource, accountId: string): Promise<AgendaSourceRefreshResult> {
    await requireBinding(accountId);
    // Makes the cache before the read, so that markStale has somewhere to record a failure.
    cacheOf(accountId);
    const read = { connector, accountId, fetchedAt: now() };
    const found = source === "wecom_calendar" ? await readWecomCalendar(read) : await readWecomTodos(read);
    await requireSameBinding(accountId);

    // Looked up again, because snapshotState may have dropped or replaced the cache during the
    // awaits above.
    const current = cacheOf(accountId);
    let health = sourceHealth({ source, accountId }, "connected", read.fetchedAt);
    // To-dos come as a plain array and the calendar as an object, which tells the two results
    // apart.
    if (Array.isArray(found)) current.readonlyTasks = found;
    else {
      current.calendarProjections = found.projections;
      // Repeating schedules take precedence when both flags are set: the health then turns stale
      // with the recurrence error. Unreadable events alone leave it synced and only add their
      // error.
      if (found.hasRepeating)
        health = { ...staleHealth(health), error: wecomError("WECOM_AGENDA_RECURRENCE_PARTIAL").envelope };
      else if (found.hasUnreadable) health = { ...health, error: unreadableEvents().envelope };
    }
    current.health[source] = health;
    const { length } = Array.isArray(found) ? found : current.calendarProjections;
    return { source, accountId, health, changedCount: length, projectionCount: length, completedAt: read.fetchedAt };
  }

  return {
    async getConnections() {
      // A base that fails counts as having no connections, so WeCom's are still listed.
      const [connections, binding] = await Promise.all([base.getConnections().catch(() => []), readBinding()]);
      if (!binding?.isBound) return connections;
      const publicConnection = (source: WecomSource): AgendaSourceConnection => ({
        source,
        accountId: binding.fingerprint,
        accountLabel: binding.accountLabel || "企业微信账号",
        state: binding.errorCode ? "offline" : "connected",
        scopeLabels: [scopeLabels[source]],
        connectedAt: null,
        error: binding.errorCode ? wecomError(binding.errorCode).envelope : null,
      });
      return [...connections, ...WECOM_SOURCES.map(publicConnection)];
    },

    async connect(request) {
      // The binding is made in the connector, so the agenda refuses to connect or disconnect these
      // sources itself.
      if (isWecomSource(request.source)) throw policyDenied("wecom-agenda-connect-use-connector");
      return base.connect(request);
    },

    async disconnect(request) {
      if (isWecomSource(request.source)) throw policyDenied("wecom-agenda-disconnect-use-connector");
      return base.disconnect(request);
    },

    refresh({ source, accountId }) {
      if (!isWecomSource(source)) return base.refresh({ source, accountId });
      // Callers with the same source and account share one run. The failure is marked inside it,
      // so that happens once however many are waiting, and each of them still gets the error.
      return refreshes.run(`${source}:${accountId}`, () =>
        refreshWecom(source, accountId).catch((error) => {
          markStale(source, accountId, error);
          throw error;
        }),
      );
    },

    deleteTask: (request) => base.deleteTask(request),

    async snapshotState() {
      const state = await baseState();
      // Read last, so that no await lies between the binding and the use of the cache below.
      const binding = await readBinding();
      // An unreadable status doesn't prove that the binding is gone. The cache is kept for a later
      // call, though this snapshot goes out without WeCom.
      if (binding && !binding.isBound) cache = null;
      if (!binding?.isBound) return state;
      const { fingerprint, errorCode } = binding;
      if (errorCode) {
        // After a start there may be nothing to mark yet, and the failure must show all the same.
        cacheOf(fingerprint);
        // The marks are written to the cache, so they outlast the error until a refresh of that
        // source succeeds or the cache is replaced.
        for (const source of WECOM_SOURCES) markStale(source, fingerprint, wecomError(errorCode));
      }
      // An account that hasn't been read yet shows two stale sources, and this empty cache isn't
      // stored.
      const wecom = cache?.accountId === fingerprint ? cache : emptyCache(fingerprint);
      return {
        calendarProjections: [...state.calendarProjections, ...wecom.calendarProjections],
        readonlyTasks: [...(state.readonlyTasks ?? []), ...wecom.readonlyTasks],
        sourceHealth: [...state.sourceHealth, ...Object.values(wecom.health)],
      };
    },
  };
}
