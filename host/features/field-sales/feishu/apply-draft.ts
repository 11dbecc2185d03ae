/*
 * Works out from a draft and the user's choices what the data will be after the import, and writes
 * nothing itself. Once checkRequest has accepted the request, the work is done on a deep copy: the
 * rows of a candidate get their sites, its plan is created or updated, and the plan is then bound
 * to the document. All candidates share the copy, so a later one builds on what an earlier one
 * changed. An error at any step leaves the given data as they were.
 */
import type {
  FeishuPlanApplyCandidate,
  FeishuPlanApplyRequest,
  FeishuPlanApplyResult,
  FeishuPlanPreviewCandidate,
  FeishuPlanRow,
} from "../../../../shared/field-sales/feishu-import.ts";
import type {
  FeishuPlanBinding,
  FieldSalesData,
  VisitPlan,
  VisitStop,
} from "../../../../shared/field-sales/records.ts";
import { newPlan } from "../plans/edit-plan.ts";
import { compareText, newStop, numbered, stopsOfPlan } from "../plans/stops.ts";
import { idsOf, newRecordId } from "../record-ids.ts";
import { hashFieldSalesFeishuApplySurface } from "./apply-surface.ts";
import { buildStopAssignmentModel, timeConflict } from "./compare-plan.ts";
import type { FieldSalesFeishuDraft } from "./draft-store.ts";
import { createRowPlacer } from "./place-rows.ts";

interface PlacedRow {
  row: FeishuPlanRow;
  siteId: string;
}

/** Works out the customers and plans after the import. The given data stay as they are. */
export function applyFieldSalesFeishuDraft(
  draft: FieldSalesFeishuDraft,
  request: FeishuPlanApplyRequest,
  current: FieldSalesData,
  now: string,
): Pick<FeishuPlanApplyResult, "applied"> & { data: FieldSalesData } {
  checkRequest(draft, request, current);
  const data = structuredClone(current);
  const siteForRow = createRowPlacer(data, draft.draftId, now);
  const previews = new Map(draft.preview.candidates.map((candidate) => [candidate.candidateId, candidate]));

  const applied = request.candidates.flatMap((choice): FeishuPlanApplyResult["applied"] => {
    // A skipped candidate needs no places for its rows and does not appear in the result.
    if (choice.action === "skip") return [];
    const candidate = previews.get(choice.candidateId)!;
    const resolutions = new Map(choice.rowResolutions.map((resolution) => [resolution.rowId, resolution]));
    const rows = candidate.rows.map((row): PlacedRow => {
      const resolution = resolutions.get(row.rowId);
      // One row without a place stops the import of all candidates, not just of its own.
      if (!resolution) throw new Error(`Row without a place: ${row.rowId}`);
      return { row, siteId: siteForRow(row, resolution) };
    });
    const isNew = choice.action === "create";
    const plan = isNew ? createPlan(data, candidate, rows, now) : updatePlan(data, candidate, choice, rows);
    bindPlan(data, plan, bindingOf(draft, candidate.candidateId, rows, now));
    return [{ candidateId: candidate.candidateId, planId: plan.id, action: isNew ? "created" : "updated" }];
  });
  return { applied, data };
}

/**
 * Refuses the request as a whole before anything is copied. The lookups further down count on it:
 * they take for granted that each candidate is in the preview and that each plan to be updated is
 * among its comparisons.
 */
function checkRequest(draft: FieldSalesFeishuDraft, request: FeishuPlanApplyRequest, current: FieldSalesData): void {
  const { candidates } = request;
  if (draft.status !== "draft") throw new Error("Draft is not active");
  if (request.draftId !== draft.draftId) throw new Error("Draft id does not match");
  if (hashFieldSalesFeishuApplySurface(current) !== draft.localDataHash) {
    throw new Error("Local data changed since preview");
  }
  const ids = new Set(candidates.map(({ candidateId }) => candidateId));
  // Otherwise a request could name one candidate twice and another not at all, and still have the
  // right count.
  if (ids.size < candidates.length) throw new Error("Duplicate candidate request");
  if (candidates.length !== draft.candidates.length) throw new Error("Request must include every draft candidate");
  const previews = new Map(draft.preview.candidates.map((candidate) => [candidate.candidateId, candidate]));
  const unknown = candidates.find(({ candidateId }) => !previews.has(candidateId));
  if (unknown) throw new Error(`Unknown candidate: ${unknown.candidateId}`);

  const updated = new Set<string>();
  for (const { candidateId, action, planId } of candidates) {
    if (action !== "update") continue;
    if (!planId) throw new Error("Plan update requires planId");
    // The second update would work on the stops that the first has just left and would replace its
    // binding.
    if (updated.has(planId)) throw new Error("A plan may only be updated once");
    updated.add(planId);
    // A plan that was made from another part of a document would lose what it was made from.
    const canUpdate = previews.get(candidateId)?.planComparisons.some((comparison) => comparison.planId === planId);
    if (!canUpdate) throw new Error(`Plan cannot be updated from this candidate: ${planId}`);
  }
}

function createPlan(
  data: FieldSalesData,
  { name, visitDate }: FeishuPlanPreviewCandidate,
  rows: readonly PlacedRow[],
  now: string,
): VisitPlan {
  const id = newRecordId("plan", idsOf(data.visitPlans));
  const plan = { ...newPlan(id, name, visitDate), createdAt: now };
  data.visitPlans.push(plan);
  // A new plan has no stops yet, so its rows are counted from 0.
  data.visitStops.push(...newStops(plan.id, rows, 0, new Set()));
  return plan;
}

