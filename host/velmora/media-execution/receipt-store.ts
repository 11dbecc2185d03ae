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
  patchedReceipt,
  type ReceiptPatch,
} from "./receipt-rules.ts";

export interface ReceiptStoreOptions {
  state?: VelmoraMediaReceiptState;
  blocked?: boolean;
  /** Takes over the next state before it becomes visible. It shares the unchanged receipts with the state before. */
  persist?(state: VelmoraMediaReceiptState): unknown;
  now?(): number;
}

/** The receipts of all paid generations, by owner and task. They are never removed. */
export class VelmoraMediaReceiptStore {
  #receipts: readonly VelmoraMediaReceipt[];
  readonly #positions = new Map<string, number>();
  /** The receipts whose billing is being looked up. */
  readonly #claims = new Set<string>();
  readonly #persist: ReceiptStoreOptions["persist"];
  readonly #now: () => number;
  #writing = false;
  #poisoned = false;

  constructor({ state = createEmptyMediaReceipts(), blocked, persist, now = Date.now }: ReceiptStoreOptions = {}) {
    if (blocked || !isVelmoraMediaReceiptState(state)) throw new Error("Invalid or blocked Velmora receipt state");
    this.#receipts = [...state.receipts];
    for (const receipt of this.#receipts) this.#positions.set(receiptIdentity(receipt)!, this.#positions.size);
    this.#persist = persist;
    this.#now = now;
  }

  snapshot(): VelmoraMediaReceiptState {
    return { schemaVersion: 1, receipts: structuredClone(this.#receipts) };
  }

  get(owner: string, logicalTaskId: string): VelmoraMediaReceipt | null {
    const position = this.#positions.get(mediaIdentity(owner, logicalTaskId));
    return position === undefined ? null : structuredClone(this.#receipts[position]!);
  }

  /** Only the caller that is told `created` may submit the generation. */
  begin(input: ReceiptInput): { created: boolean; receipt: VelmoraMediaReceipt } {
    if (this.#poisoned || this.#writing) throw new Error("Receipt persistence unavailable; reload durable state");
    if (!validInput(input)) throw new Error("Invalid Velmora receipt input");
    const existing = this.get(input.ownerFingerprint, input.logicalTaskId);
    if (existing) {
      if ((existing.siteId ?? "production") !== (input.siteId ?? "production")) {
        throw new Error("Velmora receipt site conflict");
      }
      const fixed = ["inputFingerprint", "model", "kind", "requestFingerprint"] as const;
      if (fixed.some((name) => existing[name] !== input[name])) throw new Error("Velmora receipt input conflict");
      return { created: false, receipt: existing };
    }
    if (this.#receipts.length >= MAX_RECEIPTS) throw new Error("Velmora receipt capacity reached");
    const receipt = this.#write({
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
    });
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
    if (receipt.version !== expectedVersion) throw new Error("Velmora receipt version conflict");
    return this.#write(patchedReceipt(receipt, patch, { now: this.#now(), attempts: Number(attempt) }));
  }

  patch(owner: string, id: string, expectedVersion: number, patch: ReceiptPatch): VelmoraMediaReceipt {
    return this.update(owner, id, expectedVersion, patch, false);
  }

  pending(owner: string): VelmoraMediaReceipt[] {
    const isPending = (receipt: VelmoraMediaReceipt) => receipt.delivery === "pending" || isBillingOpen(receipt);
    return structuredClone(
      this.#receipts.filter((receipt) => receipt.ownerFingerprint === owner && isPending(receipt)),
    );
  }

  billingDue(owner: string, now: number, limit = MAX_RECEIPTS): VelmoraMediaReceipt[] {
    if (!Number.isInteger(now)) throw new Error("Invalid billing timestamp");
    const due = this.#receipts.filter((receipt) => receipt.ownerFingerprint === owner && this.#isDue(receipt, now));
    return structuredClone(due.slice(0, limit));
  }

  recordBillingAttempt(owner: string, id: string, version: number, nextAt: number): VelmoraMediaReceipt {
    const receipt = this.get(owner, id);
    if (!receipt || !hasBillingAttemptsLeft(receipt)) throw new Error("Billing retry unavailable");
    return this.update(owner, id, version, { nextBillingAt: nextAt }, true);
  }

  /** Counts the attempt before the lookup is made, so that a crash can't repeat it for ever. Null if it isn't due. */
  claimBilling(owner: string, id: string, version: number, now: number, nextAt: number): VelmoraMediaReceipt | null {
    if (!Number.isInteger(nextAt) || nextAt <= now) throw new Error("Invalid billing retry time");
    const receipt = this.get(owner, id);
    if (!receipt || !this.#isDue(receipt, now)) return null;
    const claimed = this.recordBillingAttempt(owner, id, version, nextAt);
    this.#claims.add(mediaIdentity(owner, id));
    return claimed;
  }

  releaseBillingClaim(owner: string, id: string): void {
    this.#claims.delete(mediaIdentity(owner, id));
  }

  #isDue(receipt: VelmoraMediaReceipt, now: number): boolean {
    return !this.#poisoned && isBillingDue(receipt, now) && !this.#claims.has(receiptIdentity(receipt)!);
  }

  #write(receipt: VelmoraMediaReceipt): VelmoraMediaReceipt {
    if (this.#poisoned) throw new Error("Receipt persistence outcome uncertain; reload durable state");
    if (!this.#persist) throw new Error("Synchronous receipt persistence required");
    if (this.#writing) throw new Error("Receipt persistence already in progress");
    const identity = mediaIdentity(receipt.ownerFingerprint, receipt.logicalTaskId);
    const position = this.#positions.get(identity) ?? this.#receipts.length;
    const receipts = this.#receipts.toSpliced(position, 1, receipt);
    this.#writing = true;
    try {
      const outcome = this.#persist({ schemaVersion: 1, receipts });
      if (outcome instanceof Promise) throw new Error("Receipt persistence must be synchronous");
    } catch (error) {
      this.#poisoned = true;
      throw error;
    } finally {
      this.#writing = false;
    }
    this.#receipts = receipts;
    this.#positions.set(identity, position);
    return structuredClone(receipt);
  }
}
