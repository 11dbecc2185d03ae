import type { AgendaCloseoutPreview } from "../../../shared/agenda/closeout.ts";
import type { AgendaSyncConflict } from "../../../shared/agenda/conflicts.ts";
import type { AgendaItem } from "../../../shared/agenda/item.ts";
import type { AgendaRouteGroup, AgendaSnapshot, AgendaSnapshotRequest } from "../../../shared/agenda/snapshot.ts";
import { nowIso } from "../../core/clock.ts";
import type { CorvantaBackendHost as Host } from "../../corvanta-backend-host.ts";
import { buildCloseoutPreview } from "./closeout/preview.ts";
import { assertAgendaItemIdContract } from "./items/item-id.ts";
import { checkRequest } from "./request-checks.ts";
import { buildAgendaSnapshot } from "./snapshot/build-snapshot.ts";
import type { ListedItem } from "./snapshot/cards.ts";
import { withUnsettledTasks } from "./snapshot/task-health.ts";
import type { AgendaOperationLogPage } from "./store/operation-log.ts";
import type { AgendaTodoParseResult } from "./todo/todo-service.ts";

export async function getAgendaSnapshot(host: Host, request: AgendaSnapshotRequest): Promise<AgendaSnapshot> {
  const { anchorDate, timezone, historySearch = "" } = checkRequest(request, "anchorDate", "timezone", "historySearch");
  // The calendar projections are taken out of the source state because they are input for the
  // builder. Left in, they would be spread into the answer too.
  const [listing, { calendarProjections, ...sources }] = await Promise.all([
    host.agendaStore.list(),
    host.agendaSourceCoordinator().snapshotState(),
  ]);
  const items = await withActiveConflicts(host, listing.items);
  const routeGroups = await routeGroupsOf(host, items, anchorDate);
  // The order of the spreads matters. The adjusted sourceHealth must come after the sources, or
  // the plain health from the coordinator would replace it.
  return {
    ...buildAgendaSnapshot({
      items,
      anchorDate,
      timezone,
      historySearch,
      now: nowIso(),
      calendarProjections,
      routeGroups,
    }),
    ...sources,
    sourceHealth: sources.sourceHealth.map((health) => withUnsettledTasks(health, items)),
    quarantinedItemCount: listing.quarantined.length,
    quarantinedFiles: [...listing.quarantined],
  };
}

async function withActiveConflicts(host: Host, items: readonly AgendaItem[]): Promise<ListedItem[]> {
  // Only these two states lead to a lookup, so an agenda without disputes costs no query to the
  // repository.
  const disputed = items.filter(({ syncState }) => syncState === "conflict" || syncState === "remote_deleted");
  const conflicts = await Promise.all(disputed.map(({ id }) => host.agendaSyncRepository.getActiveConflictForItem(id)));
  // An item whose conflict isn't found adds an undefined key, which matches no item id, so that
  // item is returned unchanged.
  const conflictIds = new Map(conflicts.map((conflict) => [conflict?.itemId, conflict?.conflictId]));
  return items.map((item) =>
    conflictIds.has(item.id) ? { ...item, activeConflictId: conflictIds.get(item.id) } : item,
  );
}

/** Damaged field-sales data costs the routes, not the whole agenda. */
async function routeGroupsOf(
  host: Host,
  items: readonly ListedItem[],
  anchorDate: string,
): Promise<AgendaRouteGroup[]> {
  if (!host.agendaFieldAdapter.isEnabled()) return [];
  return host.agendaFieldAdapter.buildRouteGroups(items, anchorDate).catch((error) => {
    host.options.writeDebugLog?.(`Agenda route groups skipped: ${error}`);
    return [];
  });
}

export function getAgendaItem(host: Host, request: { itemId: string }): Promise<AgendaItem | null> {
  // A missing request reaches the store as an undefined id. Refusing a malformed id is left to the
  // store.
  return host.agendaStore.getItem(request?.itemId);
}

export async function getAgendaConflict(
  host: Host,
  request: { conflictId: string },
): Promise<AgendaSyncConflict | null> {
  return host.agendaSyncRepository.getConflict(checkRequest(request, "conflictId").conflictId);
}

export async function getAgendaCloseoutPreview(
  host: Host,
  request: { date: string; timezone: string },
): Promise<AgendaCloseoutPreview> {
  const { date, timezone } = checkRequest(request, "date", "timezone");
  return buildCloseoutPreview(await host.agendaStore.listItems(), date, timezone, nowIso());
}

export async function getAgendaOperationLog(
  host: Host,
  request: { itemId: string; cursor: string | null },
): Promise<AgendaOperationLogPage> {
  // The id is checked before the cursor, so a request with both wrong is refused for its id.
  assertAgendaItemIdContract(request?.itemId, "agenda-host-operation-log");
  return host.agendaStore.log.list(request.itemId, checkRequest(request, "cursor").cursor);
}

export async function parseAgendaTodoCommand(
  host: Host,
  request: { text: string; now: string; timezone: string },
): Promise<AgendaTodoParseResult> {
  // Here the present time comes from the request and not from the host's clock, unlike in the
  // snapshot and the preview.
  const { text, now, timezone } = checkRequest(request, "text", "now", "timezone");
  return host.agendaTodoService.parse(text, await host.agendaStore.listItems(), { now, timezone });
}
