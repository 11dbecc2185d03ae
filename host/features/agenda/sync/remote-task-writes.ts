// The store's writes on behalf of the Feishu sync. Each derives its mutation id from its arguments, so each can be repeated.
import type { AgendaConflictResolution, AgendaSyncConflict } from "../../../../shared/agenda/conflicts.ts";
import { AGENDA_TIMEZONE, type AgendaItem, isDueAllDay } from "../../../../shared/agenda/item.ts";
import type { AgendaMutationResult, AgendaPatch } from "../../../../shared/agenda/mutations.ts";
import { isNonBlank } from "../../../../shared/rules.ts";
import { KeyedLocks } from "../../../core/keyed-locks.ts";
import { derivedId, shortDigest } from "../digests.ts";
import type { AgendaPushResult } from "../items/contracts.ts";
import { endFitsStart } from "../items/item-rules.ts";
import { applyAgendaPatch } from "../items/patch.ts";
import { invalidInput, notFound, remoteConflict, revisionConflict } from "../refusals.ts";
import { type AgendaStore, requireRevision } from "../store/agenda-store.ts";
import { createItem, type Stamp, unlink } from "../store/local-mutations.ts";
import { type AgendaRemoteTaskChange, sourceRefOf } from "./task-versions.ts";

const pulled = { kind: "pull", actor: "system_sync" } as const;

/**
 * A deletion gets a log kind of its own, while a conflict is noted as a pull. The keys are also
 * the sync states that the item receives.
 */
const markedStates = {
  conflict: { kind: "pull", errorCode: "AGENDA_REMOTE_CONFLICT" },
  remote_deleted: { kind: "remote_delete_detected", errorCode: "AGENDA_REMOTE_DELETED" },
} as const;

/**
 * Looked up by the status of a push result: syncState is for the item, logged is for its log
 * entry. A deleted task counts as a failure in the log, though the item gets a state of its own.
 */
const pushOutcomes = {
  applied: { syncState: "synced", logged: "success" },
  conflict: { syncState: "conflict", logged: "conflict" },
  deleted: { syncState: "remote_deleted", logged: "failure" },
  failed: { syncState: "error", logged: "failure" },
} as const;

/** An edit whose push has failed still waits to be sent. */
export const hasUnsentEdits = ({ syncState }: AgendaItem): boolean =>
  syncState === "pending_push" || syncState === "error";

/**
 * Both ids have to match, as the same task id under another account is another link. An item
 * without a sourceRef matches nothing.
 */
export function isLinkedTo({ sourceRef }: AgendaItem, accountId: string, remoteItemId: string): boolean {
  return sourceRef?.itemId === remoteItemId && sourceRef.accountId === accountId;
}

export function assertResolutionFits(
  { conflictId, remote }: AgendaSyncConflict,
  { kind }: AgendaConflictResolution,
): void {
  // One kind is ruled out on each side: a deleted task leaves nothing to merge with, and
  // recreating one that still exists would make a second.
  if (kind !== (remote.deleted ? "merge" : "recreate_remote")) return;
  throw invalidInput("agenda.invalidConflictResolution", `agenda-conflict-${shortDigest(conflictId)}`);
}

/**
 * Turns each step of the sync into one write through the store's writer, made of a mutation id, a
 * payload, an item id and a plan. The plan receives the item as found for the write and returns
 * its next state along with what to log. The checks sit inside the plan, so they judge that item
 * and not a copy the caller read earlier; a throw there means there is no new state to write.
 */
export class RemoteTaskWrites {
  readonly #store: AgendaStore;
  /** Keeps two pulls of one task apart, also while it has no item that could be locked. */
  readonly #sourceLocks = new KeyedLocks();

  constructor(store: AgendaStore) {
    this.#store = store;
  }

