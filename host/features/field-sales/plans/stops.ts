import type { VisitStop } from "../../../../shared/field-sales/records.ts";

/** Planned, without a day and a time. Its number in the plan is the next free one, since ids outlast renumbering. */
export function newStop(planId: string, siteId: string, orderIndex: number, taken: Set<string>): VisitStop {
  let number = orderIndex;
  while (taken.has(stopId(planId, number))) number += 1;
  const id = stopId(planId, number);
  taken.add(id);
  return {
    id,
    visitPlanId: planId,
    siteId,
    orderIndex,
    plannedDay: null,
    startTime: null,
    endTime: null,
    timeWindowLocked: false,
    status: "planned",
  };
}

const stopId = (planId: string, number: number) => `stop-${planId}-${number}`;

export const stopsOfPlan = (stops: readonly VisitStop[], planId: string): VisitStop[] =>
  inOrder(stops.filter(({ visitPlanId }) => visitPlanId === planId));

export const inOrder = (stops: readonly VisitStop[]): VisitStop[] =>
  stops.toSorted((one, other) => one.orderIndex - other.orderIndex || compareText(one.id, other.id));

export const numbered = (stops: readonly VisitStop[]): VisitStop[] =>
  stops.map((stop, orderIndex) => ({ ...stop, orderIndex }));

/** By code units, so that the order is the same everywhere. */
export const compareText = (one: string, other: string): number => (one < other ? -1 : one > other ? 1 : 0);
