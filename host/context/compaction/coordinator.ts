/*
 * Keeps the state of one session's compaction and lets a new context surface count only after a
 * whole attempt has succeeded. A request gets a number and a state; compactAtSafeBoundary then
 * runs a transaction, which summarizes, persists and appends, and adopts either the completed
 * snapshot or a failed one with the old surface. The active flag turns away requests and attempts
 * while one runs. After a failure the last transaction is kept for a retry under a new number, and
 * snapshotForPersistence with restore carries the state, though not the transaction, over a
 * restart.
 */
import type { CompactionReason } from "../../../shared/context/compaction-snapshot.ts";
import type { FrozenProviderRoute } from "../../../shared/providers/frozen-provider-route.ts";
import { errorMessage } from "../../../shared/text/error-message.ts";
import { copyPlainData } from "../../core/storage/plain-copy.ts";
import type { ContextSurface, DurableCompactionState, LocalCompactionSnapshot } from "./compaction-state.ts";
import { type CompactionResult, type CompactionTransaction, validateSummary } from "./transaction.ts";

export interface CompactionRequest {
  reason: CompactionReason;
  targetModelId: string;
  /** Where the summary is requested; when it is left out, the last one stays. */
  frozenRoute?: FrozenProviderRoute | null;
  /** Whether an attempt can begin at once. */
  safeBoundary: boolean;
}

interface CoordinatorOptions {
  /** The number of the last request. */
  requestSequenceSeed?: number;
  /**
   * Serves only when no transaction is given, since that one's own model goes first; a blank name
   * counts as absent.
   */
  targetModelId?: string;
  snapshot?: LocalCompactionSnapshot;
  /** What a retry runs again. */
  transaction?: CompactionTransaction;
}

/** Where the compaction of a session's context stands. One attempt runs at a time, and its transaction does the work. */
export class ContextCompactionCoordinator {
  surface: ContextSurface;
  /**
   * The surface is left out because it has a field of its own; snapshot() puts the two together
   * again.
   */
  current: Omit<LocalCompactionSnapshot, "surface">;
  requestSequence: number;
  /** An attempt is running. */
  active = false;
  lastTransaction: CompactionTransaction | null;
  pendingTargetModelId: string | null;
  /**
   * Undefined means that no route has been named, and the field is then left out when stored; null
   * is an answer and is stored as such.
   */
  frozenRoute: FrozenProviderRoute | null | undefined;

  constructor(initialSurface: ContextSurface, options: CoordinatorOptions = {}) {
    const { requestSequenceSeed = 0, targetModelId, transaction } = options;
    // A given snapshot wins over initialSurface, and the copy keeps later changes by the caller
    // out of this state.
    const { surface, ...current } = copyPlainData(options.snapshot ?? beforeFirstRequest(initialSurface));
    this.surface = surface;
    this.current = current;
    // The id can be ahead of the stored counter, as with compaction-7 and a seed of 3; taking the
    // greater one keeps a number from being given twice.
    this.requestSequence = Math.max(requestSequenceSeed, requestNumber(current.requestId));
    this.lastTransaction = transaction ? withOwnItems(transaction) : null;
    this.pendingTargetModelId = transaction?.targetModelId ?? (targetModelId?.trim() || null);
  }

  static restore(state: DurableCompactionState, transaction?: CompactionTransaction): ContextCompactionCoordinator {
    const { snapshot, requestSequence: requestSequenceSeed, targetModelId, frozenRoute } = state;
    const options = { requestSequenceSeed, targetModelId, snapshot, transaction };
    const coordinator = new ContextCompactionCoordinator(snapshot.surface, options);
    coordinator.frozenRoute = copyPlainData(frozenRoute);
    return coordinator;
  }

  request({ reason, targetModelId, frozenRoute, safeBoundary }: CompactionRequest): {
    status: "started" | "waiting" | "rejected";
    requestId: string;
  } {
    if (this.active) return { status: "rejected", requestId: this.current.requestId };
    this.requestSequence += 1;
    const requestId = `compaction-${this.requestSequence}`;
    this.pendingTargetModelId = targetModelId;
    if (frozenRoute !== undefined) this.frozenRoute = copyPlainData(frozenRoute);
    // The spread keeps queuePaused, so a queue held by a failure stays held until an attempt
    // completes.
    this.current = { ...this.current, requestId, reason, state: safeBoundary ? "summarizing" : "waiting", error: null };
    return { status: safeBoundary ? "started" : "waiting", requestId };
  }

