/*
 * Settles an interrupted apply by comparing the hash of the present data with the hashes its
 * marker holds from before and after.
 */
import type { FieldSalesStore } from "../store/field-sales-store.ts";
import { hashFieldSalesFeishuApplySurface } from "./apply-surface.ts";
import type { FieldSalesFeishuDraftStore } from "./draft-store.ts";

export type FeishuApplyRecovery = "none" | "completed" | "retryable";

/** Finds out whether an import that was cut short has taken effect, and settles its draft. */
export function recoverFeishuApply(store: FieldSalesStore, drafts: FieldSalesFeishuDraftStore): FeishuApplyRecovery {
  const marker = drafts.getPendingApply();
  if (!marker) return "none";
  const { draftId, beforeHash, afterHash } = marker;
  // A draft that no longer exists counts as discarded, which leads to the error at the end.
  const status = drafts.get(draftId)?.status ?? "discarded";
  const hash = hashFieldSalesFeishuApplySurface(store.readData());
  if (status !== "discarded" && hash === afterHash.toLowerCase()) {
    // Marked before the marker goes: if this stops in between, the next run still finds the marker
    // and finishes.
    if (status === "draft") drafts.markApplied(draftId);
    drafts.clearPendingApply(draftId);
    return "completed";
  }
  if (status === "draft" && hash === beforeHash.toLowerCase()) {
    drafts.clearPendingApply(draftId);
    return "retryable";
  }
  throw new Error("Invalid Feishu plan apply recovery marker");
}
