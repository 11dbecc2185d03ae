import { DAY_MS } from "../../../../../shared/zoned-time.ts";
import { isReminderOffset } from "../../items/item-rules.ts";
import { type ReminderCandidate, reminderKey } from "../candidates.ts";
import { type DedupEntries, FileReminderDedupPersistence, StoredSnooze } from "./dedup-file.ts";

/** Far longer than a trigger can come back by a snooze or a late delivery. */
const CLAIM_LIFETIME_MS = 30 * DAY_MS;

export interface ReminderSnoozeState extends StoredSnooze {
  occurrenceId: string;
}

/** Remembers which reminders were delivered, dismissed or snoozed, over restarts and for all processes of one user. */
export class ReminderDedupStore {
  readonly #file: FileReminderDedupPersistence;
  readonly #ttlMs: number;

  constructor({ filePath, ttlMs = CLAIM_LIFETIME_MS }: { filePath: string; ttlMs?: number }) {
    this.#file = new FileReminderDedupPersistence(filePath);
    this.#ttlMs = ttlMs;
  }

  /** True only for the first caller, who is to deliver the reminder. */
  claimTrigger(trigger: Pick<ReminderCandidate, "occurrenceId" | "offsetMinutes" | "triggerId">, now: number): boolean {
    const key = reminderKey(trigger);
    const expiresAt = now + this.#ttlMs;
    if (!trigger.occurrenceId || !isReminderOffset(trigger.offsetMinutes) || !isAfter(expiresAt, now)) return false;
    return this.#at(now, false, ({ claims }) => !claims.has(key) && Boolean(claims.set(key, expiresAt)));
  }

  /** Also true when the store can't tell. */
  isDismissed(occurrenceId: string, now: number): boolean {
    return this.#at(now, true, ({ dismissals }) => dismissals.has(occurrenceId));
  }

  /** Returns true when the dismissal is new. */
  dismiss(occurrenceId: string, expiresAt: number, now: number): boolean {
    if (!occurrenceId || !isAfter(expiresAt, now)) return false;
    return this.#at(now, false, ({ dismissals, snoozes }) => {
      if (dismissals.has(occurrenceId)) return false;
      dismissals.set(occurrenceId, expiresAt);
      snoozes.delete(occurrenceId);
      return true;
    });
  }

  /** Returns false for a dismissed occurrence. */
  snooze({ occurrenceId, ...state }: ReminderSnoozeState, now: number): boolean {
    const { data: snooze } = StoredSnooze.safeParse(state);
    if (!occurrenceId || !snooze || !isAfter(snooze.dueAt, now)) return false;
    return this.#at(
      now,
      false,
      ({ dismissals, snoozes }) => !dismissals.has(occurrenceId) && Boolean(snoozes.set(occurrenceId, snooze)),
    );
  }

  /** By occurrence id. */
  getSnoozes(now: number): ReadonlyMap<string, StoredSnooze> {
    return this.#at(now, new Map<string, StoredSnooze>(), ({ snoozes }) => snoozes);
  }

  /** Leaves a newer snooze of the occurrence alone. */
  clearSnooze(occurrenceId: string, triggerId: string): void {
    this.#file.withFileLock(
      false,
      ({ snoozes }) => snoozes.get(occurrenceId)?.triggerId === triggerId && snoozes.delete(occurrenceId),
    );
  }

  status(): "ready" | "corrupt" {
    return this.#file.status();
  }

  /** Every operation first sweeps out what has expired. */
  #at<Result>(now: number, fallback: Result, work: (entries: DedupEntries) => Result): Result {
    return this.#file.withFileLock(fallback, (entries) => {
      for (const table of [entries.claims, entries.dismissals, entries.snoozes]) {
        for (const [key, entry] of table)
          if ((typeof entry === "number" ? entry : entry.expiresAt) <= now) table.delete(key);
      }
      return work(entries);
    });
  }
}

const isAfter = (time: number, now: number) => Number.isSafeInteger(time) && Number.isSafeInteger(now) && time > now;
