// The changes that a receipt accepts: none may make it lie about the past.
import { isDeepStrictEqual } from "node:util";
import { hasExactAmount, VelmoraSupport } from "../../../shared/account/media-billing.ts";
import { isRecord } from "../../../shared/rules.ts";
import {
  LocatorCiphertext,
  MAX_BILLING_ATTEMPTS,
  ReceiptPath,
  type VelmoraMediaReceipt,
  validBilling,
  validReceipt,
} from "../../core/records/media-receipt-state.ts";

/**
 * Only a change in one of these moves `updatedAt`. A patch that brings just a path, a billing time
 * or a locator still raises the version.
 */
const material = ["submission", "generation", "delivery", "support", "billing", "failure"] as const;
const patchable = [...material, "verifiedOutputPath", "nextBillingAt"] as const;
const patchNames = new Set<string>([...patchable, "locatorCiphertext"]);

export type ReceiptPatch = Partial<Pick<VelmoraMediaReceipt, (typeof patchable)[number]>> & {
  /** Null removes it. */
  locatorCiphertext?: string | null;
};

/**
 * Builds the next receipt and leaves both arguments as they were. Support is merged first because
 * billing is checked against the merged ids, so one patch may bring a request id together with the
 * billing that belongs to it. Any breach throws, and the caller then has nothing to save.
 */
export function patchedReceipt(
  receipt: VelmoraMediaReceipt,
  patch: ReceiptPatch,
  { now, attempts }: { now: number; attempts: number },
): VelmoraMediaReceipt {
  // An explicit undefined is refused because the spread below would let it wipe out the held
  // value.
  const isPatch =
    isRecord(patch) && Object.entries(patch).every(([name, value]) => patchNames.has(name) && value !== undefined);
  if (!isPatch) throw new Error("Invalid receipt patch field");
  const support = mergedSupport(receipt.support, patch.support);
  checkTransitions(receipt, patch);
  // The clone keeps later changes to the caller's patch out of the receipt. The locator is taken
  // out so that null drops the member altogether, while a patch that doesn't name it keeps the
  // held one.
  const { locatorCiphertext, ...members } = { ...receipt, ...structuredClone(patch) };
  const changed = {
    ...members,
    ...(locatorCiphertext && { locatorCiphertext }),
    support,
    billing: nextBilling(receipt, patch, support),
    version: receipt.version + 1,
    billingAttempts: receipt.billingAttempts + attempts,
  };
  const before = receipt.updatedAt ?? receipt.createdAt;
  const isMaterial = material.some((name) => !isDeepStrictEqual(receipt[name], changed[name]));
  // Each material change gets a later time even if the clock was set back: with 500 held and `now`
  // at 400, the result is 501.
  const next = { ...changed, updatedAt: isMaterial ? Math.max(now, before + 1) : before };
  // Checked on the result, so the path may come with this patch or an earlier one.
  if (next.delivery === "delivered" && !ReceiptPath.safeParse(next.verifiedOutputPath).success) {
    throw new Error("Verified output path required");
  }
  if (!validReceipt(next)) throw new Error("Invalid Velmora receipt mutation");
  return next;
}

function mergedSupport(held: VelmoraSupport, added: VelmoraSupport = {}): VelmoraSupport {
  if (!VelmoraSupport.safeParse(added).success) throw new Error("Invalid support identity");
  const merged = { ...held, ...added };
  // The two spread orders differ only where both sides hold the same id with different values.
  // Held r-1 and added r-2 give r-2 on one side and r-1 on the other, which throws; a new id
  // passes.
  if (!isDeepStrictEqual(merged, { ...added, ...held })) throw new Error("Velmora support identity conflict");
  return merged;
}

function checkTransitions(receipt: VelmoraMediaReceipt, patch: ReceiptPatch): void {
  // Repeating the held value is no change, so a repeated patch passes even in a final state.
  const changes = (name: keyof ReceiptPatch) => name in patch && patch[name] !== receipt[name];
  if (changes("submission") && (patch.submission === "intent" || receipt.submission === "unknown")) {
    throw new Error("Invalid submission transition");
  }
  if (changes("generation") && receipt.generation !== "pending" && receipt.generation !== "generating") {
    throw new Error("Invalid generation transition");
  }
  if (receipt.delivery === "delivered" && (changes("delivery") || changes("verifiedOutputPath"))) {
    throw new Error("Delivered output is immutable");
  }
  if (!LocatorCiphertext.nullish().safeParse(patch.locatorCiphertext).success)
    throw new Error("Invalid encrypted locator");
}

/**
 * An exact amount, once held, stays. The same amount again changes nothing, another one throws,
 * and billing without an exact amount is dropped silently, so a late failure can't erase a known
 * cost.
 */
function nextBilling({ billing: held }: VelmoraMediaReceipt, { billing }: ReceiptPatch, support: VelmoraSupport) {
  if (billing === undefined) return held;
  if (!validBilling(billing, support)) throw new Error("Invalid exact billing evidence");
  if (!hasExactAmount(held)) return { ...billing };
  if (hasExactAmount(billing) && !isDeepStrictEqual(billing, held)) throw new Error("Reported billing is immutable");
  return held;
}

export const isBillingOpen = ({ billing }: VelmoraMediaReceipt): boolean =>
  billing.status === "pending" || billing.status === "unknown";

export const hasBillingAttemptsLeft = (receipt: VelmoraMediaReceipt): boolean =>
  isBillingOpen(receipt) && receipt.billingAttempts < MAX_BILLING_ATTEMPTS;

export const isBillingDue = (receipt: VelmoraMediaReceipt, now: number): boolean =>
  awaitsCost(receipt) && receipt.nextBillingAt <= now;

/**
 * Without a task or request id there is nothing to look a cost up by, so open billing alone
 * doesn't keep a receipt from being settled.
 */
function awaitsCost(receipt: VelmoraMediaReceipt): boolean {
  const { velmoraTaskId, velmoraRequestId } = receipt.support;
  return Boolean(velmoraTaskId || velmoraRequestId) && hasBillingAttemptsLeft(receipt);
}

/** Nothing more is to be fetched or looked up for the generation. */
export function isSettled(receipt: VelmoraMediaReceipt): boolean {
  const { delivery, generation, billing } = receipt;
  const hasEnded = generation === "failed" || generation === "cancelled" || billing.status === "not_submitted";
  return (delivery === "delivered" || hasEnded) && !awaitsCost(receipt);
}
