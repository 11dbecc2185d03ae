// How the map service is asked through the relay, which holds the service's credentials.
import {
  type AmapDistrict,
  type AmapRoute,
  isOnEarth,
  type LngLat,
} from "../../../../shared/field-sales/map-service.ts";
import { isRecord, isText } from "../../../../shared/rules.ts";
import { type Relay, recordOf, relayBase, relayHeaders, unavailable } from "../../../providers/relay/relay-request.ts";

/**
 * One limit for the whole exchange: the signal made from it covers both the wait for the response
 * and the reading of its body.
 */
const TIMEOUT_MS = 20_000;

type Answer = Record<string, unknown>;

export interface MapRelay {
  relay: Relay;
  fetchImpl: typeof fetch;
  /** Begins the message of every failure. */
  label: string;
}

export function getJson(relay: MapRelay, path: string): Promise<Answer> {
  return ask(relay, path, { method: "GET", headers: relayHeaders(relay.relay) });
}

export function postJson(relay: MapRelay, path: string, body: object): Promise<Answer> {
  // The content type comes last, so it wins over an entry of the same name in the relay headers.
  const headers = { ...relayHeaders(relay.relay), "content-type": "application/json" };
  return ask(relay, path, { method: "POST", headers, body: JSON.stringify(body) });
}

async function ask({ relay, fetchImpl, label }: MapRelay, path: string, init: RequestInit): Promise<Answer> {
  const signal = AbortSignal.timeout(TIMEOUT_MS);
  const failed = () => unavailable(label, "request failed");
  // Network errors and the timeout end in the same "request failed"; the original error is not
  // passed on.
  const response = await fetchImpl(relayBase(relay) + path, { ...init, signal }).catch(() => Promise.reject(failed()));
  if (!response.ok) {
    // Cancelling the unread body frees the connection. A failure to cancel is swallowed, as it
    // would otherwise surface as an unhandled rejection beside the HTTP error.
    response.body?.cancel().catch(() => {});
    throw unavailable(label, `HTTP ${response.status}`);
  }
  const answer: unknown = await response.json().catch(() => {
    // Reading the body also fails when time runs out, and that must not be reported as malformed
    // JSON.
    throw signal.aborted ? failed() : unavailable(label, "malformed JSON response");
  });
  return recordOf(answer, label);
}

export function toLngLatOrNull(value: unknown): LngLat | null {
  if (!isRecord(value)) return null;
  const { lng, lat } = value;
  // Numbers must arrive as numbers: "121" gives null. The point is built anew, so further fields
  // of the value are dropped.
  return isFiniteNumber(lng) && isFiniteNumber(lat) && isOnEarth({ lng, lat }) ? { lng, lat } : null;
}

export function parseRouteResponse({ distanceMeters, durationSeconds, polyline }: Answer): AmapRoute {
  return {
    distanceMeters: isFiniteNumber(distanceMeters) ? distanceMeters : 0,
    durationSeconds: isFiniteNumber(durationSeconds) ? durationSeconds : 0,
    polyline: pointList(polyline),
  };
}

/** Leaves out what is no point. */
export const pointList = (value: unknown): LngLat[] => listOf(value, toLngLatOrNull);

export function toDistrict(value: unknown): AmapDistrict | null {
  // The name is what a district can't do without; a missing adcode becomes empty and a bad center
  // null.
  if (!isRecord(value) || !isText(value.name)) return null;
  return { name: value.name, adcode: isText(value.adcode) ? value.adcode : "", center: toLngLatOrNull(value.center) };
}

export function listOf<Item>(value: unknown, read: (entry: unknown) => Item | null): Item[] {
  // A value that is no array counts as an empty list, and an entry that read answers with null is
  // left out.
  return Array.isArray(value) ? value.flatMap((entry) => read(entry) ?? []) : [];
}

const isFiniteNumber = (value: unknown): value is number => Number.isFinite(value);
