/*
 * Checks the lookups that ask a relay first and the map's script second, for addresses, drives and
 * public transport, and after them the choice of map keys and the list of regions. The relay is a
 * plain function and the script is the fake from `sdkOf`, so a test can tell by the figures or the
 * call counts which of them answered.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { site } from "../../../../shared/field-sales/field-sales.fixture.ts";
import type { AmapRouteAnswer } from "../../../../shared/field-sales/map-service.ts";
import { createRouteProviderWithFallback, MAX_WAYPOINTS } from "../routes/driving.ts";
import { createTransitProviderWithFallback } from "../routes/transit.ts";
import type { SdkAnswer } from "./frame-messages.ts";
import { applyGeocodeResult, createGeocodingProviderWithFallback, geocodeSites } from "./geocoding.ts";
import type { AmapSdk } from "./load-sdk.ts";
import { resolveAmapRuntimeConfig } from "./map-keys.ts";
import { orderProvinceOptions, parseDistrictSdkResult } from "./regions.ts";

beforeEach(() => {
  vi.spyOn(console, "warn").mockImplementation(() => {});
});
// The fake clock of one test would otherwise stay in place for the tests after it.
afterEach(() => {
  vi.restoreAllMocks();
  vi.useRealTimers();
});

/** The map's script, which answers each search with what `answer` returns. */
const sdkOf = (answer: (...args: unknown[]) => SdkAnswer | Promise<SdkAnswer>) =>
  ({ call: async (_: string, ...args: unknown[]) => answer(...args) }) as unknown as AmapSdk;
/**
 * Only a time limit can end a wait for this answer.
 */
const never = () => new Promise<SdkAnswer>(() => {});
/**
 * The longitude tells the points apart: the first lies at 113, the second at 113.01. The public
 * transport test picks its answers by it.
 */
const points = (count: number) =>
  Array.from({ length: count }, (_, place) => ({ siteId: `s${place}`, lng: 113 + place / 100, lat: 23 }));
const refusal: AmapRouteAnswer = {
  ...{ ok: false, error: "relay_disabled" },
  ...{ distanceMeters: 0, durationSeconds: 0, polyline: [] },
};
/**
 * The script names its figures `distance` and `time`; the providers hand them on as
 * `distanceMeters` and `durationSeconds`.
 */
const leg = { status: "complete", result: { routes: [{ distance: 900, time: 60 }] } };

// "a" is found by the relay and "b" is settled by its null. The relay fails for "c", which goes on
// to the script, and "d" goes there directly. That makes three calls to the relay and two to the
// script.
test("an address that the relay doesn't know is settled, and a failing relay is asked once in a run", async () => {
  const found = { lng: 1, lat: 2, formattedAddress: "", province: "广东省", city: "深圳市" };
  const answers = [
    { ok: true, result: found },
    { ok: true, result: null },
    { ok: false, error: "HTTP 429", result: null },
  ] as const;
  // A mock records a call before it runs the implementation, so the length less one is the index
  // of the current call.
  const amapGeocode = vi.fn(async () => answers[amapGeocode.mock.calls.length - 1]!);
  const ofSdk = vi.fn(() => ({ status: "complete", result: { geocodes: [{ location: [3, 4] }] } }));
  const provider = createGeocodingProviderWithFallback({ amapGeocode }, sdkOf(ofSdk));
  const sites = ["a", "b", "c", "d"].map((id) => site(id, "account"));
  const { located, failed } = await geocodeSites(sites, provider);
  expect(located.map(({ id, lng, admin2 }) => [id, lng, admin2])).toEqual([
    ["a", 1, "深圳市"],
    ["c", 3, ""],
    ["d", 3, ""],
  ]);
  expect(failed.map(({ id }) => id)).toEqual(["b"]);
  expect([amapGeocode.mock.calls.length, ofSdk.mock.calls.length]).toEqual([3, 2]);
});

test("a customer in a municipality gets it as the city", () => {
  // An empty `admin2` is not undefined, so the site's own value doesn't replace it; the province's
  // name does, because it is a municipality.
  const municipality = { lng: 116, lat: 40, admin1: "北京市", admin2: "", district: "海淀区" };
  expect(applyGeocodeResult(site("s", "a"), municipality)).toMatchObject({ admin2: "北京市", district: "海淀区" });
});

