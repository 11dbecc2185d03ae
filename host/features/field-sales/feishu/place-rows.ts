/*
 * Turns the user's decision about a row into a site id, adding accounts and sites to the given
 * data where needed. The records are pushed straight into that data, so the caller must pass a
 * copy if the original is to stay as it is. One placer has to serve all plans of an import, since
 * its maps remember what was added.
 */
import type { FeishuPlanRow, FeishuPlanRowResolution } from "../../../../shared/field-sales/feishu-import.ts";
import type { FieldSalesData } from "../../../../shared/field-sales/records.ts";
import { newSite } from "../customers/import-accounts.ts";
import { digestId, normalizeName } from "./identities.ts";

/**
 * Returns the function that finds the site of a row, or adds it to the data. The plans of one import share what it adds,
 * so that a new customer who is in two of them is added once.
 */
export function createRowPlacer(data: FieldSalesData, draftId: string, now: string) {
  /** By company, and by place. */
  const newAccounts = new Map<string, string>();
  const newSites = new Map<string, string>();
  const accountIds = new Set(data.accounts.map(({ id }) => id));
  const siteIds = new Set(data.sites.map(({ id }) => id));

  function accountForCompany(companyName: string): string {
    const company = normalizeName(companyName);
    const known = newAccounts.get(company);
    if (known) return known;
    const id = digestId("account", draftId, company);
    // The id follows from draft and company, so finding it here means the data already hold this
    // draft's account.
    if (accountIds.has(id)) throw new Error(`Deterministic account id collision: ${id}`);
    data.accounts.push({
      id,
      companyName: companyName.trim(),
      industry: "",
      tier: "C",
      stage: "",
      ownerUserId: "",
      createdAt: now,
    });
    accountIds.add(id);
    newAccounts.set(company, id);
    return id;
  }

  return function siteForRow(row: FeishuPlanRow, resolution: FeishuPlanRowResolution): string {
    if (resolution.action === "use_existing_site") {
      if (!siteIds.has(resolution.siteId)) throw new Error(`Unknown site: ${resolution.siteId}`);
      return resolution.siteId;
    }
    const address = normalizeName(row.address);
    const owner =
      resolution.action === "create_site"
        ? ["account", resolution.accountId]
        : ["company", normalizeName(row.companyName)];
    // The leading word keeps account ids and company names apart. "新 公司" at "一号路。" and 新公司 at 一号路
    // give the same key.
    const place = JSON.stringify([...owner, address]);
    const known = newSites.get(place);
    if (known) return known;

    const accountId = resolution.action === "create_site" ? resolution.accountId : accountForCompany(row.companyName);
    // Accounts made just above are already in the set, so this can only fail for an id from the
    // request.
    if (!accountIds.has(accountId)) throw new Error(`Unknown account: ${accountId}`);
    const id = digestId("site", draftId, accountId, address);
    if (siteIds.has(id)) throw new Error(`Deterministic site id collision: ${id}`);
    // Asked before the push, so an account's first site becomes primary and later ones don't.
    const isPrimary = !data.sites.some((site) => site.accountId === accountId && site.isPrimary);
    data.sites.push(newSite({ id, accountId, address: row.address.trim(), isPrimary }));
    siteIds.add(id);
    newSites.set(place, id);
    return id;
  };
}
