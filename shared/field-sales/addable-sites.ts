import type { CustomerTier, FieldSalesData } from "./records.ts";
import { isLocated, normalize } from "./roster-rows.ts";

/** Empty values and lists let every customer through. */
export interface PoolFilter {
  /** A part of the customer's name or address. */
  query?: string;
  city: string;
  tiers: readonly string[];
  stages: readonly string[];
}

export interface AddableSite {
  siteId: string;
  accountId: string;
  companyName: string;
  tier: CustomerTier;
  stage: string;
  address: string;
  lng: number | null;
  lat: number | null;
}

export type CandidateSite = AddableSite & { lng: number; lat: number };

/** The customers that the plan doesn't visit yet. Those without a place on the map can be added from a list. */
export function selectAddableSites(data: FieldSalesData, planId: string, filter: PoolFilter): AddableSite[] {
  const accounts = new Map(data.accounts.map((account) => [account.id, account]));
  const taken = new Set(data.visitStops.filter((stop) => stop.visitPlanId === planId).map(({ siteId }) => siteId));
  const passes = (list: readonly string[], value: string) => list.length === 0 || list.includes(value);
  const query = normalize(filter.query ?? "");
  return data.sites.flatMap(({ id, accountId, address, admin2, lng, lat }) => {
    const account = accounts.get(accountId);
    if (!account || taken.has(id) || (filter.city && admin2 !== filter.city)) return [];
    const { companyName, tier, stage } = account;
    if (!passes(filter.tiers, tier) || !passes(filter.stages, stage)) return [];
    if (query && !normalize(`${companyName} ${address}`).includes(query)) return [];
    return [{ siteId: id, accountId, companyName, tier, stage, address, lng, lat }];
  });
}

/** Those that the map can show. */
export const selectCandidateSites = (data: FieldSalesData, planId: string, filter: PoolFilter): CandidateSite[] =>
  selectAddableSites(data, planId, filter).filter(isLocated);
