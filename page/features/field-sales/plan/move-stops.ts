// Moving stops by pointer and by keyboard. Within a day the order changes; between days only the day does.
import type { VisitStop } from "../../../../shared/field-sales/records.ts";
import { stopsOfPlan } from "../routes/plan-markers.ts";
import { dayKeyOf, groupByDay, reorderStopIdWithinDay, UNSCHEDULED_DAY_KEY } from "../routes/stop-order.ts";
import type { VisitPlans } from "./visit-plans.ts";

type Position = "before" | "after";

/** The stop is stored whole, so `update` gets it as the changes before have left it. */
export const persistStopUpdate = (
  plans: VisitPlans,
  { id }: VisitStop,
  update: (stop: VisitStop) => VisitStop,
): Promise<boolean> =>
  plans.change("updateFailed", async () => {
    const stop = plans.data?.visitStops.find((each) => each.id === id);
    if (stop) await plans.fieldSales.api.fsUpsertVisitStop(update(stop));
  });

const persistReorder = (plans: VisitPlans, planId: string, reorder: (stops: VisitStop[]) => string[]) =>
  plans.change("reorderFailed", async () => {
    if (plans.data)
      await plans.fieldSales.api.fsReorderPlanStopsExplicit(planId, reorder(stopsOfPlan(plans.data, planId)));
  });

/** Puts a stop onto a day that the list shows. */
export async function handleStopDrop(plans: VisitPlans, stopId: string, dayKey: string): Promise<void> {
  const stop = plans.stops.find(({ id }) => id === stopId);
  if (!stop || dayKeyOf(stop) === dayKey) return;
  const plannedDay = dayKey === UNSCHEDULED_DAY_KEY ? null : dayKey;
  await persistStopUpdate(plans, stop, (current) => ({ ...current, plannedDay }));
}

export async function handleStopDropOnCard(
  plans: VisitPlans,
  stopId: string,
  target: VisitStop,
  position: Position,
): Promise<void> {
  const stop = plans.stops.find(({ id }) => id === stopId);
  if (!stop || stop.id === target.id) return;
  if (dayKeyOf(stop) !== dayKeyOf(target)) return handleStopDrop(plans, stopId, dayKeyOf(target));
  await persistReorder(plans, stop.visitPlanId, (stops) => reorderStopIdWithinDay(stops, stopId, target.id, position));
}

/** Moves a stop past its neighbour, and at the end of its day onto the next one. Each press goes on from where the last one led. */
export function moveStopByKey(plans: VisitPlans, { id }: VisitStop, step: -1 | 1): Promise<void> {
  plans.lastKeyMove = plans.lastKeyMove.then(async () => {
    await plans.lastChange;
    const stop = plans.stops.find((each) => each.id === id);
    if (stop) await moveOn(plans, stop, step);
  });
  return plans.lastKeyMove;
}

async function moveOn(plans: VisitPlans, stop: VisitStop, step: -1 | 1): Promise<void> {
  const days = groupByDay(plans.stops);
  const day = days.findIndex(({ key }) => key === dayKeyOf(stop));
  const place = days[day]!.stops.findIndex(({ id }) => id === stop.id);
  const neighbour = days[day]!.stops[place + step];
  const nextDay = days[day + step];
  if (neighbour) await handleStopDropOnCard(plans, stop.id, neighbour, step < 0 ? "before" : "after");
  else if (nextDay) await handleStopDrop(plans, stop.id, nextDay.key);
}

/** The handlers of one card or day. Only what drags a stop of the list is taken. */
const stopType = "application/x-visit-stop";

export const dragStop = (stop: VisitStop) => (event: DragEvent) => {
  event.dataTransfer!.setData(stopType, stop.id);
  event.dataTransfer!.setData("text/plain", stop.id);
  event.dataTransfer!.effectAllowed = "move";
};

const isBelowMiddle = (event: DragEvent) => {
  const { top, height } = (event.currentTarget as Element).getBoundingClientRect();
  return event.clientY > top + height / 2;
};

/** `drop` gets the id of the stop and whether the pointer is below the middle. Marks where it would go. */
export function dropTarget(drop: (stopId: string, position: Position) => void) {
  const unmark = ({ currentTarget }: DragEvent) => delete (currentTarget as HTMLElement).dataset.drop;
  return {
    over(event: DragEvent): void {
      if (!event.dataTransfer?.types.includes(stopType)) return;
      event.preventDefault();
      event.stopPropagation();
      (event.currentTarget as HTMLElement).dataset.drop = isBelowMiddle(event) ? "after" : "before";
    },
    leave: unmark,
    drop(event: DragEvent): void {
      const stopId = event.dataTransfer?.getData(stopType);
      unmark(event);
      if (!stopId) return;
      event.preventDefault();
      // The day beneath a card would take the stop too.
      event.stopPropagation();
      drop(stopId, isBelowMiddle(event) ? "after" : "before");
    },
  };
}