  applyRemoteTask(change: AgendaRemoteTaskChange): Promise<AgendaMutationResult> {
    const store = this.#store;
    const { accountId, itemId, title, body, scheduledStart, dueAt, completed } = change;
    const mutationId = derivedId("remote-", change);

    function itemAfter(local: AgendaItem | null, stamp: Stamp): AgendaItem {
      // Comes before the deletion too, since either kind of pull would discard edits that Feishu
      // hasn't received. Such edits go through mergePendingRemoteTask instead.
      if (local && hasUnsentEdits(local)) throw remoteConflict(mutationId);
      if (change.kind === "deleted") {
        if (!local) throw notFound(mutationId);
        return { ...local, syncState: "remote_deleted", ...stamp };
      }
      // An empty body is accepted; only null is refused.
      if (!isNonBlank(title) || body === null) throw invalidInput("agenda.invalidRemoteTask", mutationId);
      // A new item starts with just its title, and the patch below adds the rest, so new and known
      // items take the same path.
      const base = local ?? createItem(store.nextId(), { title }, AGENDA_TIMEZONE, stamp);
      const patched = applyRemotePatch(
        base,
        { title, body, scheduledStart, dueAt, agendaStatus: completed ? "completed" : "open" },
        stamp,
      );
      return {
        ...patched,
        completedAt: completed ? stamp.updatedAt : null,
        source: "feishu_task",
        syncState: "synced",
        sourceRef: sourceRefOf(change),
      };
    }

    // The search and the write share one lock. Otherwise two first pulls of the same task could
    // both find no item and each create one.
    return this.#sourceLocks.withLock(`source:${accountId}:${itemId}`, async () => {
      const linked = await store.findItem((item) => isLinkedTo(item, accountId, itemId));
      return store.writer.write({
        mutationId,
        payload: change,
        itemId: linked?.id ?? null,
        plan: async (local) => ({ item: itemAfter(local, store.stamp()), logged: pulled }),
      });
    });
  }

  /**
   * Takes a newer remote version into an item with edits still to be sent, the case that
   * applyRemoteTask refuses. The caller has merged the fields into the patch already. The item
   * goes on waiting for its push, but its sourceRef moves to the pulled version.
   */
  async mergePendingRemoteTask(
    itemId: string,
    expectedRevision: string,
    change: AgendaRemoteTaskChange,
    patch: AgendaPatch,
  ): Promise<AgendaMutationResult> {
    if (change.kind !== "upsert") throw invalidInput("agenda.invalidRemoteTask", "agenda-remote-merge");
    const payload = { itemId, expectedRevision, change, patch };
    const mutationId = derivedId("remote-merge-", payload);
    return this.#store.writer.write({
      mutationId,
      payload,
      itemId,
      plan: async (found) => {
        const current = requireRevision(found, expectedRevision, mutationId);
        // Without unsent edits there is nothing to merge, and the state set below would queue a
        // needless push.
        if (!hasUnsentEdits(current)) throw revisionConflict(mutationId);
        if (!isLinkedTo(current, change.accountId, change.itemId))
          throw invalidInput("agenda.invalidRemoteTask", mutationId);
        const merged = applyRemotePatch(current, patch, this.#store.stamp());
        // False or null adds nothing in the spread below, so allDayDueAt is set here only for a
        // deadline without a time. It comes from the merged item because the date may differ from
        // the one in the pulled change.
        const allDayDueAt = isDueAllDay(merged) && merged.dueAt;
        return {
          item: {
            ...merged,
            syncState: "pending_push",
            sourceRef: { ...sourceRefOf(change), ...(allDayDueAt && { allDayDueAt }) },
          },
          logged: pulled,
        };
      },
    });
  }

  markRemoteTaskState(
    itemId: string,
    expectedRevision: string,
    conflictId: string,
    detectedAt: string,
    syncState: keyof typeof markedStates,
  ): Promise<AgendaMutationResult> {
    // detectedAt is left out: meeting the same conflict again at a later time has to give the same
    // mutation id.
    const payload = { itemId, expectedRevision, conflictId, syncState };
    const mutationId = derivedId("remote-state-", payload);
    return this.#store.writer.write({
      mutationId,
      payload,
      itemId,
      plan: async (found) => {
        const current = requireRevision(found, expectedRevision, mutationId);
        if (current.source !== "feishu_task") throw revisionConflict(mutationId);
        return {
          item: { ...current, syncState, ...this.#store.stamp() },
          logged: { ...markedStates[syncState], actor: "system_sync", result: "conflict", occurredAt: detectedAt },
        };
      },
    });
  }

  /**
   * Carries out the user's choice in one of three ways. A deleted task is left to afterDeletion,
   * accept_remote takes over the remote fields and is synced at once, and keeping or merging
   * leaves the item waiting for a push. In the last two cases the sourceRef moves to the remote
   * version of the conflict, so the next push builds on that one.
   */
  resolveRemoteTaskConflict(
    conflict: AgendaSyncConflict,
    resolution: AgendaConflictResolution,
    remoteBaseHash: string | null,
  ): Promise<AgendaMutationResult> {
    const { conflictId, itemId, remote } = conflict;
    const payload = { conflictId, resolution, remoteBaseHash };
    const mutationId = derivedId("resolve-", payload);

    function itemAfter(current: AgendaItem, stamp: Stamp): AgendaItem {
      const { sourceRef, syncState } = current;
      // The item must still be in the state that this conflict describes; one that has been
      // resolved or has changed sides is refused.
      if (!sourceRef || syncState !== (remote.deleted ? "remote_deleted" : "conflict"))
        throw revisionConflict(mutationId);
      if (remote.deleted) return { ...current, ...stamp, ...afterDeletion(current, resolution.kind, stamp.updatedAt) };
      const rebased = { ...sourceRef, remoteRevision: remote.revision, baseHash: remoteBaseHash };
      if (resolution.kind === "accept_remote") {
        // These three describe the remote version and not the task's content, so they mustn't
        // reach the patch.
        const { revision: _revision, updatedAt: _updatedAt, deleted: _deleted, ...patch } = remote;
        return { ...applyRemotePatch(current, patch, stamp), syncState: "synced", sourceRef: rebased };
      }
      // Doesn't go through applyRemotePatch, so an end that doesn't fit the start isn't quietly
      // dropped from the user's own version. keep_local has no fields to change and passes an
      // empty patch.
      const kept = applyAgendaPatch(
        current,
        resolution.kind === "merge" ? resolution.patch : {},
        stamp.updatedAt,
        stamp.revision,
      );
      return { ...withCompletionTime(kept), syncState: "pending_push", sourceRef: rebased };
    }

    return this.#store.writer.write({
      mutationId,
      payload,
      itemId,
      plan: async (found) => {
        const item = itemAfter(
          requireRevision(found, resolution.expectedLocalRevision, mutationId),
          this.#store.stamp(),
        );
        // A kept or merged version has yet to reach Feishu and is logged as pending, while
        // accept_remote is complete with this write.
        return {
          item,
          logged: { kind: "resolve_conflict", actor: "user", result: hasUnsentEdits(item) ? "pending" : "success" },
        };
      },
    });
  }

  /** Without a base hash the item keeps its base. `isBehind` says that Feishu may lack some of the item's edits. */
  async markPushResult(
    itemId: string,
    expectedRevision: string,
    result: AgendaPushResult,
    { baseHash, isBehind }: { baseHash?: string; isBehind?: boolean } = {},
  ): Promise<void> {
    // The revision belongs in the id because a repeated create keeps its push id; without it, the
    // result of a second try would pass for that of the first.
    const mutationId = `mark-push:${result.mutationId}:${expectedRevision}`;
    const { status, remoteItemId, remoteRevision, error } = result;
    const syncState = isBehind ? "pending_push" : pushOutcomes[status].syncState;

    function itemAfter(current: AgendaItem): AgendaItem {
      // Both are taken out of item, so a pendingRemoteCreate is gone from the results built on it
      // below.
      const { pendingRemoteCreate: target, sourceRef, ...item } = current;
      // No target means the item has a link already. A task created anew after a deletion also
      // comes this way, and its new remote id replaces the old one. Whatever the result leaves out
      // keeps its former value.
      if (!target) {
        const moved = sourceRef && {
          ...sourceRef,
          itemId: remoteItemId ?? sourceRef.itemId,
          remoteRevision: remoteRevision ?? sourceRef.remoteRevision,
          baseHash: baseHash ?? sourceRef.baseHash,
        };
        return { ...item, syncState, sourceRef: moved };
      }
      // The item keeps its target and its sync state, so the create can be tried again.
      if (status === "failed") return current;
      // A create can only be acknowledged as applied and with a remote id, as there would be
      // nothing to link the item to otherwise.
      if (status !== "applied" || !isNonBlank(remoteItemId))
        throw invalidInput("agenda.invalidPushAcknowledgement", mutationId);
      const { source, accountId, containerId } = target;
      return {
        ...item,
        source,
        syncState,
        sourceRef: { accountId, containerId, itemId: remoteItemId, remoteRevision, baseHash: baseHash ?? null },
      };
    }

    await this.#store.writer.write({
      mutationId,
      payload: { itemId, expectedRevision, result, baseHash },
      itemId,
      // The push is made again after an interruption, and may then have another outcome.
      judgeReceipt: (receipt) => (receipt.result ? "refuse" : "replace"),
      // The stamp is spread last, so a failed push gives the item a new revision as well.
      plan: async (found) => ({
        item: { ...itemAfter(requireRevision(found, expectedRevision, mutationId)), ...this.#store.stamp() },
        logged: {
          kind: "push",
          actor: "system_sync",
          result: pushOutcomes[status].logged,
          errorCode: error?.code ?? null,
        },
      }),
    });
  }
}

