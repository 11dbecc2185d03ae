/*
 * Answers the page's questions to the map service: script settings, addresses, routes and
 * districts. Each operation hands answerFrom a label, an empty result and a function that asks the
 * relay and reads its reply. answerFrom looks up the relay settings anew for each call and returns
 * either ok with the data or a failure with the reason and the empty result. The page thus finds
 * the same main fields in both cases.
 */
import type {
  AmapDistrictAnswer,
  AmapDistrictRequest,
  AmapDrivingRequest,
  AmapGeocodeAnswer,
  AmapGeocodeRequest,
  AmapGeocodeResult,
  AmapJsConfigAnswer,
  AmapRouteAnswer,
  AmapTransitRequest,
} from "../../../../shared/field-sales/map-service.ts";
import type { WebToolSettings } from "../../../../shared/providers/provider-settings.ts";
import { isRecord, isText } from "../../../../shared/rules.ts";
import type { CorvantaBackendHost as Host } from "../../../corvanta-backend-host.ts";
import { RelayUnavailableError } from "../../../providers/relay/relay-errors.ts";
import { unavailable } from "../../../providers/relay/relay-request.ts";
import {
  getJson,
  listOf,
  type MapRelay,
  parseRouteResponse,
  pointList,
  postJson,
  toDistrict,
  toLngLatOrNull,
} from "./relay-requests.ts";

/** In practice mode a stand-in takes the place of a relay that the settings don't name. */
export async function amapRelaySettings({ providerService, options }: Host): Promise<WebToolSettings> {
  const { webTools } = providerService.getSettings();
  if ((webTools.enabled && webTools.relayBaseUrl) || !options.standIns?.has("map")) return webTools;
  const { relayBaseUrl = "" } = await options.standIns.settingsOf("map");
  return { enabled: true, relayBaseUrl };
}

export function amapGetJsConfig(host: Host): Promise<AmapJsConfigAnswer> {
  const label = "Relay AMap JS config unavailable";
  return answerFrom(host, label, { jsApiKey: "", securityJsCode: "" }, async (relay) => {
    const answer = await getJson(relay, "/amap/js-config");
    const [jsApiKey, securityJsCode] = [textOf(answer.jsApiKey), textOf(answer.securityJsCode)];
    // Without the key the answer is of no use, so it counts as a failure. A missing securityJsCode
    // just becomes an empty text.
    if (!jsApiKey) throw unavailable(label, "missing jsApiKey");
    return { jsApiKey, securityJsCode };
  });
}

export function amapGeocode(host: Host, { address, city }: AmapGeocodeRequest): Promise<AmapGeocodeAnswer> {
  return answerFrom(host, "Relay AMap geocode unavailable", { result: null }, async (relay) => {
    // An undefined city drops out of the JSON body, so the relay sees the address alone.
    const { result } = await postJson(relay, "/amap/geocode", { address, city });
    return { result: toGeocodeResult(result) };
  });
}

export function amapDrivingRoute(host: Host, request: AmapDrivingRequest): Promise<AmapRouteAnswer> {
  // Picks the fields by name, so nothing else on the request object reaches the relay.
  const { origin, destination, waypoints } = request;
  return routeFrom(host, "Relay AMap driving route unavailable", "/amap/route/driving", {
    origin,
    destination,
    waypoints,
  });
}

export function amapTransitRoute(host: Host, request: AmapTransitRequest): Promise<AmapRouteAnswer> {
  const { origin, destination, city } = request;
  return routeFrom(host, "Relay AMap transit route unavailable", "/amap/route/transit", { origin, destination, city });
}

export function amapDistrict(host: Host, request: AmapDistrictRequest): Promise<AmapDistrictAnswer> {
  const { keyword, subdistrict, extensions } = request;
  const empty = { district: null, subdistricts: [], boundaries: [] };
  return answerFrom(host, "Relay AMap district unavailable", empty, async (relay) => {
    const answer = await postJson(relay, "/amap/district", { keyword, subdistrict, extensions });
    return {
      district: toDistrict(answer.district),
      subdistricts: listOf(answer.subdistricts, toDistrict),
      boundaries: listOf(answer.boundaries, (points) => (Array.isArray(points) ? pointList(points) : null)),
    };
  });
}

/**
 * Driving and transit differ in label, path and body; their replies are read in the same way.
 */
function routeFrom(host: Host, label: string, path: string, body: object): Promise<AmapRouteAnswer> {
  return answerFrom(host, label, { distanceMeters: 0, durationSeconds: 0, polyline: [] }, async (relay) =>
    parseRouteResponse(await postJson(relay, path, body)),
  );
}

/** Without a relay, or when it fails, the page hears why and asks the map itself. */
async function answerFrom<Success extends object, Empty extends object>(
  host: Host,
  label: string,
  empty: Empty,
  ask: (relay: MapRelay) => Promise<Success>,
): Promise<({ ok: true } & Success) | ({ ok: false; error: string } & Empty)> {
  // Stands outside the try: an error while looking up the settings rejects the call and is not
  // reported as a relay failure.
  const relay = await amapRelaySettings(host);
  if (!relay.enabled || !relay.relayBaseUrl) return { ok: false, error: "relay_disabled", ...empty };
  try {
    return { ok: true, ...(await ask({ relay, fetchImpl: host.amapRelayFetchImpl, label })) };
  } catch (error) {
    // Expected relay failures become an answer. Other errors, such as a mistake in reading the
    // reply, are thrown on, so that they don't pass for an outage.
    if (error instanceof RelayUnavailableError) return { ok: false, error: error.message, ...empty };
    throw error;
  }
}

function toGeocodeResult(value: unknown): AmapGeocodeResult | null {
  const point = toLngLatOrNull(value);
  // A result without a usable point is dropped whole, even if it has an address. isRecord is
  // repeated for the type checker, since the point alone doesn't narrow value.
  if (!point || !isRecord(value)) return null;
  const { formattedAddress, province, city, district } = value;
  // province, city and district are left out when they are no text, whereas formattedAddress is
  // then empty.
  return {
    ...point,
    formattedAddress: textOf(formattedAddress),
    ...(isText(province) && { province }),
    ...(isText(city) && { city }),
    ...(isText(district) && { district }),
  };
}

const textOf = (value: unknown): string => (isText(value) ? value : "");
