/*
 * Turns the state of the import dialog into the request that applies it. A candidate's sets can
 * still hold choices that a later one made meaningless, so their ids are checked against a freshly
 * built review before they are sent.
 */
import type { FeishuPlanApplyCandidate, FeishuPlanApplyRequest } from "../../../../shared/field-sales/feishu-import.ts";
import {
  buildFeishuPlanCandidateReview,
  type FeishuPlanCandidateState,
  type FeishuPlanImportState,
  isRemovable,
  orderedResolutions,
} from "./review-state.ts";

export function buildFeishuPlanApplyRequest({ draftId, candidates }: FeishuPlanImportState): FeishuPlanApplyRequest {
  return { draftId, candidates: candidates.map(candidateRequest) };
}

function candidateRequest(candidate: FeishuPlanCandidateState): FeishuPlanApplyCandidate {
  const { action, planId, preview } = candidate;
  const { candidateId } = preview;
  // Choices made before the plan was skipped are left out.
  if (action === "skip") {
    return { candidateId, action, rowResolutions: [], restoreStopIds: [], useFeishuTimeRowIds: [] };
  }
  // Of a new plan there is nothing to review.
  const { localOnlyStops, timeConflicts } = buildFeishuPlanCandidateReview(candidate);
  // Only rows that still conflict may send a time choice: if 甲 conflicts, and 甲 and 乙 are chosen,
  // just 甲 goes out.
  const conflicting = new Set(timeConflicts.map(({ rowId }) => rowId));
  return {
    candidateId,
    action,
    ...(action === "update" && planId && { planId }),
    rowResolutions: orderedResolutions(candidate).map((resolution) => ({ ...resolution })),
    restoreStopIds: localOnlyStops
      .filter((stop) => isRemovable(stop) && candidate.restoreStopIds.has(stop.stopId))
      .map(({ stopId }) => stopId),
    useFeishuTimeRowIds: preview.rows
      .map(({ rowId }) => rowId)
      .filter((rowId) => conflicting.has(rowId) && candidate.useFeishuTimeRowIds.has(rowId)),
  };
}
