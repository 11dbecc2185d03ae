import type { CustomerTier, FieldSalesData } from "../../../../shared/field-sales/records.ts";
import { isLocated, normalize } from "../customers/roster-rows.ts";
import { customerCard, escapeHtml, tierText } from "../map/markers.ts";
import { t } from "../texts.ts";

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

/** The customers that the plan doesn't visit yet, by name. Those without a place on the map can be added from a list. */
export function selectAddableSites(data: FieldSalesData, planId: string, filter: PoolFilter): AddableSite[] {
  const accounts = new Map(data.accounts.map((account) => [account.id, account]));
  const taken = new Set(data.visitStops.filter((stop) => stop.visitPlanId === planId).map(({ siteId }) => siteId));
  const passes = (list: readonly string[], value: string) => list.length === 0 || list.includes(value);
  const query = normalize(filter.query ?? "");
  const sites = data.sites.flatMap(({ id, accountId, address, admin2, lng, lat }) => {
    const account = accounts.get(accountId);
    if (!account || taken.has(id) || (filter.city && admin2 !== filter.city)) return [];
    const { companyName, tier, stage } = account;
    if (!passes(filter.tiers, tier) || !passes(filter.stages, stage)) return [];
    if (query && !normalize(`${companyName} ${address}`).includes(query)) return [];
    return [{ siteId: id, accountId, companyName, tier, stage, address, lng, lat }];
  });
  const { compare } = new Intl.Collator("zh-CN");
  return sites.sort((one, other) => compare(one.companyName, other.companyName));
}

/** Those that the map can show. */
export const selectCandidateSites = (data: FieldSalesData, planId: string, filter: PoolFilter): CandidateSite[] =>
  selectAddableSites(data, planId, filter).filter(isLocated);

export function buildAddableMarkerCardHtml({ siteId, companyName, tier }: CandidateSite): string {
  const button = `<button type="button" data-fs-plan-add-site="${escapeHtml(siteId)}">${escapeHtml(t("addToRoute"))}</button>`;
  return customerCard(companyName, [[t("tier"), tierText(tier)]], button);
}
