/*
 * Checks how places are gathered into groups for a view, and when a moved view needs new groups.
 * The long test walks down from the whole country, group by group, on one fixed list of 20,000
 * places.
 */
import { expect, test } from "vitest";
import { gatherPlaces, isElsewhere, type MapView, WHOLE_COUNTRY } from "./map-markers.ts";

/** Half of the customers are in one town, the others all over the country. */
const places = Array.from({ length: 20_000 }, (_, id) =>
  id % 2
    ? { id, lng: 113 + (id % 200) / 1_000, lat: 23 + Math.floor(id / 200) / 1_000 }
    : { id, lng: 80 + (id % 400) / 10, lat: 25 + Math.floor(id / 400) / 3 },
);

// 5,000 is the longest list that is still shown without groups.
test("a list of several thousand has a marker for each customer", () => {
  const { places: shown, groups } = gatherPlaces(places.slice(0, 5_000), WHOLE_COUNTRY);
  expect([shown.length, groups]).toEqual([5_000, []]);
});

test("the groups of a longer list open on the way down, to each customer in view", () => {
  let view: MapView = WHOLE_COUNTRY;
  for (;;) {
    const { places: shown, groups } = gatherPlaces(places, view);
    expect(shown.length + groups.length).toBeLessThan(3_500);
    // No place may be lost or counted twice, whether it stands alone or in a group.
    expect(groups.reduce((sum, { count }) => sum + count, shown.length)).toBe(places.length);
    const { center, zoom } = view;
    const isNear = (place: { lng: number; lat: number }, pixels = 600) =>
      Math.hypot(place.lng - center.lng, place.lat - center.lat) < pixels / ((256 * 2 ** zoom) / 360);
    const countNear = groups
      .filter((place) => isNear(place))
      .reduce((sum, { count }) => sum + count, shown.filter((place) => isNear(place)).length);
    // A group's middle can be nearer than some of its members, hence 700 pixels against 600: a
    // cell of 64 pixels has a diagonal of about 91.
    expect(countNear).toBeLessThanOrEqual(places.filter((place) => isNear(place, 700)).length);
    const next = groups.filter((place) => isNear(place)).sort((one, other) => other.count - one.count)[0];
    if (!next) {
      expect(shown.filter((place) => isNear(place))).toEqual(places.filter((place) => isNear(place)));
      expect(shown.filter((place) => isNear(place)).length).toBeGreaterThan(50);
      break;
    }
    // Also ends the loop if groups never open.
    expect(zoom).toBeLessThan(18);
    view = { center: next, zoom: zoom + 2 };
  }
});

// At zoom 12 a degree has about 2,913 pixels, so 0.05 degrees are 146 pixels and 0.2 are 583, on
// either side of the limit of 300.
test.each([
  [{ lng: 113, lat: 23 }, 12, false],
  [{ lng: 113.05, lat: 23 }, 12, false],
  [{ lng: 113.2, lat: 23 }, 12, true],
  [{ lng: 113, lat: 23 }, 12.5, true],
])("moved to %o at %d, the groups are gathered anew: %s", (center, zoom, expected) => {
  expect(isElsewhere({ center, zoom }, { center: { lng: 113, lat: 23 }, zoom: 12 })).toBe(expected);
});
