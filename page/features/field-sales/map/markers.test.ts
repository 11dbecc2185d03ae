/*
 * Checks that a title and an address holding markup come out of the marker card as escaped text,
 * with the other fields taken from a marker built from fixture data.
 */
import { expect, test } from "vitest";
import { account, site } from "../../../../shared/field-sales/field-sales.fixture.ts";
import { buildMapMarkers } from "../../../../shared/field-sales/map-markers.ts";
import { buildMarkerCardHtml } from "./markers.ts";

test("a name from a file can't become markup on the map", () => {
  const [marker] = buildMapMarkers({ accounts: [account("a")], sites: [site("s", "a", { lng: 114, lat: 22.5 })] });
  const hostile = { title: "<img src=x onerror=alert(1)>", address: '"><script>' };
  const card = buildMarkerCardHtml({ ...marker!, ...hostile });
  expect(card).not.toMatch(/<img|<script/);
  expect(card).toContain("&lt;img");
});