  /** Never throws: a failure is an answer, and the surface stays as it was. */
  async compactAtSafeBoundary(transaction: CompactionTransaction): Promise<CompactionResult> {
    const { reason, targetModelId } = transaction;
    if (this.active) {
      const { queuePaused } = this.current;
      // This answer is not adopted, so the running attempt's state isn't overwritten. queuePaused
      // comes after the spread because #failed sets it to true.
      return { status: "failed", ...this.#failed("compaction already in progress"), reason, queuePaused };
    }
    // An attempt without a request makes its own. This must come before active is set, or request
    // would reject it.
    if (!this.current.requestId) this.request({ reason, targetModelId, safeBoundary: true });
    this.active = true;
    this.lastTransaction = withOwnItems(transaction);
    this.pendingTargetModelId = targetModelId;
    this.current = { ...this.current, state: "summarizing", reason, attempts: 1 };
    try {
      // The surface changes here, after persist and append have both resolved; a rejection from
      // either goes to the catch with the old surface still in place.
      return { status: "completed", ...this.#adopt(await this.#carryOut(this.lastTransaction)) };
    } catch (error) {
      return { status: "failed", ...this.#adopt(this.#failed(errorMessage(error))) };
    } finally {
      this.active = false;
    }
  }

  canRetry(): boolean {
    return !this.active && this.current.state === "failed" && this.lastTransaction !== null;
  }

  /** Runs the last transaction once more, as a new request; null when there is nothing to retry. */
  async retryAfterFailure(changes: Partial<CompactionTransaction> = {}): Promise<CompactionResult | null> {
    if (!this.lastTransaction || !this.canRetry()) return null;
    // The empty id makes compactAtSafeBoundary ask for a new number. Nothing is awaited before
    // active is set there, so of two retries called together the second gets null.
    this.current = { ...this.current, requestId: "", state: "requested", error: null };
    return this.compactAtSafeBoundary({ ...this.lastTransaction, ...changes });
  }

  snapshot(): LocalCompactionSnapshot {
    return { ...this.current, surface: copyPlainData(this.surface) };
  }

  snapshotForPersistence(): DurableCompactionState {
    // A retry would run the last transaction, so its model goes first; before any attempt there is
    // only the requested one.
    const targetModelId = this.lastTransaction?.targetModelId || this.pendingTargetModelId;
    return {
      snapshot: this.snapshot(),
      requestSequence: this.requestSequence,
      ...(targetModelId ? { targetModelId } : {}),
      ...(this.frozenRoute === undefined ? {} : { frozenRoute: copyPlainData(this.frozenRoute) }),
    };
  }

  /** Returns the completed state, which counts only once it is committed. */
  async #carryOut(transaction: CompactionTransaction): Promise<LocalCompactionSnapshot> {
    transaction.onStarted?.();
    // The transaction gets copies, so whatever it does to them reaches neither a later retry nor
    // the current surface.
    const summary = await transaction.summarize(copyPlainData(transaction.rawEvents), copyPlainData(this.surface));
    validateSummary(summary);
    const { revision } = this.surface;
    // From revision 4 this makes previous 4 and current 5, the latter equal to the revision inside
    // the surface. A summary without a numeric tokenCount leaves the surface's earlier figure in
    // place.
    const completed: LocalCompactionSnapshot = {
      ...this.current,
      state: "completed",
      queuePaused: false,
      previousSurfaceRevision: revision,
      currentSurfaceRevision: revision + 1,
      rawEventsDeleted: false,
      error: null,
      surface: {
        ...this.surface,
        summary: copyPlainData(summary),
        ...(typeof summary.tokenCount === "number" ? { tokenCount: summary.tokenCount } : {}),
        revision: revision + 1,
      },
    };
    await transaction.persist?.(copyPlainData(completed));
    await transaction.append?.(copyPlainData(completed));
    return completed;
  }

  #failed(error: string): LocalCompactionSnapshot {
    const { revision } = this.surface;
    return {
      ...this.current,
      state: "failed",
      queuePaused: true,
      previousSurfaceRevision: revision,
      currentSurfaceRevision: revision,
      rawEventsDeleted: false,
      error,
      surface: this.surface,
    };
  }

  /**
   * The surface in the returned snapshot is the coordinator's own object, not a copy, so whoever
   * gets the result of an attempt must not change it.
   */
  #adopt(snapshot: LocalCompactionSnapshot): LocalCompactionSnapshot {
    const { surface, ...current } = snapshot;
    this.surface = surface;
    this.current = current;
    return snapshot;
  }
}

function beforeFirstRequest(surface: ContextSurface): LocalCompactionSnapshot {
  return {
    surface,
    requestId: "",
    state: "requested",
    reason: null,
    attempts: 0,
    queuePaused: false,
    previousSurfaceRevision: surface.revision,
    currentSurfaceRevision: surface.revision,
    rawEventsDeleted: false,
    error: null,
  };
}

export function requestNumber(requestId: string): number {
  // Takes the digits at the end: compaction-7 gives 7, and an empty id or one without final digits
  // gives 0.
  return Number(/\d+$/.exec(requestId)?.[0] ?? 0);
}

/** A retry may come long after the history has moved on. */
function withOwnItems(transaction: CompactionTransaction): CompactionTransaction {
  return { ...transaction, rawEvents: copyPlainData(transaction.rawEvents) };
}
