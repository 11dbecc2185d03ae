/*
 * Answers questions about the field sales records with results small enough to hand on: a page of
 * rows, counts, map markers or the records around the visit plans. answerQuery picks a query by
 * its name and gives it the data and the input. The data comes in with each call; only the last
 * filtered roster is kept between calls, for paging through the same rows.
 */
import {
  type AddableSite,
  selectAddableSites,
  selectCandidateSites,
} from "../../../../shared/field-sales/addable-sites.ts";
import type {
  AddablePage,
  AddableRequest,
  CandidateMarkers,
  CandidatesRequest,
  CustomerMarkers,
  CustomerMarkersRequest,
  CustomerPage,
  CustomerPageRequest,
  FieldSalesOverview,
  UnlocatedPage,
  UnlocatedRequest,
} from "../../../../shared/field-sales/customer-pages.ts";
import { buildMapMarkers, gatherPlaces, middleOf } from "../../../../shared/field-sales/map-markers.ts";
import type { LngLat } from "../../../../shared/field-sales/map-service.ts";
import type { FieldSalesData } from "../../../../shared/field-sales/records.ts";
import {
  filterRosterRows,
  isLocated,
  type RosterFilters,
  selectGeocodableSites,
} from "../../../../shared/field-sales/roster-rows.ts";
import { firstInOrder } from "./first-in-order.ts";
import { rosterRowsOf, totalsOf } from "./whole-list.ts";

/** What can be asked of the records. Each looks at the whole list and returns little. */
export const recordsQueries = {
  overview: (data: FieldSalesData): FieldSalesOverview => ({ ...visited(data), totals: totalsOf(data) }),

  customers(data: FieldSalesData, { filters, start, count }: CustomerPageRequest): CustomerPage {
    // The count is taken before the slice, so a start past the end gives no rows but still the
    // full number shown.
    const rows = rowsFor(data, filters);
    return { rows: rows.slice(start, start + count), shown: rows.length };
  },

  addable(data: FieldSalesData, { planId, filter, count }: AddableRequest): AddablePage {
    const sites = selectAddableSites(data, planId, filter);
    return { sites: firstInOrder(sites, byName, count), total: sites.length };
  },

  candidates: (data: FieldSalesData, { planId, filter, view }: CandidatesRequest): CandidateMarkers =>
    gatherPlaces(selectCandidateSites(data, planId, filter), view),

  markers: (data: FieldSalesData, { colorBy, view }: CustomerMarkersRequest): CustomerMarkers =>
    gatherPlaces(buildMapMarkers(data, colorBy), view),

  // Pages go by the id of the last site seen, not by a position. An id that is no longer there
  // gives -1 + 1 = 0, so the search begins again at the top. The number left includes the page
  // being returned: with 20,000 unlocated sites, the first page of 1,500 reports 20,000.
  unlocated({ sites }: FieldSalesData, { after, count }: UnlocatedRequest): UnlocatedPage {
    // Those of the page before may be located by now, so its end is looked for among all.
    const start = after === undefined ? 0 : sites.findIndex(({ id }) => id === after) + 1;
    const left = selectGeocodableSites(sites.slice(start));
    return { sites: left.slice(0, count), left: left.length };
  },

  /** The middle of the customers in a city, or without one in the city with most of them. */
  middleOfCity({ sites }: FieldSalesData, { city }: { city: string }): LngLat | null {
    const cities = Map.groupBy(sites.filter(isLocated), ({ admin2 }) => admin2);
    // Size is the number of located sites, and on a tie the city met first wins. Without any
    // located site there is no largest, and the result is null.
    const [largest] = [...cities.values()].sort((one, other) => other.length - one.length);
    // A named city without located sites gives null; it doesn't fall back to the largest one.
    const found = city ? cities.get(city) : largest;
    return found ? middleOf(found) : null;
  },

  /** All plans with their stops, and the customers and sites that these visit or that are named. */
  visited: (data: FieldSalesData, named: { accountId?: string; siteId?: string | null }): FieldSalesData =>
    visited(data, named),
};

function visited(
  { accounts, sites, visitPlans, visitStops }: FieldSalesData,
  { accountId, siteId }: { accountId?: string; siteId?: string | null } = {},
): FieldSalesData {
  // A name that isn't given puts undefined or null into the set, which matches nothing, since ids
  // are texts.
  const siteIds = new Set([siteId, ...visitStops.map((stop) => stop.siteId)]);
  const visitedSites = sites.filter(({ id }) => siteIds.has(id));
  // Customers are found through their visited sites, so a customer named by accountId comes
  // without its other sites unless they are visited or named too.
  const accountIds = new Set([accountId, ...visitedSites.map((site) => site.accountId)]);
  return {
    accounts: accounts.filter(({ id }) => accountIds.has(id)),
    sites: visitedSites,
    contacts: [],
    opportunities: [],
    visitPlans,
    visitStops,
  };
}

/**
 * The collator is made once and shared, because a sort compares names many times; its compare is
 * bound, so it works detached.
 */
const { compare } = new Intl.Collator("zh-CN");
const byName = (one: AddableSite, other: AddableSite) => compare(one.companyName, other.companyName);

/**
 * One entry is enough, as a new filter or a changed list replaces it. The rows are handed out
 * again on the next hit, so callers must not change the array.
 */
let lastFiltered: { all: unknown; key: string; rows: ReturnType<typeof filterRosterRows> } | undefined;

/** Scrolling asks for one page after another of the same rows. */
function rowsFor(data: FieldSalesData, filters: RosterFilters): ReturnType<typeof filterRosterRows> {
  const all = rosterRowsOf(data);
  const key = JSON.stringify(filters);
  // The list is compared by identity, so this only hits while rosterRowsOf returns the same array
  // for unchanged data. Filters with their keys in another order just miss and are filtered anew.
  if (lastFiltered?.all !== all || lastFiltered.key !== key) {
    lastFiltered = { all, key, rows: filterRosterRows(all, filters) };
  }
  return lastFiltered.rows;
}

export type QueryName = keyof typeof recordsQueries;
export type QueryInput<Name extends QueryName> = Parameters<(typeof recordsQueries)[Name]>[1];
export type QueryResult<Name extends QueryName> = ReturnType<(typeof recordsQueries)[Name]>;

export function answerQuery<Name extends QueryName>(
  data: FieldSalesData,
  name: Name,
  input: QueryInput<Name>,
): QueryResult<Name> {
  // The cast is needed because TypeScript can't tie the function looked up by name to the input
  // type of that same name.
  return (recordsQueries[name] as (data: FieldSalesData, input: QueryInput<Name>) => QueryResult<Name>)(data, input);
}