/** Kept stops stay in the user's order; new ones follow them. */
function updatePlan(
  data: FieldSalesData,
  candidate: FeishuPlanPreviewCandidate,
  choice: FeishuPlanApplyCandidate,
  rows: readonly PlacedRow[],
): VisitPlan {
  const plan = data.visitPlans.find(({ id }) => id === choice.planId)!;
  const stops = stopsOfPlan(data.visitStops, plan.id);
  // The map is keyed by the stop objects themselves; a copy of a stop would not be found in it.
  const rowOfStop = assignStops(stops, candidate, rows);
  const takesDocumentTimes = new Set(choice.useFeishuTimeRowIds);
  const restored = new Set(choice.restoreStopIds);
  const kept = stops.flatMap((stop) => {
    const row = rowOfStop.get(stop);
    if (row) return updateStop(stop, row.row, takesDocumentTimes.has(row.row.rowId));
    // A stop that no row claims stays if it is no longer merely planned or if the user restored
    // it. Any other is dropped.
    return stop.status !== "planned" || restored.has(stop.id) ? stop : [];
  });
  const placed = new Set(rowOfStop.values());
  // Rows that found no stop become new ones behind the kept: after three kept stops the first gets
  // index 3. The ids are collected before the list is replaced, so those of dropped stops still
  // count as taken.
  const added = newStops(
    plan.id,
    rows.filter((row) => !placed.has(row)),
    kept.length,
    idsOf(data.visitStops),
  );
  // This plan's old stops are all taken out and the result is put in their place, which is where
  // dropped stops disappear. Stops of other plans pass through unchanged.
  data.visitStops = [
    ...data.visitStops.filter(({ visitPlanId }) => visitPlanId !== plan.id),
    ...numbered([...kept, ...added]),
  ];
  // A document without a date leaves the plan's date, and the plan's name is not touched at all.
  plan.visitDate = candidate.visitDate ?? plan.visitDate;
  return plan;
}

/** In the way in which the review has shown it: first the rows that were matched by themselves, then those the user placed. */
function assignStops(
  stops: readonly VisitStop[],
  { rows: previewed }: FeishuPlanPreviewCandidate,
  rows: readonly PlacedRow[],
): Map<VisitStop, PlacedRow> {
  const siteOfRow = new Map(rows.map(({ row, siteId }) => [row.rowId, siteId]));
  // A row counts as matched only while its site is the one the preview found. If the user chose
  // another site, it is placed in the second way.
  const asMatched = previewed.filter(({ rowId, matchedSiteId }) => matchedSiteId === siteOfRow.get(rowId));
  const { stopOfRow, free } = buildStopAssignmentModel(stops, asMatched);
  const matched = new Set(asMatched.map(({ rowId }) => rowId));
  const assigned = new Map<VisitStop, PlacedRow>();
  for (const placed of rows) {
    const { rowId } = placed.row;
    // Taking the stop off the list keeps two rows from sharing it. With two free stops at a site
    // and three rows placed there, the third row gets none and later becomes a new stop. A matched
    // row without a stop does not fall back on the free ones.
    const stop = matched.has(rowId) ? stopOfRow.get(rowId) : free.get(placed.siteId)?.shift();
    if (stop) assigned.set(stop, placed);
  }
  return assigned;
}

/** A document that names no day leaves the day that the user or a route has chosen. */
function updateStop(stop: VisitStop, row: FeishuPlanRow, takesDocumentTimes: boolean): VisitStop {
  const plannedDay = row.plannedDay ?? stop.plannedDay;
  const { startTime, endTime } = row;
  // Without a conflict the row's times are taken over. In a conflict the stop keeps its own,
  // unless the user chose the document's for this row; then the lock on the time window is lifted
  // too.
  if (!timeConflict(row, stop)) return { ...stop, plannedDay, startTime, endTime };
  if (!takesDocumentTimes) return { ...stop, plannedDay };
  return { ...stop, plannedDay, startTime, endTime, timeWindowLocked: false };
}

/**
 * Rows keep their order: with firstIndex 3 they get 3, 4, 5. Day and times come after the spread
 * and so replace what newStop has set.
 */
function newStops(planId: string, rows: readonly PlacedRow[], firstIndex: number, taken: Set<string>): VisitStop[] {
  return rows.map(({ row: { plannedDay, startTime, endTime }, siteId }, index) => ({
    ...newStop(planId, siteId, firstIndex + index, taken),
    plannedDay,
    startTime,
    endTime,
  }));
}

function bindingOf(
  { source }: FieldSalesFeishuDraft,
  candidateId: string,
  rows: readonly PlacedRow[],
  appliedAt: string,
): FeishuPlanBinding {
  // The row ids are what findBoundPlans later compares to recognize the plan when its part of the
  // document has got another id.
  const mappings = rows.map(({ row, siteId }): [string, string] => [row.rowId, siteId]);
  return {
    sourceId: source.sourceId,
    canonicalUrl: source.canonicalUrl,
    candidateId,
    revisionId: source.revisionId,
    contentHash: source.contentHash,
    appliedAt,
    rowMappings: Object.fromEntries(mappings.sort(([one], [other]) => compareText(one, other))),
  };
}

/** Two plans bound to one candidate would make every later preview of the document fail. */
function bindPlan(data: FieldSalesData, plan: VisitPlan, binding: FeishuPlanBinding): void {
  // The plan is copied here, so changes made to the old object afterwards would be lost; its date
  // must be set before. Another plan with the same source and candidate loses its binding but
  // stays.
  data.visitPlans = data.visitPlans.map((one) => {
    if (one.id === plan.id) return { ...plan, feishuBinding: binding };
    const { feishuBinding: other, ...unbound } = one;
    return other?.sourceId === binding.sourceId && other.candidateId === binding.candidateId ? unbound : one;
  });
}
