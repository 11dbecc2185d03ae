import { isCount, isNonBlank, isRecord } from "../../../shared/rules.ts";
import {
  isSessionSubmissionSnapshot,
  type SessionQueueSnapshot,
  type SessionSubmissionSnapshot,
} from "../../../shared/session/queue/submission.ts";
import { activeStatuses, type SubmissionStatus } from "../../../shared/session/queue/submission-rules.ts";
import {
  type InboxMutationFailureReason,
  type InboxMutationResult,
  StoredMutationResult,
  sanitizeInboxMutationResult,
} from "./mutation-results.ts";
import { unfinishedOrLatest } from "./shorter-queues.ts";

/** Enough for every repeat of a request that can still be on its way. */
const maxStoredResults = 200;

export interface LedgerOptions {
  sessionId: string;
  /** The clock. */
  now: () => string;
  /** The stored queue; what is broken in it is left out. */
  initial?: unknown;
  /** The stored answers by mutation id. */
  initialMutationResults?: unknown;
}

/** What the checks of a change answer: a refusal, or what makes the changed item once the time is known. */
export type Checked =
  InboxMutationFailureReason | ((at: string) => SessionSubmissionSnapshot | InboxMutationFailureReason);

/**
 * The prompts of a thread, and the answers to all changes made to them.
 *
 * A change is made once for each mutation id: a repeat gets the first answer, be it a refusal, with the queue as it
 * stands by then.
 */
export class SubmissionLedger {
  readonly #sessionId: string;
  readonly #now: () => string;
  /** In the order in which they were queued. */
  readonly #items = new Map<string, SessionSubmissionSnapshot>();
  readonly #results = new Map<string, InboxMutationResult>();
  #revision = 0;

