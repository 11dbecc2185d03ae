/*
 * Carries out the choices made when closing the day and returns one row for each action, in the
 * order given. A fixed number of workers draw actions from a shared iterator within a single vault
 * change, and a lock for each item keeps them from working on the same item at once. An action
 * becomes an ordinary agenda mutation whose id is derived from its content, so a repeated action
 * finds its earlier receipt. Errors turn into failed rows before they reach the vault change, so
 * the rest can still be committed.
 */
import type {
  AgendaCloseoutAction,
  AgendaCloseoutResult,
  AgendaCloseoutRow,
} from "../../../../shared/agenda/closeout.ts";
import { AgendaDomainError } from "../../../../shared/agenda/errors.ts";
import type { AgendaItem } from "../../../../shared/agenda/item.ts";
import type { AgendaMutation, AgendaMutationResult, AgendaPatch } from "../../../../shared/agenda/mutations.ts";
import {
  DAY_MS,
  daysBetween,
  floatingTimeAt,
  isoInZone,
  localDate,
  wallTimeToInstant,
} from "../../../../shared/zoned-time.ts";
import { KeyedLocks } from "../../../core/keyed-locks.ts";
import { derivedId } from "../digests.ts";
import { completeAndStoreMemory, storeMemory } from "../memory/completion-memory.ts";
import { invalidInput, notFound } from "../refusals.ts";
import type { AgendaStore } from "../store/agenda-store.ts";

/** Each item waits for the disk several times, which as many others can use. */
const ITEMS_AT_ONCE = 12;

export interface CloseoutOptions {
  /**
   * One time for the whole run: it dates the mutations and decides what tomorrow is, even if the
   * work passes midnight.
   */
  now: string;
  reindexTimeoutMs?: number;
  /** What hasn't begun by then fails, and can be tried again. */
  signal?: AbortSignal;
  /**
   * Counts the finished actions, failed ones included.
   */
  onProgress?(done: number): void;
}

const closeoutStopped = (diagnosticsId: string) =>
  new AgendaDomainError("AGENDA_RUNTIME_CANCELLED", "agenda.closeoutStopped", true, diagnosticsId);

/** The same action always gets the same id, so sending it again changes nothing. */
const closeoutMutationId = (action: AgendaCloseoutAction) => derivedId("closeout-", action);

/**
 * The actions begin in their order, those of one item one after the other, and share one commit. A failure is a row of the
 * result, and stops no other action.
 */
export async function applyCloseoutActions(
  store: AgendaStore,
  actions: readonly AgendaCloseoutAction[],
  options: CloseoutOptions,
): Promise<AgendaCloseoutResult> {
  // Filled by index, because actions may finish in another order than they began.
  let results: AgendaCloseoutRow[] = [];
  let done = 0;
  const locks = new KeyedLocks();
  // Shared by the workers on purpose: an iterator hands out each entry once, so no action is done
  // twice. A separate one for each worker would repeat them all.
  const waiting = actions.entries();
  async function workOff(): Promise<void> {
    for (const [index, action] of waiting) {
      // The lock is asked for in the same step that draws the action, so actions on one item queue
      // up in their given order.
      results[index] = await locks.withLock(action.itemId, () => rowOf(store, action, options));
      options.onProgress?.(++done);
    }
  }
  try {
    const { commitSha } = await store.vault.change("close the day", () =>
      Promise.all(Array.from({ length: ITEMS_AT_ONCE }, workOff)),
    );
    // The commit exists only after the change has ended, so its id is filled in here, also in
    // receipts that came from an earlier attempt.
    for (const { mutation } of results) if (mutation) mutation.commitSha = commitSha;
  } catch (error) {
    // When the change fails as a whole, rows already marked as applied must not stand, so they
    // become failures with the common error. Rows with an error of their own keep it, and actions
    // that never got a row receive one.
    results = actions.map((action, index) => (results[index]?.error ? results[index] : failedRow(action, error)));
  }
  const failed = results.filter(({ error }) => error).length;
  return { applied: results.length - failed, failed, results };
}

async function rowOf(
  store: AgendaStore,
  action: AgendaCloseoutAction,
  options: CloseoutOptions,
): Promise<AgendaCloseoutRow> {
  // Looked at once the item's lock is held, so an action that waited for its turn still notices
  // the stop. One that has begun runs to its end.
  if (options.signal?.aborted) return failedRow(action, closeoutStopped(closeoutMutationId(action)));
  return applyCloseoutAction(store, action, options).then(
    (mutation) => ({ itemId: action.itemId, status: "applied", mutation, error: null }),
    (error) => failedRow(action, error),
  );
}

