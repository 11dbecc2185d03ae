/*
 * Finds out which known site each row of a document means. The factory indexes accounts and sites
 * once, and the function it returns tries the site remembered in the bound plan, then a single
 * site with the same company and address. If neither is found, the row carries the options from
 * which the user chooses.
 */
import type {
  FeishuPlanAccountOption,
  FeishuPlanPreviewRow,
  FeishuPlanRow,
  FeishuPlanSiteOption,
} from "../../../../shared/field-sales/feishu-import.ts";
import type { FieldSalesData, VisitPlan } from "../../../../shared/field-sales/records.ts";
import { compareText } from "../plans/stops.ts";
import { normalizeName } from "./identities.ts";

/**
 * Sorting by id keeps the options in the same order however the records are stored.
 */
const byId = (one: { id: string }, other: { id: string }) => compareText(one.id, other.id);

/** Returns the function that finds the customers' places which the rows of a document mean. */
export function createRowMatcher({ accounts, sites }: Pick<FieldSalesData, "accounts" | "sites">) {
  const accountsOf = Map.groupBy(accounts.toSorted(byId), ({ companyName }) => normalizeName(companyName));
  const sitesOf = Map.groupBy(sites.toSorted(byId), ({ accountId }) => accountId);
  const accountIds = new Set(accounts.map(({ id }) => id));
  // A site whose account is gone doesn't count, so a mapping that remembers it is ignored and the
  // row is matched afresh.
  const siteIds = new Set(sites.filter(({ accountId }) => accountIds.has(accountId)).map(({ id }) => id));

  function matchRow(row: FeishuPlanRow, boundPlan: VisitPlan | undefined): FeishuPlanPreviewRow {
    const matched = (matchedSiteId: string, remembered: boolean): FeishuPlanPreviewRow => ({
      ...row,
      matchKind: "matched",
      matchedSiteId,
      remembered,
      siteOptions: [],
      createSiteAccountOptions: [],
    });
    const mappings = new Map(Object.entries(boundPlan?.feishuBinding?.rowMappings ?? {}));
    const earlier = mappings.get(row.rowId);
    if (earlier && siteIds.has(earlier)) return matched(earlier, true);

    const owners = accountsOf.get(normalizeName(row.companyName)) ?? [];
    const options = owners
      .flatMap(({ id: accountId, companyName: accountName }): FeishuPlanSiteOption[] =>
        (sitesOf.get(accountId) ?? []).map(({ id, address }) => ({ accountId, accountName, siteId: id, address })),
      )
      .sort((one, other) => compareText(one.siteId, other.siteId));
    const exact = options.filter(({ address }) => normalizeName(address) === normalizeName(row.address));
    // With sites at 一号路 and 二号路, a row for "一号路。" has one exact match and is settled. Two sites at
    // the same address leave the choice open between those two, and none offers every site of the
    // company.
    if (exact.length === 1) return matched(exact[0]!.siteId, false);
    return {
      ...row,
      matchKind: owners.length > 0 ? "ambiguous" : "create_account",
      matchedSiteId: null,
      remembered: false,
      siteOptions: exact.length > 1 ? exact : options,
      createSiteAccountOptions: owners.map(
        ({ id, companyName }): FeishuPlanAccountOption => ({ accountId: id, accountName: companyName }),
      ),
    };
  }

  return (rows: readonly FeishuPlanRow[], boundPlan: VisitPlan | undefined): FeishuPlanPreviewRow[] =>
    rows.map((row) => matchRow(row, boundPlan));
}
