/*
 * Measures the driving route through points in the order given. A shared wrapper trims the points
 * to what the map service takes and turns a measurement into one leg or none. The two providers
 * built on it differ in how they measure: through the host's relay or through the map's own
 * script. The combined provider goes to the relay first while its gate is open, and to the script
 * if no leg came back.
 */
import type { CorvantaApi } from "../../../../bridge/bridge-api.ts";
import type { AmapSdk } from "../map/load-sdk.ts";
import { type AmapRelayGate, createAmapRelayGate } from "../map/relay-gate.ts";
import { answerInTime } from "../map/sdk-answers.ts";
import {
  placeOf,
  type RouteLeg,
  type RouteOrderResult,
  type RoutePoint,
  type RouteProvider,
  readLeg,
  relayedLeg,
  siteIdsOf,
} from "./route-provider.ts";

/** The map service's limit of points between start and end. */
export const MAX_WAYPOINTS = 16;
const ROUTE_TIMEOUT_MS = 10_000;

/** The start, as many points between as the map service takes, and the end. */
export function limitWaypoints(points: readonly RoutePoint[]): { sent: RoutePoint[]; droppedWaypointCount: number } {
  // Start and end don't count: of 20 points 18 lie between, so 2 are dropped. With fewer than two
  // points the difference is negative and becomes 0.
  const droppedWaypointCount = Math.max(0, points.length - 2 - MAX_WAYPOINTS);
  // Of 20 points this keeps indexes 0 to 16 and the last, so the ones left out are those just
  // before the end.
  const sent = droppedWaypointCount ? [...points.slice(0, MAX_WAYPOINTS + 1), points.at(-1)!] : [...points];
  return { sent, droppedWaypointCount };
}

/** Measures one way of driving through `measure`; a route needs two points. */
function drivingProvider(measure: (points: RoutePoint[]) => Promise<RouteLeg | null>): RouteProvider {
  return {
    async orderStops(points): Promise<RouteOrderResult> {
      // Lists every point, also those that are dropped before measuring.
      const orderedSiteIds = siteIdsOf(points);
      if (points.length < 2) return { orderedSiteIds, legs: [], droppedWaypointCount: 0 };
      const { sent, droppedWaypointCount } = limitWaypoints(points);
      const leg = await measure(sent);
      return { orderedSiteIds, legs: leg ? [leg] : [], droppedWaypointCount };
    },
  };
}

interface ForeignRoutes {
  routes?: unknown[];
}

export function createAmapRouteProvider(sdk: AmapSdk): RouteProvider {
  const provider = drivingProvider(async (points) => {
    const answer = await answerInTime(sdk.call("measureDriving", points.map(placeOf)), ROUTE_TIMEOUT_MS);
    if (!answer) console.warn("[field-sales] AMap.Driving 超时未回调");
    else if (answer.status === "failed") console.warn("[field-sales] AMap.Driving 插件初始化失败", answer.result);
    else if (answer.status !== "complete") console.warn("[field-sales] AMap.Driving 非 complete", answer);
    else {
      // A missing result, route list or first route reaches `readLeg` as undefined and gives null
      // instead of throwing.
      const leg = readLeg((answer.result as ForeignRoutes | null)?.routes?.[0]);
      if (!leg) console.warn("[field-sales] AMap.Driving 结果缺少 distance/time");
      return leg;
    }
    return null;
  });
  return {
    async orderStops(points) {
      const waypoints = points.length - 2;
      if (waypoints > MAX_WAYPOINTS) {
        console.warn("[field-sales] AMap.Driving waypoint 数超出上限，多余途经点已忽略", waypoints, MAX_WAYPOINTS);
      }
      return provider.orderStops(points);
    },
  };
}

type DrivingApi = Pick<CorvantaApi, "amapDrivingRoute">;

export function createRelayRouteProvider(api: DrivingApi, gate?: AmapRelayGate): RouteProvider {
  return drivingProvider(async (points) => {
    const [origin, ...waypoints] = points.map(placeOf);
    // The wrapper measures only two points or more, so there is a last one to take; what stays in
    // `waypoints` lies between.
    const destination = waypoints.pop()!;
    const answer = await api.amapDrivingRoute({ origin: origin!, destination, waypoints });
    // The gate sees each answer, also one that yields no leg.
    gate?.observe(answer);
    return relayedLeg(answer);
  });
}

/** Asks the relay, and the map's own script if the relay has no route. */
export function createRouteProviderWithFallback(api: DrivingApi, sdk: AmapSdk): RouteProvider {
  // The relay provider feeds this gate and `orderStops` asks it, so both must share the same one.
  const gate = createAmapRelayGate();
  const relay = createRelayRouteProvider(api, gate);
  const fallback = createAmapRouteProvider(sdk);
  return {
    async orderStops(points) {
      // Fewer than two points end in the relay provider's early return, without a request,
      // whatever the gate says.
      if (points.length < 2 || gate.isOpen()) {
        const result = await relay.orderStops(points);
        if (points.length < 2 || result.legs.length) return result;
      }
      return fallback.orderStops(points);
    },
  };
}
