import type { ReminderCandidate } from "./candidates.ts";
import type { ReminderScheduler } from "./scheduler.ts";

export interface ReminderRuntimeOptions {
  scheduler: ReminderScheduler;
  loadCandidates(): Promise<ReminderCandidate[]>;
  /** Ends the notification that is shown, and the subscriptions that refresh the runtime. */
  disposeDelivery(): void;
}

/** Keeps the scheduler's candidates current. Once it is disposed, every call does nothing. */
export class AgendaReminderRuntime {
  readonly #options: ReminderRuntimeOptions;
  #refresh: Promise<void> | null = null;
  #isStale = false;
  #isDisposed = false;

  constructor(options: ReminderRuntimeOptions) {
    this.#options = options;
  }

  /** A load in flight may have read the items before they changed, so one more follows it. */
  invalidate(): Promise<void> {
    this.#isStale = true;
    this.#refresh ??= this.#loadWhileStale();
    return this.#refresh;
  }

  snooze(occurrenceId: string, delayMs: number): void {
    if (!this.#isDisposed) this.#options.scheduler.snooze(occurrenceId, delayMs);
  }

  dismiss(occurrenceId: string): void {
    if (!this.#isDisposed) this.#options.scheduler.dismiss(occurrenceId);
  }

  dispose(): void {
    if (this.#isDisposed) return;
    this.#isDisposed = true;
    this.#options.disposeDelivery();
    this.#options.scheduler.dispose();
  }

  async #loadWhileStale(): Promise<void> {
    if (this.#isDisposed) return;
    try {
      while (this.#isStale) {
        this.#isStale = false;
        const candidates = await this.#options.loadCandidates();
        if (this.#isDisposed) return;
        this.#options.scheduler.invalidate(candidates);
      }
    } finally {
      this.#refresh = null;
    }
  }
}
