/*
 * Puts a plan's located stops in order by driving or transit, stores that order and puts the
 * result into the summary line. `generateRoute` checks the conditions and holds the busy state
 * `plans.routing`; `measure` then refreshes the settings, opens the map, asks a route provider,
 * saves, reloads and redraws the plan, in that order. Both share one `isLatest` check from
 * `plans.routes.begin()`, asked again after the awaits, so that an overtaken run stops without a
 * word in the summary line.
 */
import { createRouteProviderWithFallback, limitWaypoints } from "../routes/driving.ts";
import {
  buildRoutePoints,
  describeRouteReadiness,
  formatRouteSummary,
  selectRoutableStops,
} from "../routes/route-points.ts";
import { ORIGIN_ROUTE_POINT_ID, placeOf, type RouteOrderResult, type RoutePoint } from "../routes/route-provider.ts";
import { createTransitProviderWithFallback } from "../routes/transit.ts";
import { t } from "./texts.ts";
import type { TransportMode, VisitPlans } from "./visit-plans.ts";

/** Measures the plan's visits in their order, and lets the host spread them over days. */
export async function generateRoute(plans: VisitPlans): Promise<void> {
  const { planId, mode } = plans;
  if (!planId) return plans.say(t("choosePlanToRoute"));
  // Customers that are still being added belong to the route.
  await plans.lastChange;
  // Read only after the wait, since the pending change may have replaced the data; by then another
  // plan may also be chosen or a route be under way.
  const { data } = plans;
  if (!data || plans.routing || planId !== plans.planId) return;
  const points = selectRoutableStops(plans.stops, data.sites);
  const facts = { totalStops: plans.stops.length, locatedStops: points.length, hasOrigin: Boolean(plans.origin) };
  const { ok, message } = describeRouteReadiness(facts);
  if (!ok) return plans.say(message!);
  const cityOf = ({ siteId }: RoutePoint) => data.sites.find(({ id }) => id === siteId)?.admin2;
  // A city chosen in the filter wins; otherwise the first located stop with an `admin2` decides
  // for the whole route. Only transit insists on one.
  const city = plans.poolFilter.city || points.map(cityOf).find(Boolean);
  if (mode === "transit" && !city) return plans.say(t("cityNeeded"));

  const isLatest = plans.routes.begin();
  plans.routing = mode;
  plans.say("");
  try {
    const summary = await measure(plans, planId, points, mode, city ?? "", isLatest);
    if (summary && isLatest()) plans.say(summary);
  } catch (error) {
    if (isLatest()) plans.fail("routeFailed", error);
  } finally {
    // An overtaken run leaves `routing` alone, since the value may already belong to the run after
    // it.
    if (isLatest()) plans.routing = null;
    plans.fieldSales.draw();
  }
}

/** Returns the words for the summary line, or nothing if the run has been overtaken. */
async function measure(
  plans: VisitPlans,
  planId: string,
  stops: RoutePoint[],
  mode: TransportMode,
  city: string,
  isLatest: () => boolean,
): Promise<string | undefined> {
  const { api } = plans.fieldSales;
  // The starting points may have changed in the settings since the tab was opened.
  try {
    plans.config = await api.fsGetConfig();
  } catch (error) {
    if (isLatest()) plans.fail("configFailed", error);
    return;
  }
  if (!isLatest()) return;
  const sdk = await plans.openMap();
  if (!isLatest()) return;
  plans.syncTheme();
  // The settings read above may have lost the origin. One located stop and an origin make two
  // points; without the origin a single one is left, and there is nothing to measure.
  const points = buildRoutePoints(stops, plans.origin, plans.roundTrip);
  if (points.length < 2) return t("originChanged");

  const provider =
    mode === "transit" ? createTransitProviderWithFallback(api, sdk, city) : createRouteProviderWithFallback(api, sdk);
  const result = await provider.orderStops(points);
  if (!isLatest()) return;
  if (!result.legs.length) return t("noRoute", { mode: t(mode) });
  // The provider's order can hold the origin, which isn't a stop of the plan and so can't be
  // stored as one.
  const siteIds = result.orderedSiteIds.filter((id) => id !== ORIGIN_ROUTE_POINT_ID);
  await api.fsReorderPlanStops(planId, siteIds);
  if (!isLatest()) return;
  await plans.reload();
  if (!isLatest()) return;
  await plans.renderPlanMap();
  if (!isLatest()) return;
  if (mode === "driving") void drawRoutePolyline(plans, points, isLatest);
  const unlocated = plans.stops.length - stops.length;
  return describeResult(mode, result) + (unlocated ? t("unlocatedStops", { count: unlocated }) : "");
}

function describeResult(mode: TransportMode, result: RouteOrderResult): string {
  const totals = formatRouteSummary(result.legs);
  const { droppedWaypointCount: dropped, failedLegCount: failed } = result;
  if (mode === "transit") return t(failed ? "transitPartial" : "transitResult", { totals, count: failed ?? 0 });
  return t("drivingResult", { totals }) + (dropped ? t("droppedStops", { count: dropped }) : "");
}

/** The map's own script finds the course of the route again, since the relay's answer isn't drawn. */
async function drawRoutePolyline(plans: VisitPlans, points: RoutePoint[], isLatest: () => boolean): Promise<void> {
  // A failed call becomes null and ends in a warning only; the order is stored by now and the
  // summary stands.
  const answer = await plans.sdk?.call("drawRoute", "plan", limitWaypoints(points).sent.map(placeOf)).catch(() => null);
  if (isLatest() && answer?.status !== "complete") {
    console.warn("[field-sales] plan map AMap.Driving 绘制路线未成功", answer);
  }
}
