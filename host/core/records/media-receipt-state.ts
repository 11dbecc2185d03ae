/*
 * Defines the stored receipts of paid media generations and the checks that they must pass.
 * Schemas settle the shape of each part, and the functions add the rules that link several
 * members, such as model with kind or billing with support. A state is valid when its receipts are
 * valid and no two share an owner and a task. Results are remembered by object, which holds only
 * as long as receipts and lists are replaced and not changed in place.
 */
import { z } from "zod";
import { hasExactAmount, VelmoraBilling, VelmoraSupport } from "../../../shared/account/media-billing.ts";
import { velmoraMediaModel } from "../../../shared/account/media-models.ts";
import { velmoraSiteIds } from "../../../shared/account/sites.ts";
import { hasExactKeys, isRecord } from "../../../shared/rules.ts";

export const MAX_RECEIPTS = 10_000;
export const MAX_BILLING_ATTEMPTS = 8;

const digest = z.string().regex(/^[0-9a-f]{64}$/);
const name = z.string().min(1).max(1_024);
export const ReceiptPath = z.string().min(1).max(4_096);
/** An address in the clear would be a key to the image for whoever reads the file. */
export const LocatorCiphertext = z
  .string()
  .min(1)
  .max(32_768)
  .refine((text) => !/https?:\/\//i.test(text));

/** Fixed when the receipt is created. */
const ReceiptInput = z.strictObject({
  ownerFingerprint: digest,
  logicalTaskId: name,
  sessionId: name,
  siteId: z.enum(velmoraSiteIds).optional(),
  kind: z.enum(["image", "video"]),
  model: z.string(),
  inputFingerprint: digest,
  requestFingerprint: digest.optional(),
  outputDirectory: ReceiptPath.optional(),
  projectPath: ReceiptPath.optional(),
  createdAt: z.int(),
});
export type ReceiptInput = z.infer<typeof ReceiptInput>;

/** How far one paid generation got. A receipt is never changed in place: a change replaces it. */
const VelmoraMediaReceipt = ReceiptInput.extend({
  updatedAt: z.int().optional(),
  billingMode: z.literal("velmora"),
  billingVersion: z.literal(1),
  version: z.int().min(1),
  /** "unknown": the request may or may not have reached the gateway. */
  submission: z.enum(["intent", "submitted", "unknown"]),
  generation: z.enum(["pending", "generating", "succeeded", "failed", "cancelled"]),
  delivery: z.enum(["pending", "delivered", "failed"]),
  support: VelmoraSupport,
  billing: VelmoraBilling,
  failure: z
    .strictObject({
      code: z.literal("velmora_model_unavailable"),
      httpStatus: z.literal(404),
      upstreamCode: z.literal("model_not_found").optional(),
    })
    .optional(),
  billingAttempts: z.int().min(0).max(MAX_BILLING_ATTEMPTS),
  nextBillingAt: z.int(),
  locatorCiphertext: LocatorCiphertext.optional(),
  verifiedOutputPath: ReceiptPath.optional(),
});
/**
 * Readonly covers the top level only; it doesn't by itself protect the members of support or
 * billing.
 */
export type VelmoraMediaReceipt = Readonly<z.infer<typeof VelmoraMediaReceipt>>;

/** The receipts of all media that the gateway was asked to make, as they are stored. */
export interface VelmoraMediaReceiptState {
  readonly schemaVersion: 1;
  readonly receipts: readonly VelmoraMediaReceipt[];
}

export const createEmptyMediaReceipts = (): VelmoraMediaReceiptState => ({ schemaVersion: 1, receipts: [] });

/** One text for the pair that identifies a generation. */
export const mediaIdentity = (ownerFingerprint: string, logicalTaskId: string): string =>
  JSON.stringify([ownerFingerprint, logicalTaskId]);

/**
 * A model that isn't found gives undefined, which equals neither kind, so an unknown model is
 * refused too.
 */
const isModelOfKind = ({ model, kind }: ReceiptInput) => velmoraMediaModel(model)?.kind === kind;

/**
 * The schema is strict: a whole receipt doesn't pass as an input, because its further members are
 * refused.
 */
export function validInput(value: unknown): value is ReceiptInput {
  const { data } = ReceiptInput.safeParse(value);
  return data !== undefined && isModelOfKind(data);
}

/**
 * For a billing that is judged apart from its receipt; it must fit the given support just as
 * validReceipt demands.
 */
export function validBilling(value: unknown, support: VelmoraSupport): value is VelmoraBilling {
  const { data } = VelmoraBilling.safeParse(value);
  return data !== undefined && isEvidenceFor(support, data);
}

function isEvidenceFor(support: VelmoraSupport, billing: VelmoraBilling): boolean {
  const { currency, actualAmount, requestId, taskId, billingEventId } = billing;
  // An id that the billing carries must equal the one in support. A billing that lacks the id
  // isn't refused here.
  if (requestId && requestId !== support.velmoraRequestId) return false;
  if (taskId && taskId !== support.velmoraTaskId) return false;
  // Without an exact amount, neither currency nor amount may be set, so half a price is never
  // accepted.
  if (!hasExactAmount(billing)) return currency === null && actualAmount === null;
  // An exact amount needs its currency, a billing event and at least one of the two ids, which the
  // lines above have already matched with support.
  return currency !== null && actualAmount !== null && Boolean(billingEventId && (requestId || taskId));
}

export function validReceipt(value: unknown): value is VelmoraMediaReceipt {
  const { data: receipt } = VelmoraMediaReceipt.safeParse(value);
  if (!receipt || !isModelOfKind(receipt) || !isEvidenceFor(receipt.support, receipt.billing)) return false;
  // A receipt without updatedAt counts as last changed at its creation. With createdAt 100, an
  // updatedAt of 100 passes and 99 is refused.
  if ((receipt.updatedAt ?? receipt.createdAt) < receipt.createdAt) return false;
  // Delivery can't be claimed without the path of the output.
  if (receipt.delivery === "delivered" && !receipt.verifiedOutputPath) return false;
  if (!receipt.failure) return true;
  const hasResult = receipt.support.velmoraTaskId || receipt.locatorCiphertext;
  // The recorded failure excludes any sign of a result: with a task id or a locator the receipt
  // would contradict itself.
  return receipt.generation === "failed" && receipt.submission === "unknown" && !hasResult;
}

// Every save validates the state, so each receipt and each list of them is examined only once.
const identities = new WeakMap<object, string>();
/**
 * Holds the arrays themselves, not their contents: pushing to a list that is already in here would
 * escape the check.
 */
const validLists = new WeakSet<object>();

/** Undefined for anything but a valid receipt. */
export function receiptIdentity(value: unknown): string | undefined {
  // The cast is harmless for a primitive: a WeakMap answers undefined for it, and validReceipt
  // then refuses it.
  const known = identities.get(value as object);
  // Returns the remembered identity, or undefined when the value is invalid. Failures aren't
  // remembered, so a refused object is examined again next time.
  if (known || !validReceipt(value)) return known;
  const identity = mediaIdentity(value.ownerFingerprint, value.logicalTaskId);
  identities.set(value, identity);
  return identity;
}

export function isVelmoraMediaReceiptState(value: unknown): value is VelmoraMediaReceiptState {
  if (!isRecord(value) || !hasExactKeys(value, ["schemaVersion", "receipts"]) || value.schemaVersion !== 1)
    return false;
  const { receipts } = value;
  // The length is checked before the receipts, so an oversized list is refused without examining
  // them.
  if (!Array.isArray(receipts) || receipts.length > MAX_RECEIPTS) return false;
  if (validLists.has(receipts)) return true;
  const distinct = new Set(receipts.map(receiptIdentity));
  // An invalid receipt leaves undefined in the set, and a repeated identity makes the set smaller:
  // two receipts for the same owner and task give size 1 for length 2.
  if (distinct.has(undefined) || distinct.size < receipts.length) return false;
  validLists.add(receipts);
  return true;
}
