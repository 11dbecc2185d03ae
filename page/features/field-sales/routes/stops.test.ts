/*
 * Checks the rules of a plan's stops and origins as plain functions, without a map or a host:
 * moving a stop within its day, setting a time window, the readiness and summary of a route, and
 * the handling of an origin that has no location.
 */
import { expect, test } from "vitest";
import { stop } from "../../../../shared/field-sales/field-sales.fixture.ts";
import { buildOriginSelectOptions, ORIGIN_NONE_VALUE, updateOriginAddress } from "./origins.ts";
import { buildRoutePoints, describeRouteReadiness, formatRouteSummary } from "./route-points.ts";
import { reorderStopIdWithinDay } from "./stop-order.ts";
import { applyTimeWindow } from "./time-window.ts";

const monday = { plannedDay: "2026-03-02" };
/**
 * Listed out of order on purpose: the day's stops must come out as a, b, c by their index, and
 * "free" last despite its index 0, since it has no day.
 */
const stops = [stop("free", 0), stop("c", 3, monday), stop("a", 1, monday), stop("b", 2, monday)];

// The third case crosses days and the fourth drops a stop on itself; both must leave the order as
// it was.
test.each([
  ["c", "a", "before", ["c", "a", "b", "free"]],
  ["a", "b", "after", ["b", "a", "c", "free"]],
  ["free", "a", "before", ["a", "b", "c", "free"]],
  ["a", "a", "after", ["a", "b", "c", "free"]],
] as const)("%s dropped on %s (%s) gives %o", (dragged, target, position, order) => {
  expect(reorderStopIdWithinDay(stops, dragged, target, position)).toEqual(order);
});

test("a time window needs both times in order, and clearing one clears it", () => {
  const open = stop("s", 0);
  // `toBe` compares identity: a window that is incomplete or reversed must return the very stop
  // that was passed in, and so must one that changes nothing.
  expect(applyTimeWindow(open, "09:00", null)).toBe(open);
  expect(applyTimeWindow(open, "10:00", "09:00")).toBe(open);
  const set = applyTimeWindow(open, "09:00", "10:00");
  expect(set).toMatchObject({ startTime: "09:00", endTime: "10:00", timeWindowLocked: true });
  expect(applyTimeWindow(set, "09:00", "10:00")).toBe(set);
  expect(applyTimeWindow(set, "09:00", null)).toEqual(open);
});

test("a route needs two places, of which the origin may be one", () => {
  const ready = (totalStops: number, locatedStops: number, hasOrigin: boolean) =>
    describeRouteReadiness({ totalStops, locatedStops, hasOrigin });
  expect(ready(0, 0, true).message).toContain("还没有客户");
  expect(ready(2, 0, true).message).toContain("都还没有地图定位");
  // One located stop and no origin leave one place missing; the origin in the next case fills it.
  expect(ready(2, 1, false).message).toContain("只有 1 家已定位客户：请再加入 1 家客户");
  expect(ready(2, 1, true)).toEqual({ ok: true, message: null });
  expect(formatRouteSummary([{ distanceMeters: 12_345, durationSeconds: 1_800 }])).toBe("全程 12.3 公里 · 约 30 分钟");
});

const company = { id: "company", label: "公司", address: "深南大道1号", lng: 114, lat: 22.5 };
const home = { id: "home", label: "家", address: "", lng: null, lat: null };

test("an origin that isn't located is neither offered nor driven to", () => {
  const chosen = (defaultId: string | null, selectedId: string | null) =>
    buildOriginSelectOptions([company, home], defaultId, selectedId).find(({ selected }) => selected)?.value;
  expect(chosen("company", null)).toBe("company");
  expect(chosen("company", ORIGIN_NONE_VALUE)).toBe(ORIGIN_NONE_VALUE);
  // A choice that can't be offered falls to "none", not back to the located default.
  expect(chosen("company", "home")).toBe(ORIGIN_NONE_VALUE);
  const point = { siteId: "s", lng: 113, lat: 23 };
  // The longitudes show the order: origin, stop, origin again.
  expect(buildRoutePoints([point], company, true).map(({ lng }) => lng)).toEqual([114, 113, 114]);
  expect(buildRoutePoints([], company, true)).toHaveLength(1);
  expect(buildRoutePoints([point], home, true)).toEqual([point]);
  // The new address leaves the old longitude in place.
  expect(updateOriginAddress([company], "company", "公司", "新路2号")[0]).toMatchObject({
    address: "新路2号",
    lng: 114,
  });
});
