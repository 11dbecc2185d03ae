/*
 * Checks the records queries in two ways. The first tests call recordsQueries directly on a small
 * set of records, where each customer and site stands for one edge case. The last one goes through
 * a test host with 20,000 imported customers, and follows them through paging, locating, planning
 * and clearing; its steps build on each other, so their order matters.
 */
import { expect, test, vi } from "vitest";
import { account, dataOf, site, stop } from "../../../../shared/field-sales/field-sales.fixture.ts";
import { WHOLE_COUNTRY } from "../../../../shared/field-sales/map-markers.ts";
import { createTestHost } from "../../../test-host.fixture.ts";
import { recordsQueries } from "./queries.ts";

const place = { lat: 22.5, lng: 114 };
/**
 * The customer "marked" has a located site that isn't primary and a primary one without a place;
 * "none" has no site and no stage; the site "orphan" belongs to a customer that isn't in the list.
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
  visitStops: [stop("s", 0, { siteId: "first-2" })],
});
const noFilters = { query: "", city: "", tier: "", stage: "" };

test("a customer counts by its primary site, and the map shows every located site", () => {
  const { rows } = recordsQueries.customers(data, { filters: noFilters, start: 0, count: 10 });
  expect(rows.map(({ accountId, city, location }) => [accountId, city, location])).toEqual([
    ["marked", "深圳市", "pending"],
    ["first", "广州市", "located"],
    ["none", "", "pending"],
  ]);
  // Sites are counted even without a customer: marked-1, first-1 and orphan are located, marked-2
  // and first-2 pending. The empty stage of "none" isn't listed.
  const { totals, accounts, sites } = recordsQueries.overview(data);
  expect(totals).toMatchObject({ accounts: 3, located: 1, sites: { located: 3, pending: 2 }, stages: ["意向"] });
  // The only stop is at first-2, so the overview carries that site and its customer, and not the
  // located first-1.
  expect([accounts.map(({ id }) => id), sites.map(({ id }) => id)]).toEqual([["first"], ["first-2"]]);
  const { places } = recordsQueries.markers(data, { colorBy: "tier", view: WHOLE_COUNTRY });
  // The orphan is located but has no customer to show, so it gets no marker.
  expect(places.map(({ siteId }) => siteId)).toEqual(["marked-1", "first-1"]);
});

// Full-width letters are found by plain lower-case ones, and a query may span city and district,
// whereas the city filter needs the whole name: "广州" doesn't find "广州市".
test.each([
  [{ query: "abc" }, ["marked"]],
  [{ query: "b" }, ["marked"]],
  [{ tier: "A" }, ["first", "none"]],
  [{ query: "深圳市 南山区" }, ["marked"]],
  [{ city: "广州" }, []],
  [{ city: "广州市", stage: "意向" }, ["first"]],
])("the filter %o finds %o", (filters, found) => {
  const { rows } = recordsQueries.customers(data, { filters: { ...noFilters, ...filters }, start: 0, count: 10 });
  expect(rows.map(({ accountId }) => accountId)).toEqual(found);
});

test("of a long list the page gets what it shows, and every count, search and marker covers the whole", async () => {
  const count = 20_000;
  const host = createTestHost();
  const rows = Array.from({ length: count }, (_, row) => `客户${row},${"ABC"[row % 3]},意向,${row}号路`);
  await host.importFieldSalesAccountsCsv(["公司,分级,阶段,地址", ...rows].join("\n"));
  const ask = host.fieldSalesRecords.ask.bind(host.fieldSalesRecords);
  const last = async () => ask("customers", { filters: { ...noFilters, query: "客户19999" }, start: 0, count: 100 });
  expect(await last()).toMatchObject({ shown: 1, rows: [{ companyName: "客户19999" }] });
  const page = await ask("customers", { filters: noFilters, start: 12_300, count: 100 });
  expect([page.shown, page.rows.length, page.rows[0]!.companyName]).toEqual([count, 100, "客户12300"]);

  const plan = await host.createVisitPlanFromSites("一", []);
  const addable = await ask("addable", { planId: plan.id, filter: { city: "", tiers: ["B"], stages: [] }, count: 50 });
  // Tier B falls to the rows 1, 4, 7 and so on up to 19,999, which makes 6,667; the total counts
  // them all, though only 50 are returned.
  expect([addable.total, addable.sites.length, addable.sites[0]!.companyName]).toEqual([6_667, 50, "客户1"]);
  const { sites, left } = await ask("unlocated", { count: 1_500 });
  expect([left, sites.length]).toEqual([count, 1_500]);
  const moved = sites.map((one, row) => ({ ...one, lng: 100 + (row % 50) / 2, lat: 20 + row / 100, admin2: "深圳市" }));
  // All 1,500 changes are sent at once. The marker count further down shows that none overwrote
  // another.
  await Promise.all(moved.map((one) => host.upsertFieldSalesSite(one)));
  // The site given as the end of the last page is itself located by now, yet the search still
  // continues behind it.
  expect(await ask("unlocated", { after: sites.at(-1)!.id, count: 1 })).toMatchObject({ left: count - 1_500 });

  const { places, groups } = await ask("markers", { colorBy: "tier", view: WHOLE_COUNTRY });
  expect([places.length, groups]).toEqual([1_500, []]);

  await host.addSitesToPlan(plan.id, [sites[7]!.id]);
  // Set only here, so the final check covers what follows: the overview, the deletion of the plan,
  // the clearing and the last search must all do without reading the whole records.
  const readWhole = vi.spyOn(host.fieldSalesRecords, "read");
  const overview = await host.getFieldSalesOverview();
  expect(overview.totals).toMatchObject({ accounts: count, located: 1_500, siteCities: ["深圳市"] });
  expect(overview.accounts.map(({ companyName }) => companyName)).toEqual(["客户7"]);
  await host.deleteVisitPlan(plan.id);
  await host.clearFieldSalesData();
  expect(await last()).toMatchObject({ shown: 0 });
  expect(readWhole).not.toHaveBeenCalled();
});
