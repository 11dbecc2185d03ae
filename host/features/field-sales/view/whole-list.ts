// What is worked out once for a list of customers, and kept as long as the list is.
import type { CustomerTotals } from "../../../../shared/field-sales/customer-pages.ts";
import type { FieldSalesData } from "../../../../shared/field-sales/records.ts";
import { buildRosterRows, isLocated, type RosterRow } from "../../../../shared/field-sales/roster-rows.ts";

type Customers = Pick<FieldSalesData, "accounts" | "sites">;

/** A filter of more values can't be read, and its menu would hold the window. */
const MOST_STAGES = 200;
const MOST_IN_LEGEND = 6;

/**
 * Remembers one result for each accounts array, by identity and not by content. Another sites
 * array beside the same accounts replaces the result, and an array changed in place would still
 * get the old one. The WeakMap lets a result go with its accounts.
 */
function forCustomers<Result>(derive: (customers: Customers) => Result): (customers: Customers) => Result {
  const results = new WeakMap<Customers["accounts"], { sites: Customers["sites"]; result: Result }>();
  return ({ accounts, sites }) => {
    const known = results.get(accounts);
    if (known?.sites === sites) return known.result;
    const result = derive({ accounts, sites });
    results.set(accounts, { sites, result });
    return result;
  };
}

export const rosterRowsOf: (customers: Customers) => RosterRow[] = forCustomers((customers) =>
  buildRosterRows({ ...customers, contacts: [], opportunities: [], visitPlans: [], visitStops: [] }),
);

export const totalsOf: (customers: Customers) => CustomerTotals = forCustomers((customers) => {
  const { accounts, sites } = customers;
  // Goes through the same memo, so the rows are not built again if the list has been shown
  // already.
  const rows = rosterRowsOf(customers);
  const locatedSites = sites.filter(isLocated).length;
  // Groups without a stage are dropped, and the largest come first. The cut to MOST_STAGES comes
  // before the alphabetical sort, so the rarest stages fall out; commonStages keeps the order by
  // size.
  const stages = [...Map.groupBy(accounts, ({ stage }) => stage)]
    .filter(([stage]) => stage)
    .sort(([, one], [, other]) => other.length - one.length)
    .map(([stage]) => stage);
  return {
    accounts: accounts.length,
    located: rows.filter(({ location }) => location === "located").length,
    sites: { located: locatedSites, pending: sites.length - locatedSites },
    cities: valuesOf(rows.map(({ city }) => city)),
    siteCities: valuesOf(sites.map(({ admin2 }) => admin2)),
    provinces: valuesOf(sites.map(({ admin1 }) => admin1)),
    stages: stages.slice(0, MOST_STAGES).sort(),
    commonStages: stages.slice(0, MOST_IN_LEGEND),
  };
});

/**
 * Drops duplicates and empty names, and sorts a new array.
 */
const valuesOf = (values: readonly string[]): string[] => [...new Set(values)].filter(Boolean).sort();
