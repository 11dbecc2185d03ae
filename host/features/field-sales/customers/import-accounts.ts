import type {
  AccountsImport,
  FieldSalesAccount,
  FieldSalesSite,
  ImportMode,
} from "../../../../shared/field-sales/records.ts";
import { nowIso } from "../../../core/clock.ts";
import { decodeText } from "../../../core/decode-text.ts";
import { idsOf, newRecordId } from "../record-ids.ts";
import type { FieldSalesStore } from "../store/field-sales-store.ts";
import { type AccountRow, parseAccountsCsv } from "./accounts-csv.ts";

/** Adds the customers of a table, or replaces everything with them. Without a valid row nothing changes. */
export function importAccountsCsv(
  store: FieldSalesStore,
  csv: string | Uint8Array,
  mode: ImportMode = "append",
): AccountsImport {
  const { ok: rows, errors } = parseAccountsCsv(textOf(csv));
  if (rows.length === 0) return { imported: 0, errors };
  const kept = mode === "replace" ? null : store.readData();
  const accountIds = idsOf(kept?.accounts ?? []);
  const added = rows.map((row) => newCustomer(row, newRecordId("acc", accountIds)));
  store.replaceData({
    accounts: [...(kept?.accounts ?? []), ...added.map(({ account }) => account)],
    sites: [...(kept?.sites ?? []), ...added.map(({ site }) => site)],
    contacts: kept?.contacts ?? [],
    opportunities: kept?.opportunities ?? [],
    visitPlans: kept?.visitPlans ?? [],
    visitStops: kept?.visitStops ?? [],
  });
  return { imported: rows.length, errors };
}

function textOf(csv: string | Uint8Array): string {
  if (typeof csv === "string") return csv;
  const decoded = decodeText(csv);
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