/**
 * keep_local cuts the link, recreate_remote leaves the item waiting for a push, and any other kind
 * archives it as cancelled. A merge would end up there too, so it has to be ruled out beforehand,
 * as assertResolutionFits does.
 */
function afterDeletion(item: AgendaItem, kind: AgendaConflictResolution["kind"], now: string): Partial<AgendaItem> {
  if (kind === "keep_local") return unlink(item);
  if (kind === "recreate_remote") return { syncState: "pending_push" };
  return { agendaStatus: "cancelled", canonicalStatus: "archived", completedAt: null, archivedAt: now };
}

/** Feishu knows no end. One that no longer fits the start is dropped, or this task would stop every pull. */
function applyRemotePatch(item: AgendaItem, patch: AgendaPatch, { updatedAt, revision }: Stamp): AgendaItem {
  // Tests the item with the patch applied, since a new start can clash with an end that was there
  // before. If an item from 9:00 to 10:00 is moved to start at 11:00, its end becomes null.
  const fitting = endFitsStart({ ...item, ...patch }) ? patch : { ...patch, scheduledEnd: null };
  return withCompletionTime(applyAgendaPatch(item, fitting, updatedAt, revision));
}

function withCompletionTime(item: AgendaItem): AgendaItem {
  // A completed item keeps the completion time it has, and one without takes the time of this
  // change. In any other status the time is cleared, so completing the item again later sets a new
  // one.
  return { ...item, completedAt: item.agendaStatus === "completed" ? (item.completedAt ?? item.updatedAt) : null };
}
