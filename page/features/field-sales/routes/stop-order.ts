import type { VisitStop } from "../../../../shared/field-sales/records.ts";

export const UNSCHEDULED_DAY_KEY = "unscheduled";

export interface StopDay {
  /** A date, or `UNSCHEDULED_DAY_KEY`. */
  key: string;
  stops: VisitStop[];
}

export const dayKeyOf = ({ plannedDay }: Pick<VisitStop, "plannedDay">): string => plannedDay ?? UNSCHEDULED_DAY_KEY;

export const inPlanOrder = (stops: readonly VisitStop[]): VisitStop[] =>
  stops.toSorted((one, other) => one.orderIndex - other.orderIndex);

/** Dates ascending; the stops without a date come last, since their key follows every digit. */
export function groupByDay(stops: readonly VisitStop[]): StopDay[] {
  const days = Map.groupBy(inPlanOrder(stops), dayKeyOf);
  return [...days.keys()].sort().map((key) => ({ key, stops: days.get(key)! }));
}

/** Returns the ids of all stops, with one moved beside another of its day. Between days nothing moves. */
export function reorderStopIdWithinDay(
  stops: readonly VisitStop[],
  draggedId: string,
  targetId: string,
  position: "before" | "after" = "before",
): string[] {
  return groupByDay(stops).flatMap((day) => {
    const ids = day.stops.map(({ id }) => id);
    if (draggedId === targetId || !ids.includes(draggedId) || !ids.includes(targetId)) return ids;
    const rest = ids.filter((id) => id !== draggedId);
    return rest.toSpliced(rest.indexOf(targetId) + (position === "after" ? 1 : 0), 0, draggedId);
  });
}
