// The page's only way to the host's agenda. After every write it reads again, so the views show what was stored.
import type { CorvantaApi } from "../../../../bridge/bridge-api.ts";
import type { AgendaCloseoutAction, AgendaCloseoutResult } from "../../../../shared/agenda/closeout.ts";
import type { AgendaConflictResolution, AgendaSyncConflict } from "../../../../shared/agenda/conflicts.ts";
import type { AgendaEvent } from "../../../../shared/agenda/events.ts";
import { AGENDA_TIMEZONE, type AgendaItem, type AgendaRemoteCreateTarget } from "../../../../shared/agenda/item.ts";
import type {
  AgendaArchiveRequest,
  AgendaMutation,
  AgendaMutationKind,
  AgendaMutationResult,
  AgendaPatch,
} from "../../../../shared/agenda/mutations.ts";
import { type AgendaCard, type AgendaSnapshot, fromSentSnapshot } from "../../../../shared/agenda/snapshot.ts";
import { type AgendaSourceConnection, isBound, lacksPermission } from "../../../../shared/agenda/source-connection.ts";
import type { AgendaSourceRequest } from "../../../../shared/agenda/source-state.ts";
import { findCard } from "./entries.ts";
import { dateInShanghai } from "./local-times.ts";

export type AgendaApi = Pick<CorvantaApi, Extract<keyof CorvantaApi, `agenda${string}`>>;
export type AgendaController = ReturnType<typeof createAgendaWorkbenchController>;

export interface AgendaConflictView {
  conflict: AgendaSyncConflict;
  expectedLocalRevision: string;
  /** For a deadline that is a day without a time. */
  allDayDueAt?: string | undefined;
}

type Revision = Pick<AgendaCard, "id" | "revision">;

/** The Feishu account that has to hear of the item's changes. */
const accountOf = ({ sourceRef, pendingRemoteCreate }: AgendaItem) => (sourceRef ?? pendingRemoteCreate)?.accountId;

export const isWecomRecord = ({ source }: Pick<AgendaSourceConnection, "source">): boolean =>
  source.startsWith("wecom_");

