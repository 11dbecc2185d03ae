import type { VisitStop } from "../../../../shared/field-sales/records.ts";
import { addDays, localDate } from "../../../../shared/zoned-time.ts";
import type { FieldSalesStore } from "../store/field-sales-store.ts";
import { compareText, numbered, stopsOfPlan } from "./stops.ts";

const MOST_STOPS_A_DAY = 8;

export interface RouteReorderOptions {
  /** The plan's own day by default, else today. */
  startDay?: string;
  maxPerDay?: number;
}

interface RoutePlace {
  day: string;
  rank: number;
}

/** Puts the plan's stops in the order of a route, and spreads them over days. Stops off the route keep their days. */
export function reorderVisitPlanStops(
  store: FieldSalesStore,
  planId: string,
  orderedSiteIds: readonly string[],
  { startDay, maxPerDay = MOST_STOPS_A_DAY }: RouteReorderOptions = {},
): VisitStop[] {
  const plan = store.listVisitPlans().find(({ id }) => id === planId);
  const places = orderStopsIntoDays(orderedSiteIds, startDay ?? plan?.visitDate ?? today(), maxPerDay);
  const placed = stopsOfPlan(store.listVisitStops(), planId).map((stop) => {
    const place = places.get(stop.siteId);
    const plannedDay = place?.day ?? stop.plannedDay;
    return { stop: { ...stop, plannedDay }, isRouted: place !== undefined, rank: place?.rank ?? stop.orderIndex };
  });
  placed.sort(
    (one, other) =>
      compareDays(one.stop.plannedDay, other.stop.plannedDay) ||
      Number(one.isRouted) - Number(other.isRouted) ||
      one.rank - other.rank ||
      compareText(one.stop.id, other.stop.id),
  );
  const stops = numbered(placed.map(({ stop }) => stop));
  if (stops.length > 0) store.upsertVisitStops(stops);
  return stops;
}

/** Fills each day to its limit before the next calendar day begins. */
export function orderStopsIntoDays(
  siteIds: readonly string[],
  startDay: string,
  maxPerDay: number,
): Map<string, RoutePlace> {
  return new Map(
    siteIds.map((siteId, rank) => [siteId, { day: addDays(startDay, Math.floor(rank / maxPerDay)), rank }]),
  );
}

/** Stops without a day come last. */
function compareDays(one: string | null, other: string | null): number {
  if (one === null || other === null) return Number(one === null) - Number(other === null);
  return compareText(one, other);
}

const today = () => localDate(Date.now(), Intl.DateTimeFormat().resolvedOptions().timeZone);
