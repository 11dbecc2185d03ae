/*
 * Removes a stop from its plan or puts a plan's stops into a given order, then writes the plan's
 * stops back.
 */
import type { VisitStop } from "../../../../shared/field-sales/records.ts";
import type { FieldSalesStore } from "../store/field-sales-store.ts";
import { inOrder, numbered, stopsOfPlan } from "./stops.ts";

/** Returns the remaining stops of the plan. */
export function removeVisitStop(store: FieldSalesStore, stopId: string): VisitStop[] {
  const stops = store.listVisitStops();
  const removed = stops.find(({ id }) => id === stopId);
  // An unknown stop changes nothing and gives an empty list.
  if (!removed) return [];
  const remaining = numbered(stopsOfPlan(stops, removed.visitPlanId).filter((stop) => stop !== removed));
  store.deleteVisitStop(stopId);
  store.upsertVisitStops(remaining);
  return remaining;
}

/** Stops that the list leaves out keep their places, which others may then share. */
export function reorderVisitPlanStopsExplicit(
  store: FieldSalesStore,
  planId: string,
  orderedStopIds: readonly string[],
): VisitStop[] {
  const stops = new Map(stopsOfPlan(store.listVisitStops(), planId).map((stop) => [stop.id, stop]));
  let orderIndex = 0;
  for (const id of orderedStopIds) {
    const stop = stops.get(id);
    // Ids from outside the plan use up no number. With A 0, B 1 and C 2, the list [C, X, A] gives
    // C 0 and A 1, while B stays at 1.
    if (stop) stops.set(id, { ...stop, orderIndex: orderIndex++ });
  }
  const reordered = [...stops.values()];
  // If no id matched, nothing is written.
  if (orderIndex > 0) store.upsertVisitStops(reordered);
  return inOrder(reordered);
}
