/*
 * Checks the shape of an apply request, from the draft id down to the placement of each row, and
 * throws at the first level that doesn't fit. Only types and required ids are looked at. Whether
 * the ids belong to the draft, and whether an update names its plan, is left to checkRequest.
 */
import type { FeishuPlanApplyRequest } from "../../../../shared/field-sales/feishu-import.ts";
import { isNonBlank, isOneOf, isRecord } from "../../../../shared/rules.ts";

const isAction = isOneOf(["create", "update", "skip"]);

/** What else a placement has to name. */
const targetOf = new Map<unknown, string | null>([
  ["use_existing_site", "siteId"],
  ["create_site", "accountId"],
  ["create_account_and_site", null],
]);

export function assertFieldSalesFeishuApplyRequest(request: unknown): asserts request is FeishuPlanApplyRequest {
  if (!isRecord(request) || !isNonBlank(request.draftId) || !Array.isArray(request.candidates)) {
    throw new Error("A draft id and candidate list are required");
  }
  if (!request.candidates.every(isCandidate)) throw new Error("Invalid Feishu plan candidate request");
}

function isCandidate(value: unknown): boolean {
  if (!isRecord(value) || !isNonBlank(value.candidateId) || !isAction(value.action)) return false;
  const { planId, rowResolutions, restoreStopIds, useFeishuTimeRowIds } = value;
  return (
    (planId === undefined || isNonBlank(planId)) &&
    Array.isArray(rowResolutions) &&
    rowResolutions.every(isPlacement) &&
    isIdList(restoreStopIds) &&
    isIdList(useFeishuTimeRowIds)
  );
}

function isPlacement(value: unknown): boolean {
  if (!isRecord(value) || !isNonBlank(value.rowId)) return false;
  const target = targetOf.get(value.action);
  // An unknown action gives undefined and is refused, while null means that no further id is
  // needed. So "use_existing_site" without a siteId fails, but "create_account_and_site" passes
  // with its rowId alone.
  return target === null || (target !== undefined && isNonBlank(value[target]));
}

const isIdList = (value: unknown): boolean => Array.isArray(value) && value.every(isNonBlank);
