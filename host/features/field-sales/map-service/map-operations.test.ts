import { expect, onTestFinished, test, vi } from "vitest";
import { startMapRelay } from "../../../../dev/map/stand-in-relay.ts";
import { createTestHost } from "../../../test-host.fixture.ts";

async function startRelay() {
  const relay = await startMapRelay();
  // Registered right after the start, so the relay is closed even if the rest of the setup or the
  // test fails.
  onTestFinished(relay.close);
  const host = createTestHost();
  const settings = host.providerService.getSettings();
  // With the slash at the end, the later check for the path "/amap/geocode" also proves that base
  // and path join without a double slash.
  const webTools = { enabled: true, relayBaseUrl: `${relay.origin}/`, relayToken: "token" };
  vi.spyOn(host.providerService, "getSettings").mockReturnValue({ ...settings, webTools });
  return { host, relay };
}

const shanghai = { lng: 121.47, lat: 31.23 };
const hangzhou = { lng: 120.21, lat: 30.25 };

test("without a relay every operation says so at once", async () => {
  const host = createTestHost();
  const failed = { ok: false, error: "relay_disabled" };
  expect(await host.amapGetJsConfig()).toEqual({ ...failed, jsApiKey: "", securityJsCode: "" });
  expect(await host.amapGeocode({ address: "上海市" })).toEqual({ ...failed, result: null });
  expect(await host.amapTransitRoute({ origin: shanghai, destination: hangzhou, city: "上海市" })).toEqual({
    ...failed,
    distanceMeters: 0,
    durationSeconds: 0,
    polyline: [],
  });
  expect(await host.amapDistrict({ keyword: "100000" })).toEqual({
    ...failed,
    district: null,
    subdistricts: [],
    boundaries: [],
  });
});

test("the relay finds addresses, routes and regions", async () => {
  const { host, relay } = await startRelay();
  expect(await host.amapGetJsConfig()).toMatchObject({ ok: true, jsApiKey: "practice-key" });
  expect(await host.amapGeocode({ address: "深圳市南山区科技园" })).toMatchObject({
    ok: true,
    result: { province: "广东省", city: "深圳市", district: "南山区" },
  });
  // The body has no city: it was undefined, and JSON.stringify leaves such fields out.
  expect(relay.asked.at(-1)).toMatchObject({
    url: { pathname: "/amap/geocode" },
    headers: { authorization: "Bearer token" },
    body: '{"address":"深圳市南山区科技园"}',
  });
  // An address that isn't found is a success with a null result, not a failure.
  expect(await host.amapGeocode({ address: "somewhere" })).toEqual({ ok: true, result: null });
  const route = await host.amapDrivingRoute({ origin: shanghai, destination: hangzhou, waypoints: [] });
  expect(route).toMatchObject({ ok: true, polyline: [shanghai, hangzhou] });
  // The two points lie about 162 km apart in a straight line, so any real route is longer than
  // this bound.
  expect(route.distanceMeters).toBeGreaterThan(150_000);
  const china = await host.amapDistrict({ keyword: "100000", subdistrict: 1, extensions: "base" });
  expect(china).toMatchObject({ ok: true, district: { adcode: "100000" } });
  expect(china.subdistricts).toHaveLength(34);
});

test.each([
  [{ status: 429, body: {} }, "Relay AMap geocode unavailable: HTTP 429"],
  [{ status: 200, body: "<html>" }, "Relay AMap geocode unavailable: malformed JSON response"],
  [{ status: 200, body: "[]" }, "Relay AMap geocode unavailable: missing response body"],
  [{ status: 200, cut: true }, "Relay AMap geocode unavailable: request failed"],
])("the relay's answer %j is a failure that the page can go around", async (answer, error) => {
  const { host, relay } = await startRelay();
  relay.script("POST /amap/geocode", answer);
  expect(await host.amapGeocode({ address: "上海市" })).toEqual({ ok: false, error, result: null });
});

test("what an answer lacks or garbles costs only itself", async () => {
  const { host, relay } = await startRelay();
  // The first point has a longitude written as text, the second a latitude beyond 90. Neither is
  // converted or clamped; the result becomes null while the call stays ok.
  for (const result of [
    { lng: "121", lat: 31 },
    { lng: 121, lat: 3100 },
  ]) {
    relay.script("POST /amap/geocode", { status: 200, body: { result } });
    expect(await host.amapGeocode({ address: "上海市" })).toEqual({ ok: true, result: null });
  }
  // Of the three entries just the first is a point. The missing distance and duration come back as
  // 0.
  relay.script("POST /amap/route/driving", { status: 200, body: { polyline: [shanghai, { lng: 1 }, null] } });
  expect(await host.amapDrivingRoute({ origin: shanghai, destination: hangzhou, waypoints: [] })).toEqual({
    ok: true,
    distanceMeters: 0,
    durationSeconds: 0,
    polyline: [shanghai],
  });
});