  constructor(options: LedgerOptions) {
    this.#sessionId = options.sessionId;
    this.#now = options.now;
    const stored = isRecord(options.initial) ? options.initial : {};
    if (isCount(stored.revision)) this.#revision = stored.revision;
    for (const item of Array.isArray(stored.items) ? stored.items : []) {
      if (!isSessionSubmissionSnapshot(item, this.#sessionId) || this.#items.has(item.submissionId)) continue;
      this.#items.set(item.submissionId, frozenCopy(item));
    }
    const items = this.items();
    const results = isRecord(options.initialMutationResults) ? options.initialMutationResults : {};
    for (const [mutationId, value] of Object.entries(results)) {
      const result = this.#fromStored(value) ?? sanitizeInboxMutationResult(value, this.#sessionId, items);
      if (result && isNonBlank(mutationId)) this.#remember(mutationId, result);
    }
  }

  get(submissionId: string): SessionSubmissionSnapshot | undefined {
    return this.#items.get(submissionId);
  }

  items(): SessionSubmissionSnapshot[] {
    return [...this.#items.values()];
  }

  withStatus(statuses: readonly SubmissionStatus[]): SessionSubmissionSnapshot[] {
    return this.items().filter(({ status }) => statuses.includes(status));
  }

  /** Changes or adds the one item that the checks allow. */
  changeOnce(mutationId: string, check: () => Checked): InboxMutationResult {
    if (!isNonBlank(mutationId)) return { ok: false, reason: "empty", snapshot: this.snapshot() };
    const first = this.#results.get(mutationId);
    if (first) return { ...first, snapshot: this.snapshot() };

    const at = isoTime(this.#now);
    // Kept with no more of the queue than its own item, else the stored state would grow by a whole queue each time.
    const answer = (result: InboxMutationResult): InboxMutationResult => {
      this.#remember(mutationId, result);
      return { ...result, snapshot: this.#snapshotAt(at) };
    };
    const refuse = (reason: InboxMutationFailureReason) => answer({ ok: false, reason, snapshot: this.#queueOf([]) });

    const checked = check();
    if (typeof checked === "string") return refuse(checked);
    if (!at) return refuse("empty");
    const changed = checked(at);
    if (typeof changed === "string") return refuse(changed);
    const submission = this.#put(changed, at);
    this.#revision++;
    return answer({ ok: true, submission, snapshot: this.#queueOf([submission]) });
  }

  /** Changes several items at once; null when the clock gives no time. */
  changeAll(items: SessionSubmissionSnapshot[]): SessionQueueSnapshot | null {
    const at = isoTime(this.#now);
    if (!at) return null;
    for (const item of items) this.#put(item, at);
    this.#revision++;
    return this.#snapshotAt(at);
  }

  snapshot(): SessionQueueSnapshot {
    return this.#snapshotAt(isoTime(this.#now));
  }

  /**
   * The results that a repeat could ask for after a restart: those of unfinished prompts and the last few. The steps of a
   * job (claim, running, settle) are left out, since their ids never repeat.
   */
  results(): Record<string, StoredMutationResult> {
    const repeatable = [...this.#results].filter(([, result]) => !result.ok || result.submission.operationId === null);
    const kept = unfinishedOrLatest(repeatable, ([, result]) =>
      result.ok ? this.#items.get(result.submission.submissionId) : undefined,
    );
    return Object.fromEntries(
      kept.map(([mutationId, result]) => [
        mutationId,
        result.ok ? { ok: true, submissionId: result.submission.submissionId } : { ok: false, reason: result.reason },
      ]),
    );
  }

  /** Removes the prompt and its results, as if it had never been queued. */
  remove(submissionId: string): void {
    if (this.#items.delete(submissionId)) this.#revision++;
    for (const [mutationId, result] of this.#results) {
      if (result.ok && result.submission.submissionId === submissionId) this.#results.delete(mutationId);
    }
  }

  /** Puts the item back as it was before the mutation, which may then be made again. */
  undo(mutationId: string, before: SessionSubmissionSnapshot): void {
    this.#items.set(before.submissionId, before);
    this.#results.delete(mutationId);
    this.#revision++;
  }

  #fromStored(value: unknown): InboxMutationResult | null {
    const { data: stored } = StoredMutationResult.safeParse(value);
    if (!stored?.ok) return stored ? { ...stored, snapshot: this.#queueOf([]) } : null;
    const item = this.#items.get(stored.submissionId);
    // Without its operation, as it was when the result was given; `results` tells the steps of a job by that.
    const submission = item && { ...item, operationId: null };
    return submission ? { ok: true, submission, snapshot: this.#queueOf([submission]) } : null;
  }

  #put(item: SessionSubmissionSnapshot, at: string): SessionSubmissionSnapshot {
    const changed = frozenCopy({ ...item, revision: item.revision + 1, updatedAt: at });
    this.#items.set(item.submissionId, changed);
    return changed;
  }

  #remember(mutationId: string, result: InboxMutationResult): void {
    this.#results.set(mutationId, result);
    const [oldest] = this.#results.keys();
    if (oldest !== undefined && this.#results.size > maxStoredResults) this.#results.delete(oldest);
  }

  #snapshotAt(at: string | null): SessionQueueSnapshot {
    const isFinal = (item: SessionSubmissionSnapshot) =>
      at !== null && item.status === "cancelled" && !isUndoableCancellation(item, at);
    return this.#queueOf(this.items().map((item) => (isFinal(item) ? { ...item, status: "hidden" } : item)));
  }

  #queueOf(items: SessionSubmissionSnapshot[]): SessionQueueSnapshot {
    const working = items.find(({ status }) => status === "claimed" || status === "running");
    return {
      sessionId: this.#sessionId,
      revision: this.#revision,
      items,
      activeSubmissionId: working?.submissionId ?? null,
      queuedCount: items.filter(({ status }) => activeStatuses.includes(status)).length,
      notice: null,
    };
  }
}

export function isUndoableCancellation({ status, undoExpiresAt }: SessionSubmissionSnapshot, at: string): boolean {
  return status === "cancelled" && undoExpiresAt !== null && Date.parse(at) < Date.parse(undoExpiresAt);
}

/** The time that the clock gives, or null when it fails or tells nonsense. */
export function isoTime(clock: () => string | number): string | null {
  try {
    return new Date(clock()).toISOString();
  } catch {
    return null;
  }
}

/** A copy that nobody can change, so that all snapshots may share it; absent members are left out. */
function frozenCopy<Value>(value: Value): Value {
  if (typeof value !== "object" || value === null) return value;
  if (Array.isArray(value)) return Object.freeze(value.map(frozenCopy)) as Value;
  const members = Object.entries(value).filter(([, member]) => member !== undefined);
  return Object.freeze(Object.fromEntries(members.map(([key, member]) => [key, frozenCopy(member)]))) as Value;
}
