// The user's writes. They run one at a time, and tell the page when they have changed something.
import type { AgendaCloseoutAction, AgendaCloseoutResult } from "../../../shared/agenda/closeout.ts";
import type { AgendaConflictResolution } from "../../../shared/agenda/conflicts.ts";
import { AGENDA_TIMEZONE } from "../../../shared/agenda/item.ts";
import type {
  AgendaArchiveRequest,
  AgendaCompleteRequest,
  AgendaCompletionResult,
  AgendaMutation,
  AgendaMutationResult,
  AgendaSaveRequest,
} from "../../../shared/agenda/mutations.ts";
import { nowIso } from "../../core/clock.ts";
import type { CorvantaBackendHost as Host } from "../../corvanta-backend-host.ts";
import { applyCloseoutActions } from "./closeout/apply-actions.ts";
import { completeAndStoreMemory } from "./memory/completion-memory.ts";
import { invalidInput } from "./refusals.ts";
import { checkMutation, checkRequest } from "./request-checks.ts";
import type { AgendaIdempotencyContext } from "./store/local-mutations.ts";

/**
 * The shortest time between two progress events of a closeout.
 */
const PROGRESS_MS = 200;

const invalidateSnapshot = (host: Host) => host.agendaEvents.emit({ type: "snapshot-invalidated" });

/** Compares revisions and not outcomes: a write that fails at its commit has changed the item all the same. */
function changing<Result>(host: Host, itemIds: (string | null)[], write: () => Promise<Result>): Promise<Result> {
  // A file that can't be read has no revision; its write is refused with the reason.
  const revisionOf = (id: string | null) =>
    id &&
    host.agendaStore.getItem(id).then(
      (item) => item?.revision,
      () => null,
    );
  // Null and undefined both join as an empty string, so a missing item and an unreadable one look
  // alike: revisions 3 and none give "3,". If the write creates or changes one of the items, the
  // string differs.
  const revisions = async () => (await Promise.all(itemIds.map(revisionOf))).join();
  return host.agendaWriteLock(async () => {
    // Both readings are taken while the lock is held, so a write that waits for the same lock
    // can't be mistaken for this one's change.
    const before = await revisions();
    try {
      return await write();
    } finally {
      // Runs before an error from the write goes on to the caller, so the page is told of a
      // partial change even though the call is rejected.
      if ((await revisions()) !== before) invalidateSnapshot(host);
    }
  });
}

function mutateAgenda(
  host: Host,
  mutation: AgendaMutation,
  context?: AgendaIdempotencyContext,
): Promise<AgendaMutationResult> {
  return host.agendaWriteLock(async () => {
    // Must be asked before the write, since afterwards a repeat and a first run both count as
    // finished. A repeat changes nothing new, so the page isn't told again.
    const isRepeat = await host.agendaStore.hasFinished(mutation.mutationId);
    let isWritten = false;
    try {
      const result = await host.agendaStore.mutate(mutation, AGENDA_TIMEZONE, context);
      isWritten = true;
      return result;
    } finally {
      // Also when only the commit has failed.
      isWritten ||= await host.agendaStore.hasFinished(mutation.mutationId);
      // A mutation that was refused without being recorded leaves both flags false and sends no
      // event.
      if (!isRepeat && isWritten) invalidateSnapshot(host);
    }
  });
}

const contextOf = ({ syncTarget }: AgendaSaveRequest) => (syncTarget ? { syncTarget } : undefined);

export async function createAgendaItem(host: Host, request: AgendaSaveRequest): Promise<AgendaMutationResult> {
  // The request is checked before the lock is asked for. As the function is async, anything thrown
  // by the check reaches the caller as a rejected promise.
  return mutateAgenda(host, checkMutation(request, "create"), contextOf(request));
}

export async function updateAgendaItem(host: Host, request: AgendaSaveRequest): Promise<AgendaMutationResult> {
  return mutateAgenda(host, checkMutation(request, "update"), contextOf(request));
}

export async function restoreAgendaItem(
  host: Host,
  request: { mutation: AgendaMutation },
): Promise<AgendaMutationResult> {
  return mutateAgenda(host, checkMutation(request, "restore"));
}

