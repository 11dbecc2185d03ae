// The relay's map service over a small gazetteer. Like the real one it refuses a route with too many stops on the way.
import { type Answer, json } from "../gateway/answer.ts";
import { type LoopbackServer, startLoopbackServer } from "../practice/loopback-server.ts";
import { childrenOf, findAddress, type Place, placeOf, roadBetween } from "./places.ts";

/**
 * Counts the stops between origin and destination, so 16 pass and 17 are refused. Driving in the
 * browser's script holds the same number on its own; change both together.
 */
const MOST_WAYPOINTS = 16;

interface Point {
  lng: number;
  lat: number;
}

/**
 * One shape for the bodies of all routes. Each handler reads just its own fields, and a request
 * without a body arrives as an empty object.
 */
interface MapRequest {
  address: string;
  origin: Point;
  destination: Point;
  waypoints?: Point[];
  city?: string;
  keyword: string;
}

const refusal = (code: string) => json({ error: { code } }, 400);

/**
 * The keys must match the method, a space and the path exactly, as startMapRelay builds them.
 */
const routes: Record<string, (request: MapRequest) => Answer> = {
  "GET /amap/js-config": () => json({ jsApiKey: "practice-key", securityJsCode: "practice-code" }),
  "POST /amap/geocode"({ address }) {
    if (!address) return refusal("address_missing");
    const found = findAddress(address);
    // An address that can't be placed is an ordinary answer with a null result, not a refusal.
    if (!found) return json({ result: null });
    const { lng, lat, province, city, district } = found;
    return json({ result: { lng, lat, formattedAddress: province + city + district, province, city, district } });
  },
  "POST /amap/route/driving"({ origin, destination, waypoints = [] }) {
    if (waypoints.length > MOST_WAYPOINTS) return refusal("too_many_waypoints");
    return route([origin, ...waypoints, destination]);
  },
  "POST /amap/route/transit": ({ origin, destination, city }) =>
    city ? route([origin, destination]) : refusal("city_missing"),
  "POST /amap/district"({ keyword }) {
    // The keyword is an adcode; "100000" gives the country with its provinces as subdistricts.
    const region = placeOf(keyword);
    if (!region) return json({ district: null, subdistricts: [], boundaries: [] });
    return json({ district: toDistrict(region), subdistricts: childrenOf(keyword).map(toDistrict), boundaries: [] });
  },
};

export function startMapRelay(): Promise<LoopbackServer> {
  return startLoopbackServer(({ method, url, body }) => {
    const respond = routes[`${method} ${url.pathname}`];
    return respond ? respond(body ? JSON.parse(body) : {}) : json({ error: { code: "not_found" } }, 404);
  });
}

/**
 * Sends the stops back as the line, in the order given.
 */
function route(polyline: Point[]): Answer {
  const { distance, time } = roadBetween(polyline);
  return json({ distanceMeters: distance, durationSeconds: time, polyline });
}

const toDistrict = ({ name, adcode, lng, lat }: Place) => ({ name, adcode, center: { lng, lat } });
