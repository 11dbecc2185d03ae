import type { AgendaItem } from "../../../../shared/agenda/item.ts";
import { type AgendaSourceHealth, UNSETTLED_STATES } from "../../../../shared/agenda/source-state.ts";

/** A connector only knows how its last pull went. An account isn't in sync while one of its tasks still waits. */
export function withUnsettledTasks(health: AgendaSourceHealth, items: readonly AgendaItem[]): AgendaSourceHealth {
  if (health.source !== "feishu_task" || health.syncState !== "synced") return health;
  const states = new Set(
    items
      .filter((item) => item.canonicalStatus === "active")
      .filter((item) => (item.sourceRef ?? item.pendingRemoteCreate)?.accountId === health.accountId)
      // A push that failed is sent again.
      .map(({ syncState }) => (syncState === "error" ? "pending_push" : syncState)),
  );
  return { ...health, syncState: UNSETTLED_STATES.find((state) => states.has(state)) ?? "synced" };
}