export async function completeAgendaItem(host: Host, request: AgendaCompleteRequest): Promise<AgendaCompletionResult> {
  const mutation = checkMutation(request, "complete");
  const { memoryMode } = checkRequest(request, "memoryMode");
  // Storing a memory is a write of its own kind that doesn't go through mutateAgenda, so its
  // effect is found by comparing the item's revisions.
  if (memoryMode === "store")
    return changing(host, [mutation.itemId], () => completeAndStoreMemory(host.agendaStore, mutation));
  // With any other mode this is an ordinary mutation, and the memory fields of the answer are
  // filled in as not requested.
  const result = await mutateAgenda(host, mutation, { completionMemoryMode: "none" });
  return { mutation: result, memoryArticleId: null, memoryCommitSha: null, memoryIndexState: "not_requested" };
}

/** The local item is archived only once the remote task is gone. */
export async function archiveAgendaItem(host: Host, request: AgendaArchiveRequest): Promise<AgendaMutationResult> {
  const { remoteDisposition } = checkRequest(request, "remoteDisposition");
  const mutation = checkMutation(request, "archive");
  // Unless the remote task is to be deleted too, archiving is an ordinary mutation and needs none
  // of the steps below.
  if (remoteDisposition !== "delete_remote") return mutateAgenda(host, mutation);
  const store = host.agendaStore;
  return changing(host, [mutation.itemId], async () => {
    // A receipt exists only after the remote task was deleted.
    const earlier = await store.writer.finish(mutation.mutationId);
    if (earlier) return earlier;
    // A missing item gives an empty object, so it has no source and is refused below like an item
    // that was never linked to a remote task.
    const { revision, sourceRef } = (await store.getItem(mutation.itemId!)) ?? {};
    // The revision has to be compared before the remote call. Otherwise a request made from an
    // outdated view could delete the remote task and only then be refused locally.
    if (revision !== mutation.expectedRevision || !sourceRef)
      throw invalidInput("agenda.invalidRemoteDelete", "agenda-host-remote-delete");
    await host.agendaSourceCoordinator().deleteTask({
      source: "feishu_task",
      accountId: sourceRef.accountId,
      remoteItemId: sourceRef.itemId,
      confirmed: true,
    });
    // Comes last: if the remote deletion throws, the item isn't archived and no receipt is
    // written, so the request can be made again.
    return store.mutate(mutation);
  });
}

export async function applyAgendaCloseout(
  host: Host,
  request: { actions: AgendaCloseoutAction[] },
): Promise<AgendaCloseoutResult> {
  const { actions } = checkRequest(request, "actions");
  const itemIds = actions.map(({ itemId }) => itemId);
  const stop = new AbortController();
  // Put on the host before the lock is awaited, so a stop that arrives while this closeout still
  // waits for its turn already reaches its signal.
  host.agendaCloseoutStop = stop;
  let toldAt = Date.now();
  function onProgress(done: number): void {
    // Reports that come too soon are dropped and not queued. With calls 50, 150, 210 and 300 ms
    // after the start, only the one at 210 is sent.
    if (Date.now() - toldAt < PROGRESS_MS) return;
    toldAt = Date.now();
    host.agendaEvents.emit({ type: "closeout-progress", done, total: actions.length });
  }
  // Many new articles share a few refreshes of the index, which go on behind the closeout.
  const options = { now: nowIso(), signal: stop.signal, reindexTimeoutMs: 0, onProgress };
  // All items of the closeout are compared together, so the page gets one invalidation at the end,
  // however many of them changed.
  return changing(host, itemIds, () => applyCloseoutActions(host.agendaStore, actions, options));
}

/** What is done by then stays done. */
export function stopAgendaCloseout(host: Host): void {
  host.agendaCloseoutStop?.abort();
}

export async function confirmAgendaTodoMutation(
  host: Host,
  request: { candidateId: string },
): Promise<AgendaMutationResult> {
  const { candidateId } = checkRequest(request, "candidateId");
  // The service reports whether this very call made the change. A repeated confirmation returns
  // the same result without making the page reload.
  const { result, applied } = await host.agendaWriteLock(() => host.agendaTodoService.confirmWithStatus(candidateId));
  if (applied) invalidateSnapshot(host);
  return result;
}

export async function resolveAgendaConflict(
  host: Host,
  request: { conflictId: string; resolution: AgendaConflictResolution },
): Promise<AgendaMutationResult> {
  const { conflictId, resolution } = checkRequest(request, "conflictId", "resolution");
  const result = await host.agendaWriteLock(() => host.agendaSyncRepository.resolveConflict(conflictId, resolution));
  // Reached only when the conflict was resolved; a rejection leaves the page's snapshot as it is.
  invalidateSnapshot(host);
  return result;
}
