/*
 * Brings pulled Feishu tasks into the vault, hands out local edits as pushes and books what became
 * of them. A pulled task whose item has no unsent edits goes straight into the item; otherwise it
 * is compared with the stored base and either merged or kept as a conflict until a resolution
 * closes it. RemoteTaskWrites changes the items, while SyncRecords keeps bases, conflicts, markers
 * and listed creates beside them in the same store. A create has to be listed before its outcome
 * is acknowledged, because the listing records the content it was handed out with.
 */
import type { AgendaConflictResolution, AgendaSyncConflict } from "../../../../shared/agenda/conflicts.ts";
import type { AgendaItem, AgendaItemSource } from "../../../../shared/agenda/item.ts";
import type { AgendaMutation, AgendaMutationResult } from "../../../../shared/agenda/mutations.ts";
import { shortDigest } from "../digests.ts";
import {
  type AgendaPushAcknowledgement,
  type AgendaPushResult,
  assertAgendaPushAcknowledgementContract,
} from "../items/contracts.ts";
import { notFound, remoteConflict } from "../refusals.ts";
import type { AgendaStore } from "../store/agenda-store.ts";
import { type AgendaPendingPush, isPendingForSource, pendingMutation, pendingPush } from "./pending-pushes.ts";
import { assertResolutionFits, hasUnsentEdits, isLinkedTo, RemoteTaskWrites } from "./remote-task-writes.ts";
import { SyncRecords } from "./sync-records.ts";
import {
  type AgendaRemoteTaskChange,
  compareTaskVersions,
  haveSameContent,
  itemVersion,
  remoteDeletionConflict,
  remoteVersion,
} from "./task-versions.ts";

/** The local end of the sync with Feishu's tasks. Every operation can be repeated after it was cut off. */
export class LocalAgendaSyncRepository {
  readonly #store: AgendaStore;
  readonly #writes: RemoteTaskWrites;
  readonly #records: SyncRecords;

  constructor({ store }: { store: AgendaStore }) {
    this.#store = store;
    this.#writes = new RemoteTaskWrites(store);
    this.#records = new SyncRecords(store.vault);
  }

