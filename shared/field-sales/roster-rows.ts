/*
 * Joins accounts with their sites into the rows of a list, and filters those rows. buildRosterRows
 * takes each account's site from primarySitesOf; filterRosterRows compares normalized texts, which
 * searched makes once per row object and keeps for the next call.
 */
import type { CustomerTier, FieldSalesData, FieldSalesSite } from "./records.ts";

/** One line of the roster: an account with its primary site. */
export interface RosterRow {
  accountId: string;
  companyName: string;
  industry: string;
  tier: CustomerTier;
  stage: string;
  address: string;
  city: string;
  district: string;
  location: "located" | "pending";
}

/** An empty value turns its filter off. */
export interface RosterFilters {
  query: string;
  city: string;
  tier: string;
  stage: string;
}

/**
 * Compares with null, so a coordinate of 0 counts as located. Undefined is accepted for accounts
 * that have no site.
 */
export const isLocated = <Site extends Pick<FieldSalesSite, "lat" | "lng">>(
  site: Site | undefined,
): site is Site & { lat: number; lng: number } => site !== undefined && site.lat !== null && site.lng !== null;

/** By account id: the first site that is marked as primary, else the first site. */
export function primarySitesOf({ sites }: Pick<FieldSalesData, "sites">): Map<string, FieldSalesSite> {
  const primary = new Map<string, FieldSalesSite>();
  for (const site of sites) {
    const chosen = primary.get(site.accountId);
    // A primary site replaces one that isn't, but not another primary: of a, b (primary) and c
    // (primary), b stays.
    if (!chosen || (site.isPrimary && !chosen.isPrimary)) primary.set(site.accountId, site);
  }
  return primary;
}

export function buildRosterRows(data: FieldSalesData): RosterRow[] {
  const sites = primarySitesOf(data);
  // An account without a site still gets a row, with empty place fields and "pending".
  return data.accounts.map(({ id, companyName, industry, tier, stage }) => {
    const site = sites.get(id);
    return {
      accountId: id,
      ...{ companyName, industry, tier, stage },
      address: site?.address ?? "",
      city: site?.admin2 ?? "",
      district: site?.district ?? "",
      location: isLocated(site) ? "located" : "pending",
    };
  });
}

/**
 * NFKC makes full-width and half-width letters equal, so "ＡＢＣ" is found by "abc".
 */
export const normalize = (text: string) => text.normalize("NFKC").trim().toLowerCase();

interface SearchedRow {
  text: string;
  city: string;
  tier: string;
  stage: string;
}

/** Normalizing thousands of rows takes longer than a keystroke may. */
const searchedRows = new WeakMap<RosterRow, SearchedRow>();

/**
 * The row object itself is the key, so a row changed in place would still be searched by its old
 * texts. Rows must be built anew instead.
 */
function searched(row: RosterRow): SearchedRow {
  const known = searchedRows.get(row);
  if (known) return known;
  const { companyName, industry, address, city, district, stage, tier } = row;
  const made = {
    text: [companyName, industry, address, city, district, stage, tier].map(normalize).join(" "),
    ...{ city: normalize(city), tier: normalize(tier), stage: normalize(stage) },
  };
  searchedRows.set(row, made);
  return made;
}

export function filterRosterRows(rows: readonly RosterRow[], filters: RosterFilters): RosterRow[] {
  const query = normalize(filters.query);
  const exact = (["city", "tier", "stage"] as const).map((field) => [field, normalize(filters[field])] as const);
  return rows.filter((row) => {
    const own = searched(row);
    // The query may match any part of the joined text, and an empty one matches every row. City,
    // tier and stage must be equal as a whole.
    return own.text.includes(query) && exact.every(([field, value]) => !value || own[field] === value);
  });
}

export const selectGeocodableSites = (sites: readonly FieldSalesSite[]): FieldSalesSite[] =>
  sites.filter((site) => !isLocated(site) && site.address.trim() !== "");
