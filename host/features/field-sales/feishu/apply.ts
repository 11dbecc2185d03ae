/*
 * Carries out a reviewed Feishu draft and offers the recovery of an apply that broke off.
 * applyFieldSalesFeishuPlans queues a write in which it compares the document with the draft, runs
 * "applyFeishu" and reads the new overview. applyToStore computes the new data and then goes
 * through a fixed order: set the marker, replace the data, mark the draft as applied, clear the
 * marker.
 */
import type { FeishuPlanApplyRequest, FeishuPlanApplyResult } from "../../../../shared/field-sales/feishu-import.ts";
import { nowIso } from "../../../core/clock.ts";
import type { CorvantaBackendHost as Host } from "../../../corvanta-backend-host.ts";
import type { FieldSalesStore } from "../store/field-sales-store.ts";
import { applyFieldSalesFeishuDraft } from "./apply-draft.ts";
import { assertFieldSalesFeishuApplyRequest } from "./apply-request.ts";
import { hashFieldSalesFeishuApplySurface } from "./apply-surface.ts";
import type { FeishuPlanApplyMarker, FieldSalesFeishuDraft, FieldSalesFeishuDraftStore } from "./draft-store.ts";
import { type FeishuApplyRecovery, recoverFeishuApply } from "./recovery.ts";

/** Makes the plans that the user has reviewed, unless the document or the customers have changed since the preview. */
export async function applyFieldSalesFeishuPlans(
  host: Host,
  request: FeishuPlanApplyRequest,
  { signal = host.feishuLifetime.signal }: { signal?: AbortSignal } = {},
): Promise<FeishuPlanApplyResult> {
  assertFieldSalesFeishuApplyRequest(request);
  // The draft is looked up inside the queued task, so its status is the one at the task's turn and
  // not at the time of the call.
  const result = await host.enqueueFieldSalesWrite(async () => {
    const connector = host.feishuWorkspaceConnector;
    if (!connector) throw new Error("Feishu document connector is unavailable");
    const draft = host.fieldSalesFeishuDrafts.get(request.draftId);
    if (!draft) throw new Error("Feishu plan draft not found");
    if (draft.status !== "draft") throw new Error("This Feishu plan draft has already been processed");
    const { sourceId, revisionId, contentHash, canonicalUrl } = draft.source;
    const present = await connector.fetchDocument(canonicalUrl, signal);
    if (present.sourceId !== sourceId || present.revisionId !== revisionId || present.contentHash !== contentHash) {
      throw new Error("Feishu source changed; preview again before applying.");
    }
    const applied = await host.fieldSalesRecords.run("applyFeishu", { draft, request });
    return { applied, data: await host.getFieldSalesOverview() };
  });
  // Reached only after success; a failed apply announces nothing.
  host.agendaEvents.emit({ type: "snapshot-invalidated" });
  return result;
}

export function recoverFieldSalesFeishuApply(host: Host): Promise<FeishuApplyRecovery> {
  return host.enqueueFieldSalesWrite(() => host.fieldSalesRecords.run("recoverFeishu", undefined));
}

/** Runs without waiting, so that nothing can change the data between the check of their hash and their replacement. */
export function applyToStore(
  store: FieldSalesStore,
  drafts: FieldSalesFeishuDraftStore,
  draft: FieldSalesFeishuDraft,
  request: FeishuPlanApplyRequest,
): FeishuPlanApplyResult["applied"] {
  const current = store.readData();
  const result = applyFieldSalesFeishuDraft(draft, request, current, nowIso());
  // The two hashes let the data found later be told apart as those before or those after the
  // import.
  const marker: FeishuPlanApplyMarker = {
    draftId: draft.draftId,
    beforeHash: hashFieldSalesFeishuApplySurface(current),
    afterHash: hashFieldSalesFeishuApplySurface(result.data),
  };
  try {
    // The marker must be set before the data change and cleared last, so that a break in between
    // leaves a trace of it.
    drafts.beginApply(marker);
    store.replaceData(result.data);
    drafts.markApplied(draft.draftId);
    drafts.clearPendingApply(draft.draftId);
  } catch (failure) {
    // Read before the recovery, which may clear the marker. If beginApply failed, the pending
    // marker may be missing or belong to another apply; its completion must not be reported as the
    // success of this one.
    const isOwn = isSame(drafts.getPendingApply(), marker);
    if (recoverFeishuApply(store, drafts) === "completed" && isOwn) return result.applied;
    throw failure;
  }
  return result.applied;
}

function isSame(one: FeishuPlanApplyMarker | null, other: FeishuPlanApplyMarker): boolean {
  return one?.draftId === other.draftId && one.beforeHash === other.beforeHash && one.afterHash === other.afterHash;
}
