/*
 * Creates and renames visit plans and adds sites to them, reading from and writing to the store it
 * is given. New plans start as drafts, and their stops are numbered from 0 in the order of the
 * sites.
 */
import type { VisitPlan, VisitStop } from "../../../../shared/field-sales/records.ts";
import { nowIso } from "../../../core/clock.ts";
import { idsOf, newRecordId } from "../record-ids.ts";
import type { FieldSalesStore } from "../store/field-sales-store.ts";
import { newStop, stopsOfPlan } from "./stops.ts";

export function newPlan(id: string, name: string, visitDate: string | null): VisitPlan {
  return { id, name, ownerUserId: "", status: "draft", createdAt: nowIso(), visitDate };
}

export function createVisitPlan(
  store: FieldSalesStore,
  name: string,
  siteIds: readonly string[],
  visitDate: string | null,
): VisitPlan {
  const plan = newPlan(newRecordId("plan", idsOf(store.listVisitPlans())), name, visitDate);
  // The plan is stored before the stops that refer to its id.
  store.upsertVisitPlan(plan);
  if (siteIds.length > 0) {
    store.upsertVisitStops(siteIds.map((siteId, index) => newStop(plan.id, siteId, index, new Set())));
  }
  return plan;
}

export function planWithId(store: FieldSalesStore, planId: string): VisitPlan {
  const plan = store.listVisitPlans().find(({ id }) => id === planId);
  if (!plan) throw new Error("拜访计划不存在");
  return plan;
}

export function renameVisitPlan(store: FieldSalesStore, planId: string, name: string): VisitPlan {
  const plan = planWithId(store, planId);
  // Trimmed first, so a name made of spaces is refused like an empty one.
  const newName = name.trim();
  if (!newName) throw new Error("计划名称不能为空");
  return store.upsertVisitPlan({ ...plan, name: newName });
}

/** Adds a stop for each site that the plan doesn't visit yet. */
export function addSitesToPlan(store: FieldSalesStore, planId: string, siteIds: readonly string[]): VisitStop[] {
  const all = store.listVisitStops();
  const stops = stopsOfPlan(all, planId);
  const visited = new Set(stops.map(({ siteId }) => siteId));
  const taken = idsOf(all);
  // The -1 makes a plan without stops start at 0. Gaps are not filled: stops at 0 and 4 make the
  // next one 5.
  let nextIndex = Math.max(-1, ...stops.map(({ orderIndex }) => orderIndex)) + 1;
  // Repeated sites count once. With A visited and 2 as the next index, [B, A, B, C] adds B at 2
  // and C at 3.
  const added = [...new Set(siteIds)]
    .filter((siteId) => !visited.has(siteId))
    .map((siteId) => newStop(planId, siteId, nextIndex++, taken));
  if (added.length > 0) store.upsertVisitStops(added);
  return [...stops, ...added];
}
