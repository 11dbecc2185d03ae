/*
 * Holds the receipts in a map that is replaced as a whole, and only once `persist` has returned.
 * Creation and every change end in one private write; changes first pass a version check and the
 * receipt rules. Callers get clones, while `persist` and `released` are handed the held objects
 * and must not alter them. A billing lookup is claimed, made by the caller and then released. Once
 * a write has failed, the store accepts no more and has to be rebuilt from the saved state.
 */
import { gatewayBilling, openBilling } from "../../../shared/account/media-billing.ts";
import {
  createEmptyMediaReceipts,
  isVelmoraMediaReceiptState,
  MAX_RECEIPTS,
  mediaIdentity,
  type ReceiptInput,
  receiptIdentity,
  type VelmoraMediaReceipt,
  type VelmoraMediaReceiptState,
  validInput,
} from "../../core/records/media-receipt-state.ts";
import {
  hasBillingAttemptsLeft,
  isBillingDue,
  isBillingOpen,
  isSettled,
  patchedReceipt,
  type ReceiptPatch,
} from "./receipt-rules.ts";

export interface ReceiptStoreOptions {
  state?: VelmoraMediaReceiptState;
  /**
   * True makes the constructor throw, whatever the state holds.
   */
  blocked?: boolean;
  /**
   * Takes over the next state before it becomes visible. It shares the unchanged receipts with the state before. One that
   * only counts another look at a cost may wait for the next save.
   */
  persist?(state: VelmoraMediaReceiptState, mayWait: boolean): unknown;
  /**
   * Gives the time for `updatedAt` only; the billing methods take theirs from the caller.
   */
  now?(): number;
  /** Is told of a receipt that makes room for another, before that one is handed to `persist`. */
  released?(receipt: VelmoraMediaReceipt): void;
}

/** The receipts of paid generations, by owner and task. Only a full store lets go of one, and never of an open one. */
export class VelmoraMediaReceiptStore {
  /**
   * Never changed in place, so a failed write leaves the earlier receipts visible.
   */
  #receipts: ReadonlyMap<string, VelmoraMediaReceipt>;
  /** The receipts whose billing is being looked up. */
  readonly #claims = new Set<string>();
  readonly #persist: ReceiptStoreOptions["persist"];
  readonly #released: ReceiptStoreOptions["released"];
  readonly #now: () => number;
  /**
   * True while `persist` runs, so that a call back into the store can't start a second write from
   * the old map.
   */
  #writing = false;
  /**
   * Nothing resets this.
   */
  #poisoned = false;

  constructor(options: ReceiptStoreOptions = {}) {
    const { state = createEmptyMediaReceipts(), blocked, persist, released, now = Date.now } = options;
    if (blocked || !isVelmoraMediaReceiptState(state)) throw new Error("Invalid or blocked Velmora receipt state");
    this.#receipts = new Map(state.receipts.map((receipt) => [receiptIdentity(receipt)!, receipt]));
    this.#persist = persist;
    this.#released = released;
    this.#now = now;
  }

