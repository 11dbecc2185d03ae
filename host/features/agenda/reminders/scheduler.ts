import { DAY_MS, MINUTE_MS } from "../../../../shared/zoned-time.ts";
import { isOursToDeliver, type ReminderCandidate, reminderKey } from "./candidates.ts";
import type { ReminderDedupStore } from "./dedup/dedup-store.ts";

const LONGEST_TIMER_MS = 2 ** 31 - 1;
const LONGEST_SNOOZE_MS = DAY_MS;
const LIFECYCLE_MS = DAY_MS;
/** A reminder that is later than this is only counted. */
const RESUME_GRACE_MS = 15 * MINUTE_MS;

export interface ReminderSchedulerOptions {
  lifecycle: ReminderDedupStore;
  deliver(candidate: ReminderCandidate): void;
  /** What was delivered for this occurrence needs no answer any more. */
  onEnded(occurrenceId: string): void;
  onInvalidCandidate(candidate: ReminderCandidate, reason: "invalid_due_at"): void;
  onDeliveryError(candidate: ReminderCandidate, error: Error): void;
  onMissedSummary(count: number): void;
}

/** Until then an occurrence can be snoozed, and stays dismissed. */
function lifecycleEnd(candidate: ReminderCandidate | undefined, now: number): number {
  const target = candidate ? candidate.dueAt + candidate.offsetMinutes * MINUTE_MS : now;
  return Math.max(target, now) + LIFECYCLE_MS;
}

const byDueTime = (one: ReminderCandidate, other: ReminderCandidate) =>
  one.dueAt - other.dueAt || reminderKey(one).localeCompare(reminderKey(other));

/** Decides about the reminders that fell due since the last check, as they do while the machine sleeps. */
export function reconcileReminders(candidates: readonly ReminderCandidate[], now: number, lastCheckedAt: number) {
  const overdue = candidates.filter(({ dueAt }) => dueAt > lastCheckedAt && dueAt <= now);
  const deliver = overdue.filter(({ dueAt }) => now - dueAt <= RESUME_GRACE_MS);
  return { deliver, summarized: overdue.length - deliver.length };
}

/** Keeps one timer, for the earliest reminder. Whether a reminder is shown is decided by its claim in the dedup store. */
export class ReminderScheduler {
  readonly #options: ReminderSchedulerOptions;
  /** What has yet to fire, earliest first. */
  #waiting: ReminderCandidate[] = [];
  /** By occurrence id: the open occurrences, and the trigger that each has fired last. */
  #occurrences = new Map<string, ReminderCandidate>();
  readonly #lastFired = new Map<string, ReminderCandidate>();
  /** What fell due before the application started is neither delivered nor counted. */
  #lastCheckedAt = Date.now() - 1;
  #timer?: NodeJS.Timeout;

  constructor(options: ReminderSchedulerOptions) {
    this.#options = options;
  }

