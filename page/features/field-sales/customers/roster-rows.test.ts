/*
 * Builds one small set of customers and sites and checks what the roster, the summary and the map
 * each make of it. The same rows then go through the filters, and a marker with hostile texts goes
 * through the card builder.
 */
import { expect, test } from "vitest";
import { account, dataOf, site } from "../field-sales.fixture.ts";
import { buildMapMarkers, buildMarkerCardHtml } from "../map/markers.ts";
import { buildRosterRows, filterRosterRows } from "./roster-rows.ts";
import { buildFieldSalesWorkbenchSummary } from "./workbench-summary.ts";

const place = { lat: 22.5, lng: 114 };
/**
 * "marked" has its coordinates on a site that isn't primary, "first" has no primary site marked,
 * "none" has no site, and "orphan" belongs to no customer.
 */
const data = dataOf({
  accounts: [
    account("marked", { companyName: "ＡＢＣ Trading", tier: "B" }),
    account("first", { companyName: "海湾物流" }),
    account("none", { companyName: "无地址公司", stage: "" }),
  ],
  sites: [
    site("marked-1", "marked", place),
    site("marked-2", "marked", { isPrimary: true, admin2: "深圳市", district: "南山区" }),
    site("first-1", "first", { ...place, admin2: "广州市" }),
    site("first-2", "first"),
    site("orphan", "gone", place),
  ],
});
const rows = buildRosterRows(data);

test("a customer counts by its primary site, and the map shows every located site", () => {
  expect(rows.map(({ accountId, city, location }) => [accountId, city, location])).toEqual([
    ["marked", "深圳市", "pending"],
    ["first", "广州市", "located"],
    ["none", "", "pending"],
  ]);
  // Only "first" counts as located, although the map below also shows "marked-1". The orphan
  // appears in neither.
  expect(buildFieldSalesWorkbenchSummary(data)).toEqual({ state: "ready", accounts: 3, located: 1, plans: 0 });
  expect(buildMapMarkers(data).map(({ siteId }) => siteId)).toEqual(["marked-1", "first-1"]);
});

// The query ignores case and full-width letters, and its words may match city and district. The
// city has to match whole, so "广州" finds nothing where "广州市" does.
test.each([
  [{ query: "abc" }, ["marked"]],
  [{ query: "b" }, ["marked"]],
  [{ tier: "A" }, ["first", "none"]],
  [{ query: "深圳市 南山区" }, ["marked"]],
  [{ city: "广州" }, []],
  [{ city: "广州市", stage: "意向" }, ["first"]],
])("the filter %o finds %o", (filters, found) => {
  const all = { query: "", city: "", tier: "", stage: "", ...filters };
  expect(filterRosterRows(rows, all).map(({ accountId }) => accountId)).toEqual(found);
});

test("a name from a file can't become markup on the map", () => {
  const hostile = { title: "<img src=x onerror=alert(1)>", address: '"><script>' };
  const card = buildMarkerCardHtml({ ...buildMapMarkers(data)[0]!, ...hostile });
  expect(card).not.toMatch(/<img|<script/);
  expect(card).toContain("&lt;img");
});