  snapshot(): VelmoraMediaReceiptState {
    return { schemaVersion: 1, receipts: structuredClone([...this.#receipts.values()]) };
  }

  get(owner: string, logicalTaskId: string): VelmoraMediaReceipt | null {
    return structuredClone(this.#receipts.get(mediaIdentity(owner, logicalTaskId)) ?? null);
  }

  /** Only the caller that is told `created` may submit the generation. */
  begin(input: ReceiptInput): { created: boolean; receipt: VelmoraMediaReceipt } {
    // Comes before the search for an existing receipt: after a failed write the disk may hold
    // something else than memory, so not even a repeated call gets an answer.
    if (this.#poisoned || this.#writing) throw new Error("Receipt persistence unavailable; reload durable state");
    if (!validInput(input)) throw new Error("Invalid Velmora receipt input");
    const existing = this.get(input.ownerFingerprint, input.logicalTaskId);
    if (existing) {
      // A receipt without a site counts as production, so it matches a request that names
      // production.
      if ((existing.siteId ?? "production") !== (input.siteId ?? "production")) {
        throw new Error("Velmora receipt site conflict");
      }
      // These decide whether it is the same request. A different session or creation time is no
      // conflict, and the held values stay.
      const fixed = ["inputFingerprint", "model", "kind", "requestFingerprint"] as const;
      if (fixed.some((name) => existing[name] !== input[name])) throw new Error("Velmora receipt input conflict");
      return { created: false, receipt: existing };
    }
    // Chosen before anything is written; a full store with nothing settled throws here. The
    // removal is then saved in the same state as the new receipt.
    const released = this.#receipts.size < MAX_RECEIPTS ? undefined : this.#longestSettled();
    const receipt = this.#write(
      {
        ...input,
        updatedAt: input.createdAt,
        ...gatewayBilling,
        version: 1,
        submission: "intent",
        generation: "pending",
        delivery: "pending",
        support: {},
        billing: openBilling("pending"),
        billingAttempts: 0,
        nextBillingAt: input.createdAt,
      },
      { released },
    );
    return { created: true, receipt };
  }

  update(
    owner: string,
    id: string,
    expectedVersion: number,
    patch: ReceiptPatch,
    attempt: boolean,
  ): VelmoraMediaReceipt {
    const receipt = this.get(owner, id);
    if (!receipt) throw new Error("Velmora receipt unavailable");
    // Two callers may both have read version 3. The first change makes it 4, and the second, still
    // expecting 3, is refused instead of overwriting it.
    if (receipt.version !== expectedVersion) throw new Error("Velmora receipt version conflict");
    const changed = patchedReceipt(receipt, patch, { now: this.#now(), attempts: Number(attempt) });
    return this.#write(changed, { mayWait: attempt });
  }

  patch(owner: string, id: string, expectedVersion: number, patch: ReceiptPatch): VelmoraMediaReceipt {
    return this.update(owner, id, expectedVersion, patch, false);
  }

  /**
   * Wider than the opposite of `isSettled`: it also returns a failed generation that was never
   * delivered, and open billing with no attempts left.
   */
  pending(owner: string): VelmoraMediaReceipt[] {
    const isPending = (receipt: VelmoraMediaReceipt) => receipt.delivery === "pending" || isBillingOpen(receipt);
    return structuredClone(this.#ownedBy(owner).filter(isPending));
  }

  billingDue(owner: string, now: number, limit = MAX_RECEIPTS): VelmoraMediaReceipt[] {
    if (!Number.isInteger(now)) throw new Error("Invalid billing timestamp");
    // The map keeps its insertion order, also when a receipt is replaced, so a limit takes the due
    // receipts that were added first.
    const due = this.#ownedBy(owner).filter((receipt) => this.#isDue(receipt, now));
    return structuredClone(due.slice(0, limit));
  }

  /**
   * Raises the count and moves the next time in one write. It checks neither claims nor whether
   * the time has come; `claimBilling` does that.
   */
  recordBillingAttempt(owner: string, id: string, version: number, nextAt: number): VelmoraMediaReceipt {
    const receipt = this.get(owner, id);
    if (!receipt || !hasBillingAttemptsLeft(receipt)) throw new Error("Billing retry unavailable");
    return this.update(owner, id, version, { nextBillingAt: nextAt }, true);
  }

  /** Counts the attempt before the lookup is made. Null if it isn't due. */
  claimBilling(owner: string, id: string, version: number, now: number, nextAt: number): VelmoraMediaReceipt | null {
    // A time that isn't later would make the receipt due again as soon as the claim is released.
    if (!Number.isInteger(nextAt) || nextAt <= now) throw new Error("Invalid billing retry time");
    const receipt = this.get(owner, id);
    if (!receipt || !this.#isDue(receipt, now)) return null;
    // The attempt is written before the claim is set. If the write throws, no claim stays behind
    // that nobody would release.
    const claimed = this.recordBillingAttempt(owner, id, version, nextAt);
    this.#claims.add(mediaIdentity(owner, id));
    return claimed;
  }

  /**
   * Must follow every successful claim, also after a failed lookup, or this store never reports
   * the receipt as due again.
   */
  releaseBillingClaim(owner: string, id: string): void {
    this.#claims.delete(mediaIdentity(owner, id));
  }

  #ownedBy(owner: string): VelmoraMediaReceipt[] {
    return [...this.#receipts.values()].filter((receipt) => receipt.ownerFingerprint === owner);
  }

  #longestSettled(): VelmoraMediaReceipt {
    const settledAt = ({ updatedAt, createdAt }: VelmoraMediaReceipt) => updatedAt ?? createdAt;
    const settled = [...this.#receipts.values()].filter(isSettled);
    if (settled.length === 0) throw new Error("Velmora receipt capacity reached");
    // On equal times the one that comes first in the map goes.
    return settled.reduce((oldest, receipt) => (settledAt(receipt) < settledAt(oldest) ? receipt : oldest));
  }

  #isDue(receipt: VelmoraMediaReceipt, now: number): boolean {
    // After a failed write nothing is due, since the attempt couldn't be recorded.
    return !this.#poisoned && isBillingDue(receipt, now) && !this.#claims.has(receiptIdentity(receipt)!);
  }

  #write(
    receipt: VelmoraMediaReceipt,
    { released, mayWait = false }: { released?: VelmoraMediaReceipt; mayWait?: boolean },
  ): VelmoraMediaReceipt {
    if (this.#poisoned) throw new Error("Receipt persistence outcome uncertain; reload durable state");
    if (!this.#persist) throw new Error("Synchronous receipt persistence required");
    if (this.#writing) throw new Error("Receipt persistence already in progress");
    const receipts = new Map(this.#receipts).set(receiptIdentity(receipt)!, receipt);
    if (released) {
      receipts.delete(receiptIdentity(released)!);
      this.#released?.(released);
    }
    this.#writing = true;
    try {
      const outcome = this.#persist({ schemaVersion: 1, receipts: [...receipts.values()] }, mayWait);
      // A promise hasn't settled yet, so its write may still fail. This throw lands in the catch
      // below and closes the store like any failed write.
      if (outcome instanceof Promise) throw new Error("Receipt persistence must be synchronous");
    } catch (error) {
      // The write may have reached the disk before it failed, so memory can no longer be trusted
      // to match it.
      this.#poisoned = true;
      throw error;
    } finally {
      this.#writing = false;
    }
    this.#receipts = receipts;
    return structuredClone(receipt);
  }
}
