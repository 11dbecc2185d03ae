/*
 * Prepares a route and words its outcome: picks the stops that can be driven to, adds the origin
 * at the ends, says why a route can't be planned yet, and sums up the measured legs.
 */
import type { FieldSalesOrigin, FieldSalesSite, VisitStop } from "../../../../shared/field-sales/records.ts";
import { isLocated } from "../../../../shared/field-sales/roster-rows.ts";
import { t } from "../texts.ts";
import { ORIGIN_ROUTE_POINT_ID, type RouteLeg, type RoutePoint } from "./route-provider.ts";
import { inPlanOrder } from "./stop-order.ts";

/** The located stops, in the order of the plan. */
export function selectRoutableStops(stops: readonly VisitStop[], sites: readonly FieldSalesSite[]): RoutePoint[] {
  const byId = new Map(sites.map((site) => [site.id, site]));
  return inPlanOrder(stops).flatMap(({ siteId }) => {
    const site = byId.get(siteId);
    return isLocated(site) ? [{ siteId, lng: site.lng, lat: site.lat }] : [];
  });
}

/** Puts the origin before the stops, and for a round trip also behind them. */
export function buildRoutePoints(
  points: readonly RoutePoint[],
  origin: FieldSalesOrigin | null | undefined,
  roundTrip: boolean,
): RoutePoint[] {
  // An origin without a location counts as none, and the caller gets a copy of the points.
  if (!origin || !isLocated(origin)) return [...points];
  const start = { siteId: ORIGIN_ROUTE_POINT_ID, lng: origin.lng, lat: origin.lat };
  // Without stops a round trip would lead from the origin to itself, so the start then stands
  // alone, which is too short for a route.
  return [start, ...points, ...(roundTrip && points.length ? [start] : [])];
}

export interface RouteReadiness {
  ok: boolean;
  message: string | null;
}

export function describeRouteReadiness(plan: {
  totalStops: number;
  locatedStops: number;
  hasOrigin: boolean;
}): RouteReadiness {
  const { totalStops, locatedStops, hasOrigin } = plan;
  const refuse = (message: string) => ({ ok: false, message });
  if (totalStops === 0) return refuse(t("noStops"));
  if (locatedStops === 0) return refuse(t("noLocatedStops"));
  // A route needs two places and an origin supplies one. One located stop without an origin gives
  // 2 - 1 = 1 missing; with an origin it gives 0, and more stops go below 0.
  const missing = (hasOrigin ? 1 : 2) - locatedStops;
  return missing > 0 ? refuse(t("tooFewStops", { located: locatedStops, missing })) : { ok: true, message: null };
}

export function formatRouteSummary(legs: readonly RouteLeg[]): string {
  const sum = (field: keyof RouteLeg) => legs.reduce((total, leg) => total + leg[field], 0);
  // Rounding follows the sum: two legs of 40 seconds make 80 and show as 1 minute, where rounding
  // each leg would give 2.
  const kilometres = (sum("distanceMeters") / 1000).toFixed(1);
  return t("routeTotals", { kilometres, minutes: Math.round(sum("durationSeconds") / 60) });
}
