// What the user has decided about a document's plans, and what follows from it.
import type {
  FeishuPlanApplyCandidate,
  FeishuPlanComparison,
  FeishuPlanPreviewCandidate,
  FeishuPlanPreviewRow,
  FeishuPlanRowResolution,
  FieldSalesFeishuPreview,
} from "../../../../shared/field-sales/feishu-import.ts";
import { t } from "./texts.ts";

/**
 * One plan found in the document, together with the user's decisions about it. The map and the two
 * sets are changed in place. `reconcileFeishuPlanCandidateSelection` prunes the sets when another
 * choice changes, but it leaves `rowResolutions` alone.
 */
export interface FeishuPlanCandidateState {
  readonly preview: FeishuPlanPreviewCandidate;
  action: FeishuPlanApplyCandidate["action"];
  /** The plan to update. */
  planId: string | null;
  /** The user's own choices, by row. */
  readonly rowResolutions: Map<string, FeishuPlanRowResolution>;
  /** Stops that the document doesn't have and the user keeps. */
  readonly restoreStopIds: Set<string>;
  /** Rows whose times replace a time window that was fixed by hand. */
  readonly useFeishuTimeRowIds: Set<string>;
}

export interface FeishuPlanImportState {
  draftId: string;
  preview: FieldSalesFeishuPreview;
  candidates: FeishuPlanCandidateState[];
}

/**
 * The same shape as the two lists of a comparison, but narrowed to what still holds after the
 * user's choices.
 */
export type CandidateReview = Pick<FeishuPlanComparison, "localOnlyStops" | "timeConflicts">;

/**
 * Without a `rowId` the issue concerns the candidate as a whole.
 */
export interface ReviewIssue {
  candidateId: string;
  rowId?: string;
  message: string;
}

export function createImportState(preview: FieldSalesFeishuPreview): FeishuPlanImportState {
  return { draftId: preview.draftId, preview, candidates: preview.candidates.map(defaultCandidateState) };
}

export function defaultCandidateState(preview: FeishuPlanPreviewCandidate): FeishuPlanCandidateState {
  const { suggestedPlanId, planComparisons } = preview;
  // A suggested plan counts only if a comparison came with it, for the review of an update is
  // built from that comparison. Otherwise the candidate starts as a new plan with no `planId`.
  const updates = planComparisons.some(({ planId }) => planId === suggestedPlanId);
  return {
    preview,
    action: updates ? "update" : "create",
    planId: updates ? suggestedPlanId : null,
    rowResolutions: new Map(),
    restoreStopIds: new Set(),
    useFeishuTimeRowIds: new Set(),
  };
}

/** Where each row goes, in the order of the rows. A row that still needs a choice is left out. */
export function orderedResolutions({ preview, rowResolutions }: FeishuPlanCandidateState): FeishuPlanRowResolution[] {
  // The user's choice goes before the default, and an empty array makes `flatMap` drop a row that
  // has neither. Of three rows with one undecided, two resolutions come out.
  return preview.rows.flatMap((row) => rowResolutions.get(row.rowId) ?? defaultResolution(row) ?? []);
}

function defaultResolution({ rowId, matchKind, matchedSiteId }: FeishuPlanPreviewRow): FeishuPlanRowResolution | null {
  // This kind of match is decided first, so a `matchedSiteId` on such a row has no effect.
  if (matchKind === "create_account") return { rowId, action: "create_account_and_site" };
  return matchedSiteId ? { rowId, action: "use_existing_site", siteId: matchedSiteId } : null;
}

/**
 * Undefined for a new or skipped plan, and also for an update whose plan has no comparison.
 * Validation relies on the latter to ask for a plan.
 */
const comparisonOf = ({ action, planId, preview }: FeishuPlanCandidateState) =>
  action === "update" ? preview.planComparisons.find((comparison) => comparison.planId === planId) : undefined;

/** What the update would remove, and the time windows that it meets, after the user's choices of places. */
export function buildFeishuPlanCandidateReview(candidate: FeishuPlanCandidateState): CandidateReview {
  const comparison = comparisonOf(candidate);
  if (!comparison) return { localOnlyStops: [], timeConflicts: [] };
  let localOnlyStops = comparison.localOnlyStops;
  // Each row takes at most one stop off the list. With two planned stops at one site and a single
  // row sent there, the second stop is still listed. Only choices in `rowResolutions` count here,
  // not default matches.
  for (const { rowId } of candidate.preview.rows) {
    const choice = candidate.rowResolutions.get(rowId);
    if (choice?.action !== "use_existing_site") continue;
    const taken = localOnlyStops.find(({ siteId, status }) => status === "planned" && siteId === choice.siteId);
    // If nothing was taken, every stop passes. The filter builds a new array, so the list in the
    // preview stays whole for the next review.
    localOnlyStops = localOnlyStops.filter((stop) => stop !== taken);
  }
  // A conflict stays only while its row goes to the site that the conflict was found at. Rows that
  // make a new site map to null, and undecided rows are absent.
  const siteOfRow = new Map(
    orderedResolutions(candidate).map((one) => [one.rowId, one.action === "use_existing_site" ? one.siteId : null]),
  );
  return {
    localOnlyStops,
    timeConflicts: comparison.timeConflicts.filter(({ rowId, siteId }) => siteOfRow.get(rowId) === siteId),
  };
}

/** Drops the choices that another choice has made meaningless. */
export function reconcileFeishuPlanCandidateSelection(candidate: FeishuPlanCandidateState): void {
  if (candidate.action !== "update") candidate.planId = null;
  // For a new or skipped plan the review is empty, so both sets are emptied below.
  const review = buildFeishuPlanCandidateReview(candidate);
  const removable = review.localOnlyStops.filter(isRemovable).map(({ stopId }) => stopId);
  keepOnly(candidate.restoreStopIds, removable);
  keepOnly(
    candidate.useFeishuTimeRowIds,
    review.timeConflicts.map(({ rowId }) => rowId),
  );
}

function keepOnly(chosen: Set<string>, possible: readonly string[]): void {
  // Deleting the current entry while iterating over a Set is allowed and skips none of the others.
  for (const id of chosen) if (!possible.includes(id)) chosen.delete(id);
}

export const isRemovable = ({ status, defaultAction }: CandidateReview["localOnlyStops"][number]): boolean =>
  status === "planned" && defaultAction === "remove";

export function validateFeishuPlanImportState({ candidates }: FeishuPlanImportState): ReviewIssue[] {
  return candidates.flatMap((candidate): ReviewIssue[] => {
    const { preview, action, rowResolutions } = candidate;
    const { candidateId } = preview;
    if (action === "skip") return [];
    // An ambiguous row needs a choice of the user's own, even if it carries a `matchedSiteId`.
    const open = preview.rows.filter(({ matchKind, rowId }) => matchKind === "ambiguous" && !rowResolutions.has(rowId));
    return [
      ...(action === "update" && !comparisonOf(candidate) ? [{ candidateId, message: t("choosePlan") }] : []),
      ...open.map(({ rowId, companyName }) => ({
        candidateId,
        rowId,
        message: t("choosePlace", { company: companyName }),
      })),
    ];
  });
}
