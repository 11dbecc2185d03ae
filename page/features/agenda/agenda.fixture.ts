/*
 * Builds agenda records with fixed values: an open local task, a synced Feishu task, a connected
 * account and a whole week's snapshot. The caller's changes are spread last and so win over the
 * defaults. A Feishu task is an item with other defaults, so its changes pass through both
 * builders. The timestamps come from `NOW`, and the snapshot's week is the one around it.
 */
import type { AgendaItem } from "../../../shared/agenda/item.ts";
import type { AgendaCard, AgendaDay, AgendaSnapshot } from "../../../shared/agenda/snapshot.ts";
import type { AgendaSourceConnection } from "../../../shared/agenda/source-connection.ts";
import { addDays } from "../../../shared/zoned-time.ts";

/** A Wednesday afternoon. */
export const NOW = "2026-03-11T15:00:00+08:00";

export const item = (id: string, changes: Partial<AgendaItem & AgendaCard> = {}): AgendaItem & AgendaCard => ({
  id,
  title: id,
  agendaType: "task",
  agendaStatus: "open",
  canonicalStatus: "active",
  scheduledStart: null,
  scheduledEnd: null,
  dueAt: null,
  timezone: "Asia/Shanghai",
  source: "local",
  syncState: "local_only",
  revision: "r1",
  tags: [],
  fieldContext: null,
  memoryArticleId: null,
  updatedAt: NOW,
  body: "",
  sourceRef: null,
  recurrence: null,
  reminder: null,
  recurrenceParentId: null,
  recurrenceOriginalStart: null,
  completedAt: null,
  archivedAt: null,
  createdAt: NOW,
  activeConflictId: null,
  ...changes,
});

export const feishuTask = (id: string, changes: Partial<AgendaItem & AgendaCard> = {}) =>
  item(id, {
    source: "feishu_task",
    syncState: "synced",
    sourceRef: { accountId: "me", containerId: "my-tasks", itemId: id, remoteRevision: null, baseHash: null },
    ...changes,
  });

export const connection = (
  source: AgendaSourceConnection["source"],
  changes: Partial<AgendaSourceConnection> = {},
): AgendaSourceConnection => ({
  source,
  state: "connected",
  accountId: "me",
  accountLabel: "林岚",
  scopeLabels: [],
  connectedAt: NOW,
  error: null,
  ...changes,
});

export function snapshotOf(today: Partial<AgendaDay> = {}, changes: Partial<AgendaSnapshot> = {}): AgendaSnapshot {
  const days = Array.from({ length: 7 }, (_, at): AgendaDay => {
    const empty = { date: addDays("2026-03-09", at), scheduled: [], needsAttention: [], unscheduled: [] };
    // Index 2 counts from 2026-03-09, which gives 2026-03-11, the date in `NOW`.
    return at === 2 ? { ...empty, ...today } : empty;
  });
  // `today` and `week.days[2]` are the same object, so the first parameter reaches both. `changes`
  // is spread shallowly: a `today` passed there would leave the week and the backlog as they were.
  return {
    generatedAt: NOW,
    timezone: "Asia/Shanghai",
    today: days[2]!,
    week: { startDate: "2026-03-09", days },
    backlog: today.unscheduled ?? [],
    planned: [],
    recentCompleted: [],
    sourceHealth: [],
    quarantinedItemCount: 0,
    quarantinedFiles: [],
    ...changes,
  };
}
