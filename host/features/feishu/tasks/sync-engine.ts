import type { AgendaItem } from "../../../../shared/agenda/item.ts";
import { nowIso } from "../../../core/clock.ts";
import { mapInSlices } from "../../../core/time-slices.ts";
import type { AgendaPendingPush, AgendaRemoteTaskMutation } from "../../agenda/sync/pending-pushes.ts";
import type { LocalAgendaSyncRepository } from "../../agenda/sync/sync-repository.ts";
import { type AgendaRemoteTaskChange, itemVersion, remoteDeletionConflict } from "../../agenda/sync/task-versions.ts";
import { hasCode, pendingPushError, policyError } from "../errors.ts";
import type { LarkTaskAdapter } from "./adapter.ts";
import { MY_TASKS, type TaskPullIssue } from "./read-task.ts";

const TASK_PUSH_BATCH_LIMIT = 50;

const isCreation = ({ remoteMutation }: AgendaPendingPush) => remoteMutation.kind === "create";

/** Carries tasks between Feishu and the agenda. Merging and conflicts are the repository's; this never compares versions. */
export class LarkTaskSyncEngine {
  readonly #adapter: LarkTaskAdapter;
  readonly #repository: LocalAgendaSyncRepository;
  readonly #onSkipped: (issue: TaskPullIssue) => void;
  #running: Promise<number> | null = null;
  #hasListedPushes = false;
  #needsAnotherRound = false;

  constructor(
    adapter: LarkTaskAdapter,
    repository: LocalAgendaSyncRepository,
    onSkipped: (issue: TaskPullIssue) => void,
  ) {
    this.#adapter = adapter;
    this.#repository = repository;
    this.#onSkipped = onSkipped;
  }

  /** Pulls, then pushes. Returns the number of tasks that Feishu has changed. Callers share a running sync. */
  sync(maySend: boolean): Promise<number> {
    // The caller may have saved an edit that the running push no longer sees.
    this.#needsAnotherRound ||= this.#hasListedPushes;
    this.#running ??= this.#runRounds(maySend);
    return this.#running;
  }

  async #runRounds(maySend: boolean): Promise<number> {
    let applied = 0;
    try {
      do {
        this.#needsAnotherRound = this.#hasListedPushes = false;
        applied += await this.#pull(maySend);
        this.#hasListedPushes = true;
        if (maySend) await this.#push(await this.#listPending());
      } while (this.#needsAnotherRound);
      return applied;
    } finally {
      this.#running = null;
      this.#hasListedPushes = false;
    }
  }

  async #pull(maySend: boolean): Promise<number> {
    const { tasks, issues } = await this.#adapter.pull([MY_TASKS]);
    issues.forEach(this.#onSkipped);
    const unsettledTitles = await this.#settleCreations(tasks, maySend);
    const applyNews = async (task: AgendaRemoteTaskChange) => {
      const item = await this.#itemOf(task);
      if (!item && unsettledTitles.has(task.title)) return false;
      if (item?.syncState === "conflict" || item?.syncState === "remote_deleted") return false;
      const isNews = task.kind === "deleted" ? item : item?.sourceRef?.remoteRevision !== task.remoteRevision;
      return isNews ? this.#apply(task, item) : false;
    };
    const outcomes = await this.#repository.asOneChange(() => mapInSlices(tasks, applyNews));
    return outcomes.filter(Boolean).length;
  }

  /**
   * A new task may be one that was created from here and whose answer was lost. Repeating that creation links it to its
   * item, before it could be taken in as a second one. Returns the titles of the creations that are still in doubt.
   */
  async #settleCreations(tasks: AgendaRemoteTaskChange[], maySend: boolean): Promise<Set<string | null>> {
    const listCreations = async () => (await this.#listPending()).filter(isCreation);
    const creations = await listCreations();
    if (creations.length === 0) return new Set();
    const items = await this.#repository.asOneChange(() => mapInSlices(tasks, (task) => this.#itemOf(task)));
    if (items.every(Boolean)) return new Set();
    if (maySend) await this.#push(creations);
    return new Set((await listCreations()).map(({ remoteMutation }) => remoteMutation.title));
  }

  #itemOf({ accountId, itemId }: AgendaRemoteTaskChange) {
    return this.#repository.getBySourceItem("feishu_task", accountId, itemId);
  }

  /** One task that the agenda can't hold must not stop all the others for good. */
  async #apply(task: AgendaRemoteTaskChange, item: AgendaItem | null): Promise<boolean> {
    try {
      if (task.kind === "deleted" && item) await this.#repository.saveRemoteDeletion(deletionOf(item, task));
      else await this.#repository.applyRemoteTask(task);
      return true;
    } catch (error) {
      if (!hasCode(error, "AGENDA_INVALID_INPUT")) throw error;
      this.#onSkipped({ path: task.itemId, reason: "refused by the agenda" });
      return false;
    }
  }

  async #listPending(): Promise<AgendaPendingPush[]> {
    const { accountId } = this.#adapter;
    const pending = await this.#repository.listPendingPushes("feishu_task", accountId);
    assertValidPendingBatch(pending, accountId);
    return pending;
  }

  async #push(pending: AgendaPendingPush[]): Promise<void> {
    for (const [index, { expectedLocalRevision, remoteMutation }] of pending
      .slice(0, TASK_PUSH_BATCH_LIMIT)
      .entries()) {
      const result = await this.#adapter.push(remoteMutation, index);
      // A change that may not have arrived stays pending. The next pull shows whether it did, and it is sent only if not.
      if (result.error?.code === "AGENDA_WRITE_FAILED") {
        await this.#reportIfDeleted(remoteMutation);
        continue;
      }
      await this.#repository.recordPushAcknowledgement({ expectedLocalRevision, result });
    }
  }

  /** An edit of a task that Feishu neither lists nor takes would wait for ever, so the user decides what becomes of it. */
  async #reportIfDeleted({ accountId, remoteItemId, expectedRemoteRevision }: AgendaRemoteTaskMutation): Promise<void> {
    if (!remoteItemId || !this.#adapter.isMissing(remoteItemId)) return;
    const item = await this.#repository.getBySourceItem("feishu_task", accountId, remoteItemId);
    const deletion = { remoteRevision: expectedRemoteRevision, updatedAt: nowIso() };
    if (item) await this.#repository.saveRemoteDeletion(deletionOf(item, deletion));
  }
}

function deletionOf(
  item: AgendaItem,
  { remoteRevision: revision, updatedAt }: Pick<AgendaRemoteTaskChange, "remoteRevision" | "updatedAt">,
) {
  const version = itemVersion(item);
  const remote = { ...version, revision, updatedAt, deleted: true };
  const conflictId = `remote-delete:${item.id}:${revision ?? "none"}`;
  return remoteDeletionConflict(conflictId, item.id, version, version, remote, updatedAt);
}

function assertValidPendingBatch(pending: AgendaPendingPush[], accountId: string): void {
  const mutations = pending.map(({ remoteMutation }) => remoteMutation);
  const repeats = (member: "mutationId" | "itemId" | "remoteItemId") => {
    const values = mutations.flatMap((mutation) => mutation[member] ?? []);
    return new Set(values).size < values.length;
  };
  if (mutations.some((mutation) => mutation.accountId !== accountId)) throw policyError("lark-task-pending-account");
  if (repeats("mutationId")) throw pendingPushError("lark-task-pending-mutation-id");
  if (repeats("itemId") || repeats("remoteItemId")) throw pendingPushError("lark-task-pending-identity");
}
