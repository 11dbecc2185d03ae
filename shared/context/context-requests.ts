// What the page asks about a thread's context.
import { z } from "zod";
import { nonEmptyText } from "../schemas.ts";
import { CompactionReason } from "./compaction-snapshot.ts";
import type { StructuredMemoryReceipt } from "./memory-receipt.ts";

export const CompactContextRequest = z.object({
  sessionId: nonEmptyText,
  /** A repeated id gets the first answer again. */
  mutationId: nonEmptyText,
  reason: CompactionReason,
});
export type CompactContextRequest = z.infer<typeof CompactContextRequest>;

export const MemoryConfirmationRequest = z.object({ sessionId: z.string(), receiptId: z.string() });
export type MemoryConfirmationRequest = z.infer<typeof MemoryConfirmationRequest>;

export type MemoryConfirmation =
  { status: "confirmed"; receipt: StructuredMemoryReceipt } | { status: "not_found" | "not_candidate"; receipt: null };
