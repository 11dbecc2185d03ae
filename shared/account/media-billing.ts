// What the gateway tells of one paid generation: the numbers by which support finds it, and what it cost.
import { z } from "zod";

export const billingIdPattern = /^[A-Za-z0-9._:-]{1,128}$/;
const identifier = z.string().regex(billingIdPattern);
const amount = z.number().min(0);

export const VelmoraSupport = z.strictObject({
  velmoraTaskId: identifier.optional(),
  velmoraRequestId: identifier.optional(),
  providerTaskId: identifier.optional(),
  providerRequestId: identifier.optional(),
});
export type VelmoraSupport = z.infer<typeof VelmoraSupport>;

export const VelmoraBilling = z.strictObject({
  source: z.literal("velmora"),
  /** "unknown" means that a charge may exist; only "reported" and "refunded" have an amount. */
  status: z.enum(["pending", "unknown", "not_submitted", "reported", "refunded"]),
  currency: z.literal("USD").nullable(),
  actualAmount: amount.nullable(),
  requestId: identifier.optional(),
  taskId: identifier.optional(),
  billingEventId: identifier.optional(),
  pricingVersion: identifier.optional(),
  estimatedAmount: amount.optional(),
});
export type VelmoraBilling = z.infer<typeof VelmoraBilling>;

/** What a request carries to be paid from the gateway account. */
export const gatewayBilling = { billingMode: "velmora", billingVersion: 1 } as const;

export interface BillingMembers {
  billingMode?: unknown;
  billingVersion?: unknown;
}

export function velmoraBillingContract({ billingMode, billingVersion }: BillingMembers): "velmora" | "none" {
  return billingMode === "velmora" && billingVersion === 1 ? "velmora" : "none";
}

/** A billing record without an amount. */
export function openBilling(
  status: "pending" | "unknown" | "not_submitted",
  { velmoraRequestId, velmoraTaskId }: VelmoraSupport = {},
): VelmoraBilling {
  return {
    source: "velmora",
    status,
    currency: null,
    actualAmount: null,
    ...(velmoraRequestId && { requestId: velmoraRequestId }),
    ...(velmoraTaskId && { taskId: velmoraTaskId }),
  };
}

export const hasExactAmount = ({ status }: VelmoraBilling): boolean => status === "reported" || status === "refunded";