  /** Replaces the candidates. */
  invalidate(candidates: readonly ReminderCandidate[]): void {
    const now = Date.now();
    const open = candidates.filter((candidate) => this.#isValid(candidate) && isOursToDeliver(candidate));
    this.#occurrences = new Map(open.map((candidate) => [candidate.occurrenceId, candidate]));
    for (const id of this.#lastFired.keys()) if (!this.#occurrences.has(id)) this.#forgetFired(id);

    const triggers = this.#withSnoozes(open, now).filter((trigger) => !this.#hasFired(trigger));
    // One that was due at the last check may still be waiting for its turn.
    const since = Math.min(this.#lastCheckedAt, (this.#waiting[0]?.dueAt ?? now) - 1);
    const { deliver, summarized } = reconcileReminders(triggers, now, since);
    this.#lastCheckedAt = now;
    this.#schedule([...deliver, ...triggers.filter(({ dueAt }) => dueAt > now)]);
    if (summarized > 0) this.#options.onMissedSummary(summarized);
  }

  snooze(occurrenceId: string, delayMs: number): ReminderCandidate {
    if (!Number.isInteger(delayMs) || delayMs < 1 || delayMs > LONGEST_SNOOZE_MS) {
      throw new Error(`Reminder snooze must be between 1 and ${LONGEST_SNOOZE_MS} milliseconds.`);
    }
    const candidate = this.#lastFired.has(occurrenceId) && this.#occurrences.get(occurrenceId);
    if (!candidate) throw new Error("Only a fired local reminder can be snoozed.");
    const now = Date.now();
    const dueAt = now + delayMs;
    const expiresAt = lifecycleEnd(candidate, now);
    if (dueAt >= expiresAt) throw new Error("Reminder snooze must remain inside the occurrence lifecycle.");
    const snoozed = { ...candidate, dueAt, triggerId: `snooze:${dueAt}` };
    if (!this.#options.lifecycle.snooze({ ...snoozed, expiresAt }, now))
      throw new Error("Reminder snooze could not be persisted.");
    this.#schedule([...this.#waitingExcept(occurrenceId), snoozed]);
    this.#options.onEnded(occurrenceId);
    return snoozed;
  }

  /** Returns true when the dismissal is new. */
  dismiss(occurrenceId: string): boolean {
    const now = Date.now();
    this.#forgetFired(occurrenceId);
    this.#schedule(this.#waitingExcept(occurrenceId));
    return this.#options.lifecycle.dismiss(occurrenceId, lifecycleEnd(this.#occurrences.get(occurrenceId), now), now);
  }

  dispose(): void {
    this.#lastFired.clear();
    this.#schedule([]);
  }

  #forgetFired(occurrenceId: string): void {
    if (this.#lastFired.delete(occurrenceId)) this.#options.onEnded(occurrenceId);
  }

  #isValid(candidate: ReminderCandidate): boolean {
    const isValid = Number.isSafeInteger(candidate.dueAt);
    if (!isValid) this.#options.onInvalidCandidate(candidate, "invalid_due_at");
    return isValid;
  }

  #hasFired(trigger: ReminderCandidate): boolean {
    const last = this.#lastFired.get(trigger.occurrenceId);
    return last !== undefined && last.dueAt === trigger.dueAt && reminderKey(last) === reminderKey(trigger);
  }

  /** Comes before any filter by time: a snoozed reminder's own time has passed. */
  #withSnoozes(candidates: ReminderCandidate[], now: number): ReminderCandidate[] {
    // A user without reminders never pays for the lock.
    if (candidates.length === 0) return [];
    const snoozes = this.#options.lifecycle.getSnoozes(now);
    return candidates.map((candidate) => {
      const snooze = snoozes.get(candidate.occurrenceId);
      return snooze?.offsetMinutes === candidate.offsetMinutes
        ? { ...candidate, dueAt: snooze.dueAt, triggerId: snooze.triggerId }
        : candidate;
    });
  }

  #waitingExcept(occurrenceId: string): ReminderCandidate[] {
    return this.#waiting.filter((candidate) => candidate.occurrenceId !== occurrenceId);
  }

  #schedule(waiting: ReminderCandidate[]): void {
    this.#waiting = waiting.sort(byDueTime);
    this.#scheduleNext();
  }

  #scheduleNext(): void {
    clearTimeout(this.#timer);
    const [next] = this.#waiting;
    if (!next) return;
    this.#timer = setTimeout(
      () => {
        // A capped delay ends early.
        if (next.dueAt <= Date.now()) this.#fire(this.#waiting.shift()!);
        this.#scheduleNext();
      },
      Math.min(Math.max(next.dueAt - Date.now(), 0), LONGEST_TIMER_MS),
    ).unref();
  }

  #fire(candidate: ReminderCandidate): void {
    const { lifecycle, deliver, onDeliveryError } = this.#options;
    const { occurrenceId, triggerId } = candidate;
    const now = Date.now();
    try {
      if (lifecycle.isDismissed(occurrenceId, now)) return;
      this.#lastFired.set(occurrenceId, candidate);
      const isClaimed = lifecycle.claimTrigger(candidate, now);
      if (triggerId) lifecycle.clearSnooze(occurrenceId, triggerId);
      if (isClaimed) deliver(candidate);
    } catch (error) {
      onDeliveryError(candidate, error instanceof Error ? error : new Error("Reminder delivery failed."));
    }
  }
}