/**
 * A domain error keeps its envelope. Anything else becomes a general write failure, so its own
 * message doesn't get into the result.
 */
function failedRow(action: AgendaCloseoutAction, error: unknown): AgendaCloseoutRow {
  const { envelope } =
    error instanceof AgendaDomainError
      ? error
      : new AgendaDomainError("AGENDA_WRITE_FAILED", "agenda.closeoutWriteFailed", true, closeoutMutationId(action));
  return { itemId: action.itemId, status: "failed", mutation: null, error: envelope };
}

async function applyCloseoutAction(
  store: AgendaStore,
  action: AgendaCloseoutAction,
  { now, reindexTimeoutMs }: CloseoutOptions,
): Promise<AgendaMutationResult> {
  const { kind, itemId, expectedRevision } = action;
  const mutationId = closeoutMutationId(action);
  // A retry has another request time, so it has to go on from the first attempt's receipt.
  const earlier = await store.writer.finish(mutationId);
  // The common base. Completing and archiving replace the kind, while rescheduling and rolling
  // forward stay updates and replace the patch.
  const mutation: AgendaMutation = {
    mutationId,
    kind: "update",
    itemId,
    expectedRevision,
    patch: null,
    requestedAt: now,
  };
  // Comes before the return of an earlier receipt, because that receipt only proves the
  // completion. The memory may still be unsaved, so storeMemory goes on from there.
  if (kind === "complete_with_memory") {
    const completion = earlier
      ? storeMemory(store, earlier, now, reindexTimeoutMs)
      : completeAndStoreMemory(store, mutation, reindexTimeoutMs);
    return (await completion).mutation;
  }
  if (earlier) return earlier;
  if (kind === "complete" || kind === "archive") return store.mutate({ ...mutation, kind });
  if (kind === "reschedule") {
    // A missing end becomes null, so the old end can't remain beside a new start. Only a missing
    // start is refused; null is passed on in the patch.
    const { scheduledStart, scheduledEnd = null } = action;
    if (scheduledStart === undefined) throw invalidInput("agenda.closeoutRescheduleMissingDate", mutationId);
    return store.mutate({ ...mutation, patch: { scheduledStart, scheduledEnd } });
  }
  // What is left is rolling forward. The item is read for its times and zone only; the expected
  // revision is still that of the action.
  const item = await store.getItem(itemId);
  if (!item) throw notFound(mutationId);
  return store.mutate({ ...mutation, patch: timesTomorrow(item, now) });
}

/** However long an item is overdue, it goes on tomorrow at its time of day. What is under way until then stays. */
function timesTomorrow({ scheduledStart, scheduledEnd, timezone }: AgendaItem, now: string): AgendaPatch {
  const today = localDate(Date.parse(now), timezone);
  const isUnderWay = scheduledStart && scheduledEnd && Date.parse(scheduledStart) <= Date.parse(now);
  // The end is exclusive, hence the millisecond: an item that ends at midnight tonight has its
  // last moment today and is moved, while one that ends at 00:01 tomorrow stays.
  if (!scheduledStart || (isUnderWay && localDate(Date.parse(scheduledEnd) - 1, timezone) > today))
    return { scheduledStart, scheduledEnd };
  const daysOverdue = daysBetween(localDate(Date.parse(scheduledStart), timezone), today);
  // With today as March 5, a start on March 2 is 3 days overdue and moves by 4, to March 6. A
  // start on March 8 gives -3, which counts as 0, so it moves by one day to March 9.
  const days = Math.max(daysOverdue, 0) + 1;
  return {
    scheduledStart: shiftLocalDays(scheduledStart, timezone, days),
    scheduledEnd: scheduledEnd && shiftLocalDays(scheduledEnd, timezone, days),
  };
}

/**
 * Adds the days to the wall time, not to the instant, so 09:00 stays 09:00 when the clocks change
 * in between.
 */
function shiftLocalDays(timestamp: string, zone: string, days: number): string {
  const instant = wallTimeToInstant(floatingTimeAt(Date.parse(timestamp), zone) + days * DAY_MS, zone);
  if (instant === null) throw invalidInput("agenda.closeoutInvalidLocalTime", "agenda-closeout-roll-forward");
  return isoInZone(instant, zone, "milliseconds");
}