export function createAgendaWorkbenchController(api: AgendaApi, now: () => string, timezone = AGENDA_TIMEZONE) {
  let snapshot: AgendaSnapshot | null = null;
  let connections: AgendaSourceConnection[] = [];
  let loadInFlight: Promise<AgendaSnapshot> | undefined;
  let connectInFlight: Promise<AgendaSnapshot> | undefined;
  let runningRefreshes = 0;
  let historySearch = "";
  /** By source and account. Each has a flight of its own, so that one that hangs doesn't keep the others old. */
  const sourceRefreshes = new Map<string, Promise<unknown>>();

  const getItem = (itemId: string) => api.agendaGetItem({ itemId });
  const closeoutPreview = () => api.agendaCloseoutPreview({ date: dateInShanghai(now()), timezone });
  const refreshTasks = (accountId: string) => api.agendaRefreshSource({ source: "feishu_task", accountId });
  /** Local items must stay usable while the outside sources can't be listed. */
  const latestConnections = () => api.agendaGetConnections().catch(() => connections);

  function load(): Promise<AgendaSnapshot> {
    loadInFlight ??= read().finally(() => {
      loadInFlight = undefined;
    });
    return loadInFlight;
  }

  async function read(): Promise<AgendaSnapshot> {
    const request = { anchorDate: dateInShanghai(now()), timezone, historySearch };
    const [sent, latest] = await Promise.all([api.agendaGetSnapshot(request), latestConnections()]);
    snapshot = fromSentSnapshot(sent);
    connections = latest;
    return snapshot;
  }

  /** A load in flight may have read before the change that this one is to show. */
  async function reload(): Promise<AgendaSnapshot> {
    await Promise.allSettled([loadInFlight]);
    return load();
  }

  const mutation = (
    kind: AgendaMutationKind,
    item: Revision | null,
    patch: AgendaPatch | null = null,
  ): AgendaMutation => ({
    mutationId: crypto.randomUUID(),
    kind,
    itemId: item?.id ?? null,
    expectedRevision: item?.revision ?? null,
    patch,
    requestedAt: now(),
  });

  /** The refresh carries the change to Feishu. If it fails, the item's sync state says so. */
  async function write(request: Promise<AgendaMutationResult>): Promise<AgendaItem> {
    const { item } = await request;
    const accountId = accountOf(item);
    if (accountId) await Promise.allSettled([refreshTasks(accountId)]);
    await reload();
    return item;
  }

  function refreshSource({ source, accountId }: AgendaSourceRequest): Promise<unknown> {
    const key = `${source} ${accountId}`;
    const flight =
      sourceRefreshes.get(key) ??
      api.agendaRefreshSource({ source, accountId }).finally(() => sourceRefreshes.delete(key));
    sourceRefreshes.set(key, flight);
    return flight;
  }

  /** A source that fails says so in its health. */
  async function refreshSources(
    listed: Promise<AgendaSourceConnection[]>,
    isWanted: typeof isWecomRecord = () => true,
  ): Promise<AgendaSnapshot> {
    runningRefreshes++;
    try {
      connections = await listed;
      await Promise.allSettled(connections.filter(isBound).filter(isWanted).map(refreshSource));
      return await reload();
    } finally {
      runningRefreshes--;
    }
  }

  return {
    get snapshot() {
      return snapshot;
    },
    get connections(): readonly AgendaSourceConnection[] {
      return connections;
    },
    /** The outside sources are being read, so what the views show may be far from complete. */
    get isRefreshing(): boolean {
      return runningRefreshes > 0;
    },
    load,
    getItem,
    closeoutPreview,
    /** Until the next search, the snapshot also lists what is too old for the history. */
    searchHistory(search: string): Promise<AgendaSnapshot> {
      historySearch = search.trim();
      return reload();
    },

    /** Returns the item as it is after the push to Feishu, if there was one. */
    async create(
      title: string,
      patch: AgendaPatch = {},
      syncTarget?: AgendaRemoteCreateTarget,
    ): Promise<AgendaCard | AgendaItem> {
      const request = { mutation: mutation("create", null, { title, ...patch }), ...(syncTarget && { syncTarget }) };
      const item = await write(api.agendaCreateItem(request));
      return findCard(snapshot, item.id) ?? item;
    },
    update: (item: Revision, patch: AgendaPatch, syncTarget?: AgendaRemoteCreateTarget) =>
      write(api.agendaUpdateItem({ mutation: mutation("update", item, patch), ...(syncTarget && { syncTarget }) })),
    complete: (item: Revision) =>
      write(
        api
          .agendaCompleteItem({ mutation: mutation("complete", item), memoryMode: "none" })
          .then((result) => result.mutation),
      ),
    archive: (item: Revision, remoteDisposition: Required<AgendaArchiveRequest>["remoteDisposition"]) =>
      write(api.agendaArchiveItem({ mutation: mutation("archive", item), remoteDisposition })),
    reopen(card: AgendaCard) {
      const patch = { agendaStatus: "open" } as const;
      return write(
        card.canonicalStatus === "archived"
          ? api.agendaRestoreItem({ mutation: mutation("restore", card, patch) })
          : api.agendaUpdateItem({ mutation: mutation("update", card, patch) }),
      );
    },

    async applyCloseout(actions: AgendaCloseoutAction[]): Promise<AgendaCloseoutResult> {
      const result = await api.agendaApplyCloseout({ actions });
      // Feishu takes one task at a time, so it hears of them behind the outcome.
      const accounts = new Set(result.results.flatMap(({ mutation }) => (mutation && accountOf(mutation.item)) ?? []));
      for (const accountId of accounts) refreshTasks(accountId).catch(() => {});
      await reload();
      return result;
    },
    /** Returns the failed actions that are worth another try, at their items' current revisions. Applies nothing. */
    async retryCloseout(previous: readonly AgendaCloseoutAction[], { results }: AgendaCloseoutResult) {
      await load();
      const preview = await closeoutPreview();
      const retryable = new Set(
        results.filter((row) => row.status === "failed" && row.error?.retryable).map((row) => row.itemId),
      );
      const revisions = new Map(preview.candidates.map(({ item }) => [item.id, item.revision]));
      const actions = previous.flatMap((action) => {
        const expectedRevision = revisions.get(action.itemId);
        return expectedRevision && retryable.has(action.itemId) ? [{ ...action, expectedRevision }] : [];
      });
      return { preview, actions };
    },

    /** A Feishu task is pulled first; if that fails, the stored item is returned as stale. */
    async loadEditorItem({ id }: Pick<AgendaCard, "id">): Promise<{ item: AgendaItem | null; stale: boolean }> {
      // A reminder opens the editor while the lists, which tell the next item, are still loading.
      const [stored] = await Promise.all([getItem(id), Promise.allSettled([loadInFlight])]);
      if (stored?.source !== "feishu_task" || !stored.sourceRef) return { item: stored, stale: false };
      try {
        await refreshTasks(stored.sourceRef.accountId);
        const item = await getItem(id);
        await reload();
        return { item, stale: false };
      } catch {
        return { item: stored, stale: true };
      }
    },
    /** Pulls and pushes the task's account, and fails if Feishu does. */
    async syncFeishuTask({ id, sourceRef }: AgendaItem): Promise<AgendaCard | undefined> {
      if (!sourceRef) return;
      await refreshTasks(sourceRef.accountId);
      return findCard(await reload(), id);
    },

    async getConflict(conflictId: string): Promise<AgendaConflictView | null> {
      const conflict = await api.agendaGetConflict({ conflictId });
      const item = conflict && (await getItem(conflict.itemId));
      if (!conflict || !item) return null;
      return { conflict, expectedLocalRevision: item.revision, allDayDueAt: item.sourceRef?.allDayDueAt };
    },
    resolveConflict: (conflictId: string, resolution: AgendaConflictResolution) =>
      write(api.agendaResolveConflict({ conflictId, resolution })),

    connectFeishu(): Promise<AgendaSnapshot> {
      const isCalendarMissing = connections.some((one) => one.source === "feishu_calendar" && lacksPermission(one));
      connectInFlight ??= api
        .agendaConnectSource({ source: isCalendarMissing ? "feishu_calendar" : "feishu_task" })
        .then(() => refreshSources(api.agendaGetConnections()))
        .finally(() => {
          connectInFlight = undefined;
        });
      return connectInFlight;
    },
    refreshConnections: () => refreshSources(latestConnections()),
    refreshWecom: () => refreshSources(latestConnections(), isWecomRecord),

    async onEvent({ type }: AgendaEvent): Promise<void> {
      if (type === "snapshot-invalidated" || type === "source-state-changed") await reload();
    },
  };
}
