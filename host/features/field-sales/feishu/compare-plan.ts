import type {
  FeishuPlanComparison,
  FeishuPlanPreviewRow,
  FeishuPlanTimeConflict,
} from "../../../../shared/field-sales/feishu-import.ts";
import type { FieldSalesData, VisitPlan, VisitStop } from "../../../../shared/field-sales/records.ts";
import { compareText, stopsOfPlan } from "../plans/stops.ts";

export type PlannedStopQueues = Map<string, VisitStop[]>;

/** Each matched row takes the first planned stop of its site that is still free. The queues hold what is left. */
export function buildStopAssignmentModel(
  stops: readonly VisitStop[],
  rows: readonly Pick<FeishuPlanPreviewRow, "rowId" | "matchedSiteId">[],
): { stopOfRow: Map<string, VisitStop>; free: PlannedStopQueues } {
  const free = Map.groupBy(
    stops.filter(({ status }) => status === "planned"),
    ({ siteId }) => siteId,
  );
  const stopOfRow = new Map<string, VisitStop>();
  for (const { rowId, matchedSiteId } of rows) {
    const stop = free.get(matchedSiteId ?? "")?.shift();
    if (stop) stopOfRow.set(rowId, stop);
  }
  return { stopOfRow, free };
}

/** Shows what updating the plan with the rows would remove, and which hand-made time windows it would meet. */
export function comparePlan(
  plan: VisitPlan,
  rows: readonly FeishuPlanPreviewRow[],
  { visitStops, describeSite }: Pick<FieldSalesData, "visitStops"> & { describeSite: DescribeSite },
): FeishuPlanComparison {
  const stops = stopsOfPlan(visitStops, plan.id);
  const { stopOfRow, free } = buildStopAssignmentModel(stops, rows);
  const taken = new Set(stopOfRow.values());
  const conflicts = rows.map((row) => timeConflict(row, stopOfRow.get(row.rowId)));

  /** How many ambiguous rows have offered each site: any of them may take a stop there. */
  const offers = new Map<string, number>();
  for (const row of rows.filter(({ matchKind }) => matchKind === "ambiguous")) {
    for (const siteId of [...new Set(row.siteOptions.map((option) => option.siteId))].sort(compareText)) {
      const earlier = offers.get(siteId) ?? 0;
      offers.set(siteId, earlier + 1);
      const reachable = free.get(siteId)?.slice(0, earlier + 1) ?? [];
      conflicts.push(...reachable.map((stop) => timeConflict(row, stop)));
    }
  }
  return {
    planId: plan.id,
    localOnlyStops: stops
      .filter((stop) => !taken.has(stop))
      .map(({ id, siteId, status }) => ({
        stopId: id,
        siteId,
        ...describeSite(siteId),
        status,
        defaultAction: status === "planned" ? "remove" : "preserve_history",
      })),
    timeConflicts: conflicts.filter((conflict) => conflict !== null),
  };
}

/** Both texts are empty for a site that is gone. */
export type DescribeSite = (siteId: string) => { accountName: string; address: string };

type RowTimes = Pick<FeishuPlanPreviewRow, "rowId" | "startTime" | "endTime">;

/** Only a window that the user fixed by hand can be in conflict. */
export function timeConflict(row: RowTimes, stop: VisitStop | undefined): FeishuPlanTimeConflict | null {
  if (!stop?.timeWindowLocked) return null;
  if (stop.startTime === row.startTime && stop.endTime === row.endTime) return null;
  return {
    rowId: row.rowId,
    stopId: stop.id,
    siteId: stop.siteId,
    localStartTime: stop.startTime,
    localEndTime: stop.endTime,
    remoteStartTime: row.startTime,
    remoteEndTime: row.endTime,
  };
}
