// What the user's changes make of an item.
import { isDeepStrictEqual } from "node:util";
import {
  AGENDA_TIMEZONE,
  type AgendaItem,
  type AgendaRemoteCreateTarget,
  endOfDeadline,
  isDueAllDay,
} from "../../../../shared/agenda/item.ts";
import type { AgendaMutationKind, AgendaPatch } from "../../../../shared/agenda/mutations.ts";
import { hasExactKeys, isNonBlank } from "../../../../shared/rules.ts";
import { isoInZone } from "../../../../shared/zoned-time.ts";
import { membersOf } from "../items/contracts.ts";
import { applyAgendaPatch } from "../items/patch.ts";
import { invalidInput } from "../refusals.ts";

export const STORE_DIAGNOSTICS_ID = "agenda-store";

/** Part of a mutation's payload: two requests that differ in it are different requests. */
export interface AgendaIdempotencyContext {
  syncTarget?: AgendaRemoteCreateTarget;
  /**
   * The store's mutate acts on syncTarget alone; this mode only takes part in the payload's hash
   * there.
   */
  completionMemoryMode?: "none" | "store";
}

/** The time and the revision that one write gives its item. */
export type Stamp = Pick<AgendaItem, "updatedAt" | "revision">;

const refuse = (messageKey: string) => invalidInput(messageKey, STORE_DIAGNOSTICS_ID);

/** What becomes of an item that stays although its Feishu task is gone. Only a Feishu task has a deadline without a time. */
export const unlink = (item: AgendaItem): Partial<AgendaItem> => ({
  source: "local",
  sourceRef: null,
  syncState: "local_only",
  dueAt: item.dueAt && isDueAllDay(item) ? isoInZone(endOfDeadline(item.dueAt, true), AGENDA_TIMEZONE) : item.dueAt,
});

/**
 * The patch is spread last and overrides the defaults. A patch with agendaStatus completed
 * therefore replaces open, and completedAt is set to the creation time to match; a patch with a
 * field context makes the item a field visit.
 */
export function createItem(
  id: string,
  patch: AgendaPatch,
  timezone: string,
  { updatedAt, revision }: Stamp,
): AgendaItem {
  if (!patch.title) throw refuse("agenda.invalidInput");
  return {
    id,
    title: patch.title,
    agendaType: patch.fieldContext ? "field_visit" : "task",
    agendaStatus: "open",
    canonicalStatus: "active",
    scheduledStart: null,
    scheduledEnd: null,
    dueAt: null,
    timezone,
    source: "local",
    syncState: "local_only",
    revision,
    tags: [],
    fieldContext: null,
    memoryArticleId: null,
    updatedAt,
    body: "",
    sourceRef: null,
    recurrence: null,
    reminder: null,
    recurrenceParentId: null,
    recurrenceOriginalStart: null,
    completedAt: patch.agendaStatus === "completed" ? updatedAt : null,
    archivedAt: null,
    createdAt: updatedAt,
    ...patch,
  };
}

/**
 * Builds the item in layers, where a later spread wins: the patch, then the fields that the kind
 * dictates, then the sync state. A complete whose patch also says open still ends up completed,
 * with its completion time set.
 */
export function applyKind(
  item: AgendaItem,
  kind: AgendaMutationKind,
  patch: AgendaPatch,
  { updatedAt, revision }: Stamp,
): AgendaItem {
  // An item that isn't archived can't be restored; the other kinds have no such precondition here.
  if (kind === "restore" && item.canonicalStatus !== "archived") throw refuse("agenda.invalidTransition");
  const changes: Partial<Record<AgendaMutationKind, Partial<AgendaItem>>> = {
    complete: { agendaStatus: "completed", completedAt: updatedAt },
    cancel: { agendaStatus: "cancelled", completedAt: null },
    archive: { canonicalStatus: "archived", archivedAt: updatedAt },
    restore: { canonicalStatus: "active", archivedAt: null },
  };
  // Kinds without an entry in the table, such as a plain update, add nothing beyond the patch.
  const patched = applyAgendaPatch(item, patch, updatedAt, revision);
  // The order matters for a restored Feishu task that was deleted remotely: it first gets
  // pending_push, then unlinking turns it into a local item with local_only. Put the other way
  // round, it would be queued for a push again.
  return {
    ...patched,
    ...(patch.agendaStatus === "open" && { completedAt: null }),
    ...changes[kind],
    ...(item.source === "feishu_task" && { syncState: "pending_push" }),
    // Feishu would refuse every change of the task that is gone.
    ...(kind === "restore" && item.syncState === "remote_deleted" && unlink(patched)),
  };
}

export function syncTargetFromContext(context: AgendaIdempotencyContext = {}): AgendaRemoteCreateTarget | null {
  // A context without the key means that no remote task is wanted. Once the key is there, its
  // value must have exactly the three expected members, with both ids non-blank, or the mutation
  // is refused.
  if (!Object.hasOwn(context, "syncTarget")) return null;
  const target = membersOf(context.syncTarget);
  const { source, accountId, containerId } = target;
  const isExact = hasExactKeys(target, ["source", "accountId", "containerId"]);
  if (!isExact || source !== "feishu_task" || !isNonBlank(accountId) || !isNonBlank(containerId))
    throw refuse("agenda.invalidInput");
  return { source, accountId, containerId };
}

export function assertCanBeCreatedRemotely(item: AgendaItem, target: AgendaRemoteCreateTarget): void {
  // An item with no pending target takes the requested one as its default, so the comparison
  // passes. If one is pending, the same target may be asked for again, but another containerId is
  // refused, which keeps one item from being aimed at two lists.
  const { agendaType, source, pendingRemoteCreate = target } = item;
  const canTakeIt = agendaType === "task" && source === "local" && isDeepStrictEqual(pendingRemoteCreate, target);
  if (!canTakeIt) throw refuse("agenda.invalidRemoteCreateTarget");
}

/** The next push makes a Feishu task of the item. */
export function applyRemoteCreateTarget(item: AgendaItem, target: AgendaRemoteCreateTarget | null): AgendaItem {
  // Without a target the same object is returned, its sync state untouched.
  return target ? { ...item, syncState: "pending_push", pendingRemoteCreate: target } : item;
}
