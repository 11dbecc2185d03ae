import type { AmapRouteAnswer, LngLat } from "../../../../shared/field-sales/map-service.ts";

/** The site id of the point at which a route starts. */
export const ORIGIN_ROUTE_POINT_ID = "__origin__";

export interface RoutePoint extends LngLat {
  siteId: string;
}

export interface RouteLeg {
  distanceMeters: number;
  durationSeconds: number;
}

/** The length of a route in the order that was given; nothing here changes the order. */
export interface RouteOrderResult {
  orderedSiteIds: string[];
  /** Empty if there is no route. */
  legs: RouteLeg[];
  /** Driving: the points that the map service had no room for. */
  droppedWaypointCount?: number;
  /** Public transport: the legs that couldn't be measured. */
  failedLegCount?: number;
}

export interface RouteProvider {
  orderStops(points: readonly RoutePoint[]): Promise<RouteOrderResult>;
}

export const siteIdsOf = (points: readonly RoutePoint[]): string[] => points.map(({ siteId }) => siteId);

export const placeOf = ({ lng, lat }: LngLat): LngLat => ({ lng, lat });

/** A relay's answer without figures arrives as a route of no length: it measures nothing. */
export const relayedLeg = ({ ok, distanceMeters, durationSeconds }: AmapRouteAnswer): RouteLeg | null =>
  ok && distanceMeters > 0 ? { distanceMeters, durationSeconds } : null;

/** Reads the first route or plan of a search's result. */
export function readLeg(route: unknown): RouteLeg | null {
  const { distance, time } = (route ?? {}) as Record<string, unknown>;
  return typeof distance === "number" && typeof time === "number"
    ? { distanceMeters: distance, durationSeconds: time }
    : null;
}
