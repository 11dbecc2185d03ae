/*
 * Turns a customer table, given as text or as bytes, into accounts and sites and stores them with
 * a single replacement. importAccountsCsv parses the table first, takes either the stored data or
 * an empty set as its base, lets takeIn change that base in place and hands it to the store.
 * takeIn looks for each row's customer by normalized name and address, and makes an account with
 * one primary site where none fits.
 */
import type {
  AccountsImport,
  FieldSalesAccount,
  FieldSalesData,
  FieldSalesSite,
  ImportMode,
} from "../../../../shared/field-sales/records.ts";
import { nowIso } from "../../../core/clock.ts";
import { decodeText } from "../../../core/decode-text.ts";
import { normalizeName } from "../feishu/identities.ts";
import { idsOf, newRecordId } from "../record-ids.ts";
import { type FieldSalesStore, noRecords } from "../store/field-sales-store.ts";
import { type AccountRow, parseAccountsCsv } from "./accounts-csv.ts";

/**
 * Adds the customers of a table, or replaces everything with them. Who is there already is updated, so that a corrected
 * list can be imported again. Without a valid row nothing changes.
 */
export function importAccountsCsv(
  store: FieldSalesStore,
  csv: string | Uint8Array,
  mode: ImportMode = "append",
): AccountsImport {
  const { ok: rows, errors } = parseAccountsCsv(textOf(csv));
  if (rows.length === 0) return { imported: 0, errors };
  // Replacing starts from no records, so rows can only match each other, and the old ids and
  // coordinates are not carried over.
  const data = mode === "replace" ? noRecords() : store.readData();
  takeIn(rows, data);
  store.replaceData(data);
  return { imported: rows.length, errors };
}

/**
 * The same name and address is the same customer. An address that is missing on one side contradicts none, but no row
 * takes the customer of another row for that.
 */
function takeIn(rows: readonly AccountRow[], { accounts, sites }: FieldSalesData): void {
  const accountsById = new Map(accounts.map((account) => [account.id, account]));
  const accountIds = idsOf(accounts);
  // A site whose account is missing takes no part in the matching but stays in the data. Entries
  // of one account share its object, so an update shows in all of them.
  const customers = sites.flatMap((site) => {
    const account = accountsById.get(site.accountId);
    return account ? [{ account, site, address: normalizeName(site.address), isListed: false }] : [];
  });
  const customersByName = Map.groupBy(customers, ({ account }) => normalizeName(account.companyName));

  const listed = rows.map((row) => ({
    row,
    name: normalizeName(row.companyName),
    address: normalizeName(row.address),
  }));
  type Listed = (typeof listed)[number];

  function update({ row, name, address }: Listed, mayLackAddress: boolean): boolean {
    const namesakes = customersByName.get(name) ?? [];
    // The exact address wins even over a listed customer, so of two equal rows the later one sets
    // the tier.
    const known =
      namesakes.find((one) => one.address === address) ??
      (mayLackAddress && namesakes.find((one) => !one.isListed && (!one.address || !address)));
    if (!known) return false;
    const { companyName, tier, industry, stage } = row;
    const { account, site } = known;
    Object.assign(account, {
      companyName,
      tier,
      industry: industry || account.industry,
      stage: stage || account.stage,
    });
    // Only a missing address is filled in; a stored one keeps its spelling.
    if (!known.address) {
      site.address = row.address;
      known.address = address;
    }
    known.isListed = true;
    return true;
  }

  // All exact matches are made before any looser one. If only 甲公司 without an address is stored and
  // the list has a branch with an address above the bare 甲公司, a single pass would give the bare
  // record to the branch.
  const others = listed.filter((one) => !update(one, false));
  for (const one of others) {
    if (update(one, true)) continue;
    const { row, name, address } = one;
    const added = newCustomer(row, newRecordId("acc", accountIds));
    accounts.push(added.account);
    sites.push(added.site);
    const namesakes = customersByName.get(name) ?? [];
    // Added as listed, so that the same row further down updates this customer instead of adding
    // it again.
    namesakes.push({ ...added, address, isListed: true });
    customersByName.set(name, namesakes);
  }
}

function textOf(csv: string | Uint8Array): string {
  if (typeof csv === "string") return csv;
  const decoded = decodeText(csv);
  // Thrown before the store is read or written.
  if (!decoded) throw new Error("这不是 CSV 文件。Excel 工作簿请先另存为 CSV 再导入。");
  return decoded.text;
}

function newCustomer(
  { address, ...facts }: AccountRow,
  id: string,
): { account: FieldSalesAccount; site: FieldSalesSite } {
  return {
    account: { id, ...facts, ownerUserId: "", createdAt: nowIso() },
    site: newSite({ id: `site-${id}`, accountId: id, address, isPrimary: true }),
  };
}

/** A place that is not located yet. */
export function newSite(site: Pick<FieldSalesSite, "id" | "accountId" | "address" | "isPrimary">): FieldSalesSite {
  const { id, accountId, address, isPrimary } = site;
  return {
    id,
    accountId,
    address,
    lat: null,
    lng: null,
    countryCode: "CN",
    admin1: "",
    admin2: "",
    district: "",
    isPrimary,
  };
}