test("a drive goes to the map's script when the relay has none, with no more points than it takes", async () => {
  const measured = vi.fn((..._args: unknown[]) => leg);
  const provider = createRouteProviderWithFallback({ amapDrivingRoute: async () => refusal }, sdkOf(measured));
  const result = await provider.orderStops(points(MAX_WAYPOINTS + 5));
  // Of MAX_WAYPOINTS + 5 points, MAX_WAYPOINTS + 2 are sent, which leaves 3 dropped. The dropped
  // ones keep their place in `orderedSiteIds`, and the last point is still the end of the drive.
  expect(result).toMatchObject({ droppedWaypointCount: 3, legs: [{ distanceMeters: 900, durationSeconds: 60 }] });
  expect(result.orderedSiteIds).toHaveLength(MAX_WAYPOINTS + 5);
  const sent = measured.mock.calls[0]![0] as { lng: number }[];
  expect(sent).toHaveLength(MAX_WAYPOINTS + 2);
  expect(sent.at(-1)!.lng).toBe(points(MAX_WAYPOINTS + 5).at(-1)!.lng);
  expect((await provider.orderStops(points(1))).legs).toEqual([]);
});

test("a relay's answer without figures isn't a route of no length", async () => {
  // The answer says `ok`, yet its zeros count as no answer, so the figures come from the script.
  const empty: AmapRouteAnswer = { ok: true, distanceMeters: 0, durationSeconds: 0, polyline: [] };
  const provider = createRouteProviderWithFallback(
    { amapDrivingRoute: async () => empty },
    sdkOf(() => leg),
  );
  expect((await provider.orderStops(points(2))).legs).toEqual([{ distanceMeters: 900, durationSeconds: 60 }]);
});

test("a script that never calls back ends the search, not the page", async () => {
  vi.useFakeTimers();
  const provider = createRouteProviderWithFallback({ amapDrivingRoute: async () => refusal }, sdkOf(never));
  // Not awaited here: the fake clock stands still until the next line runs the timers, and the
  // promise would never settle.
  const result = provider.orderStops(points(2));
  await vi.runAllTimersAsync();
  expect((await result).legs).toEqual([]);
});

test("public transport is measured leg by leg, and what is missing is counted", async () => {
  // Four points make three legs. The relay measures the first with 500 and refuses the second, for
  // which the script has no data either: that is the failed leg. The third is asked of the script
  // alone and gives 700.
  const amapTransitRoute = vi.fn(
    async ({ origin }: { origin: { lng: number } }): Promise<AmapRouteAnswer> =>
      origin.lng === 113 ? { ok: true, distanceMeters: 500, durationSeconds: 30, polyline: [] } : refusal,
  );
  const plan = { status: "complete", result: { plans: [{ distance: 700, time: 90 }] } };
  const ofSdk = (_city: unknown, from: unknown) =>
    (from as { lng: number }).lng === 113.01 ? { status: "no_data", result: null } : plan;
  const result = await createTransitProviderWithFallback({ amapTransitRoute }, sdkOf(ofSdk), "广州市").orderStops(
    points(4),
  );
  expect(result).toMatchObject({ failedLegCount: 1, legs: [{ distanceMeters: 500 }, { distanceMeters: 700 }] });
  expect(amapTransitRoute).toHaveBeenCalledTimes(2);
});

const config = { amapJsApiKey: "", amapSecurityCode: "", origins: [], defaultOriginId: null };

// Each row holds a title, the stored settings, the code that the relay sends and the expected
// source. The user's own keys win even though the relay offers some, and a code of blanks makes
// the relay's key count as none.
test.each([
  ["the user's own", { amapJsApiKey: "k", amapSecurityCode: "c", amapKeySource: "user" as const }, "c2", "user"],
  ["the relay's before the official ones", { amapKeySource: "official" as const }, "c2", "relay"],
  ["none of a relay without a code", { amapKeySource: "official" as const }, " ", "official"],
])("the map is opened with %s", async (_, stored, securityJsCode, source) => {
  const amapGetJsConfig = async () => ({ ok: true as const, jsApiKey: "k2", securityJsCode });
  const resolved = await resolveAmapRuntimeConfig({ amapGetJsConfig }, { ...config, ...stored });
  expect(resolved.source).toBe(source);
});

test("regions without a centre are left out, and a municipality is listed once", () => {
  const regions = ["新疆维吾尔自治区", "广东省", "上海市"].map((name, place) => ({
    name,
    adcode: `${place}`,
    center: [1, 2],
  }));
  // The regions sit one level down, inside the single entry of the outer list. 无 has no `center`
  // and is dropped.
  const { subs } = parseDistrictSdkResult({
    districtList: [{ districtList: [...regions, { name: "无", adcode: "9" }] }],
  });
  expect(subs.map(({ name }) => name)).toEqual(["新疆维吾尔自治区", "广东省", "上海市"]);
  // The set holds the provinces in use: the empty name matches nothing, and 广东 matches 广东省 without
  // its suffix. Both matches move ahead of 新疆维吾尔自治区, which came first in the input.
  const ordered = orderProvinceOptions(subs, new Set(["", "广东", "上海市"])).map(({ name }) => name);
  expect(ordered).toEqual(["上海市", "广东省", "新疆维吾尔自治区"]);
});