  /** Run a whole pull or push in it: its writes then share a few commits, and the folders are listed once. */
  async asOneChange<Result>(work: () => Promise<Result>): Promise<Result> {
    // A change opened inside another joins it, which lets the methods below wrap their own writes
    // and still be called from a pull that does the same.
    return (await this.#store.vault.change("sync the agenda with Feishu", work)).result;
  }

  getBySourceItem(source: AgendaItemSource, accountId: string, remoteItemId: string): Promise<AgendaItem | null> {
    return this.#store.findItem((item) => item.source === source && isLinkedTo(item, accountId, remoteItemId));
  }

  applyRemoteTask(change: AgendaRemoteTaskChange): Promise<AgendaMutationResult> {
    return this.#mutationAsOneChange(async () => {
      // A deletion has no content to compare, and remoteVersion would refuse it, so it is passed
      // on before the look at unsent edits.
      if (change.kind === "deleted") return this.#writes.applyRemoteTask(change);
      const local = await this.getBySourceItem("feishu_task", change.accountId, change.itemId);
      if (local && hasUnsentEdits(local)) return this.#merge(local, change);
      // The item serves as the base here, so a start planned after the deadline survives a pull
      // without one: with a deadline on 9 March and a local start on 10 March, the version keeps
      // 10 March.
      const remote = remoteVersion(change, local);
      const baseHash = await this.#records.persistBase(remote);
      // The start comes from the version, not from the raw change. Otherwise the item would lose a
      // start that its base still has, and the two would differ without an edit.
      return this.#writes.applyRemoteTask({ ...change, scheduledStart: remote.scheduledStart, baseHash });
    });
  }

  /**
   * Notes no listed creates, unlike listPendingPushes. The outcome of a create that was seen
   * through this list alone is dropped if the item changes in the meantime.
   */
  async listPendingMutations(source: AgendaItemSource, accountId?: string): Promise<AgendaMutation[]> {
    const mutations: AgendaMutation[] = [];
    for await (const { item, push } of this.#pending(source, accountId))
      mutations.push(pendingMutation(item, push.remoteMutation));
    return mutations;
  }

  listPendingPushes(source: AgendaItemSource, accountId?: string): Promise<AgendaPendingPush[]> {
    return this.asOneChange(async () => {
      const pushes: AgendaPendingPush[] = [];
      for await (const { item, push } of this.#pending(source, accountId)) {
        // Noted before the push leaves this method, since the item may be edited while the create
        // is under way.
        if (push.remoteMutation.kind === "create") await this.#noteListedCreate(item, push.remoteMutation.mutationId);
        pushes.push(push);
      }
      return pushes;
    });
  }

  /** Records an outcome without a new base. */
  async markPushResult(result: AgendaPushResult): Promise<void> {
    const pending = await this.#findPending(result.mutationId);
    if (!pending) throw notFound(`agenda-push-${result.mutationId}`, "agenda.pendingMutationNotFound");
    await this.#writes.markPushResult(pending.item.id, pending.item.revision, result);
  }

  /** The outcome of a push from an older revision is ignored, unless it created the task: that must not happen twice. */
  async recordPushAcknowledgement(acknowledgement: AgendaPushAcknowledgement): Promise<void> {
    assertAgendaPushAcknowledgementContract(acknowledgement);
    const { expectedLocalRevision, result } = acknowledgement;
    await this.asOneChange(async () => {
      // No match leaves `item` undefined and ends in the silent return below, whereas
      // markPushResult throws for an unknown mutation.
      const { item, recreatedAfter } = (await this.#findPending(result.mutationId)) ?? {};
      const isApplied = result.status === "applied";
      // Stays null for updates, so a record found here tells that the push was a create and lets
      // it pass the revision check.
      const created = isApplied ? await this.#records.read("ListedCreates", result.mutationId) : null;
      if (!item || (item.revision !== expectedLocalRevision && !created)) return;
      if (!isApplied) return this.#writes.markPushResult(item.id, item.revision, result);
      // Without a record the revisions are equal, so the item as it stands is what was sent.
      const sent = created?.version ?? itemVersion(item);
      const baseHash = await this.#records.persistBase({ ...sent, revision: result.remoteRevision });
      // Two ways to be behind: an earlier attempt held other content and may be the one Feishu
      // kept, or the item was edited after the last listing. Create "A", retry as "B": even if the
      // item still says "B", it has to be sent once more.
      const isBehind = created?.hasVaried || !haveSameContent(sent, itemVersion(item));
      await this.#writes.markPushResult(item.id, item.revision, result, { baseHash, isBehind });
      // The intent has done its work once the new task is linked. Left active, it would keep
      // asking for a create.
      if (recreatedAfter)
        await this.#records.mark("RecreateIntents", { itemId: item.id, conflictId: recreatedAfter, active: false });
    });
  }

  saveConflict(conflict: AgendaSyncConflict): Promise<void> {
    return this.asOneChange(() => this.#open("Conflicts", conflict));
  }

  saveRemoteDeletion(reported: AgendaSyncConflict): Promise<void> {
    const { conflictId, itemId, remote, detectedAt } = reported;
    return this.asOneChange(async () => {
      if (!remote.deleted) return this.#open("RemoteDeletions", reported);
      const item = await this.#store.getItem(itemId);
      if (!item) throw notFound(`agenda-remote-delete-${shortDigest(itemId)}`);
      // Every pull reports the deletion again. Once resolved, it must not put the item into a conflict that can't be closed.
      if (await this.#records.read("ConflictResolutions", conflictId)) return;
      // The base stored for the item wins over the reported one, and the local side is read
      // afresh, so the conflict shows the item as it is now.
      const base = (await this.#records.readBase(item.sourceRef?.baseHash)) ?? reported.base;
      await this.#open(
        "RemoteDeletions",
        remoteDeletionConflict(conflictId, itemId, base, itemVersion(item), remote, detectedAt),
      );
      await this.#writes.markRemoteTaskState(itemId, item.revision, conflictId, detectedAt, "remote_deleted");
    });
  }

  /** Null once it is resolved. */
  async getConflict(conflictId: string): Promise<AgendaSyncConflict | null> {
    // Checked first because the conflict record itself is never removed here: a closed conflict is
    // told from an open one by its resolution alone.
    if (await this.#records.read("ConflictResolutions", conflictId)) return null;
    return (await this.#records.read("Conflicts", conflictId)) ?? this.getRemoteDeletion(conflictId);
  }

  async getActiveConflictForItem(itemId: string): Promise<AgendaSyncConflict | null> {
    // The marker may still be active after a cut between writing the resolution and clearing the
    // marker; getConflict then returns null, so the item counts as having no open conflict.
    const conflictId = await this.#records.markedConflict("ActiveConflicts", itemId);
    const conflict = conflictId ? await this.getConflict(conflictId) : null;
    return conflict?.itemId === itemId ? conflict : null;
  }

  /**
   * Returns the record even after it was resolved; getConflict is the one that hides it.
   */
  getRemoteDeletion(conflictId: string): Promise<AgendaSyncConflict | null> {
    return this.#records.read("RemoteDeletions", conflictId);
  }

  resolveConflict(conflictId: string, resolution: AgendaConflictResolution): Promise<AgendaMutationResult> {
    return this.#mutationAsOneChange(async () => {
      const conflict = await this.getConflict(conflictId);
      if (!conflict) throw notFound(`agenda-conflict-${shortDigest(conflictId)}`, "agenda.conflictNotFound");
      // Comes before the first write, so a refused choice leaves the conflict and its markers
      // untouched.
      assertResolutionFits(conflict, resolution);
      const { itemId, remote } = conflict;
      const { kind } = resolution;
      const remoteBaseHash = remote.deleted ? null : await this.#records.persistBase(remote);
      // Also switches off the intent that an earlier, failed choice left behind.
      await this.#records.mark("RecreateIntents", { itemId, conflictId, active: kind === "recreate_remote" });
      const result = await this.#writes.resolveRemoteTaskConflict(conflict, resolution, remoteBaseHash);
      // Written after the item. If the item write fails, the conflict is still open and another
      // choice can be made; the other order would close it with nothing done.
      await this.#records.write("ConflictResolutions", conflictId, {
        conflictId,
        itemId,
        kind,
        resolvedAt: result.item.updatedAt,
      });
      await this.#records.mark("ActiveConflicts", { itemId, conflictId, active: false });
      return result;
    });
  }

  async #mutationAsOneChange(work: () => Promise<AgendaMutationResult>): Promise<AgendaMutationResult> {
    const { result, commitSha } = await this.#store.vault.change("sync an agenda item with Feishu", work);
    // The commit of the whole change replaces the one in the inner result, as it also covers the
    // bases and markers.
    return { ...result, commitSha };
  }

  async #merge(item: AgendaItem, change: AgendaRemoteTaskChange): Promise<AgendaMutationResult> {
    const { id: itemId, revision } = item;
    const base = await this.#records.readBase(item.sourceRef?.baseHash);
    // Without the common base nobody can tell which side changed a field, so the pull is refused
    // rather than one side overwritten.
    if (!base) throw remoteConflict(`agenda-missing-task-base-${shortDigest(itemId)}`);
    const local = itemVersion(item);
    // The link is added because it tells whether the deadline is a whole day, which decides if a
    // late start is kept.
    const remote = remoteVersion(change, { ...base, sourceRef: item.sourceRef });
    const baseHash = await this.#records.persistBase(remote);
    const comparison = compareTaskVersions(base, local, remote);
    // Feishu's version becomes the new base, so the local edits still differ from it and stay to
    // be sent. Base title "A" without deadline, local deadline 9:00, remote title "B": the patch
    // holds "B" and 9:00, and only the deadline is new to Feishu.
    if (comparison.kind === "merged")
      return this.#writes.mergePendingRemoteTask(itemId, revision, { ...change, baseHash }, comparison.patch);
    // Built from item and remote revision, so a repeated pull of the same revision rewrites its
    // conflict instead of adding another.
    const conflictId = `task-conflict:${itemId}:${change.remoteRevision ?? "none"}`;
    const { changedFields } = comparison;
    await this.saveConflict({
      conflictId,
      itemId,
      source: "feishu_task",
      base,
      local,
      remote,
      changedFields,
      detectedAt: change.updatedAt,
    });
    return this.#writes.markRemoteTaskState(itemId, revision, conflictId, change.updatedAt, "conflict");
  }

  async #open(category: "Conflicts" | "RemoteDeletions", conflict: AgendaSyncConflict): Promise<void> {
    const { conflictId, itemId } = conflict;
    // The record goes in before the marker, so a cut between them leaves no marker pointing to a
    // conflict that doesn't exist.
    await this.#records.write(category, conflictId, conflict);
    await this.#records.mark("ActiveConflicts", { itemId, conflictId, active: true });
  }

  async *#pending(source: AgendaItemSource, accountId?: string) {
    for (const item of await this.#store.listItems()) {
      if (!isPendingForSource(item, source, accountId)) continue;
      const recreatedAfter = await this.#records.markedConflict("RecreateIntents", item.id);
      yield { item, recreatedAfter, push: pendingPush(item, recreatedAfter) };
    }
  }

  async #findPending(mutationId: string) {
    // Pushes are derived anew from the items, so an id is found just as long as its item still
    // yields that mutation. No account is given, as a result doesn't name one.
    for await (const pending of this.#pending("feishu_task"))
      if (pending.push.remoteMutation.mutationId === mutationId) return pending;
    return null;
  }

  /** Feishu answers a repeated create with the task of the first one that reached it, whatever the repeat holds. */
  async #noteListedCreate(item: AgendaItem, mutationId: string): Promise<void> {
    const version = itemVersion(item);
    const earlier = await this.#records.read("ListedCreates", mutationId);
    // An equal version returns without a write and so keeps `hasVaried`: listing "A", "B", "B"
    // stores false, then true, and leaves it true.
    if (earlier && haveSameContent(earlier.version, version)) return;
    await this.#records.write("ListedCreates", mutationId, { version, hasVaried: earlier !== null });
  }
}
