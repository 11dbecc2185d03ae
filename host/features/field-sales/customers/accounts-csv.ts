import type { AccountsImport, CustomerTier } from "../../../../shared/field-sales/records.ts";
import { parseCsv } from "../../../core/delimited-rows.ts";

/** The names by which a column is known, in lower case and without spaces, underscores and hyphens. */
const columnNames = {
  companyName: ["companyname", "company", "公司", "公司名称", "企业", "企业名称", "客户", "客户名称", "单位名称"],
  tier: ["tier", "customertier", "分级", "客户分级", "等级", "客户等级", "级别"],
  industry: ["industry", "行业", "所属行业"],
  stage: ["stage", "salesstage", "阶段", "销售阶段", "商机阶段"],
  address: ["address", "地址", "公司地址", "客户地址", "详细地址"],
} as const;
type Column = keyof typeof columnNames;

/** Other programs keep these apart from the address, which can't be found on the map without them. Largest first. */
const regionNames = [
  ["province", "省", "省份", "所在省份"],
  ["city", "市", "城市", "所在城市"],
  ["district", "区", "区县", "所在区县"],
];

const requiredColumns: Partial<Record<Column, string>> = { companyName: "公司", tier: "分级" };

export interface AccountRow extends Record<Exclude<Column, "tier">, string> {
  tier: CustomerTier;
}

export interface AccountsCsv {
  ok: AccountRow[];
  errors: AccountsImport["errors"];
}

/** Lists also have "a", a full-width "Ａ", and "A级" or "Tier A", as the roster shows it. */
const tierOf = (cell: string) =>
  /^(?:TIER ?)?([ABC])级?$/.exec(cell.normalize("NFKC").toUpperCase())?.[1] as CustomerTier | undefined;

/** Reads a table of customers. A bad row is named by its line and costs no other. */
export function parseAccountsCsv(text: string): AccountsCsv {
  const [header, ...rows] = parseCsv(text.replace(/^\uFEFF/, ""));
  const parsed: AccountsCsv = { ok: [], errors: [] };
  if (!header) return parsed;

  const names = header.cells.map((cell) => cell.toLowerCase().replace(/[\s_-]/g, ""));
  const columnOf = (column: Column) =>
    names.findIndex((name) => (columnNames[column] as readonly string[]).includes(name));
  const missing = Object.entries(requiredColumns).filter(([column]) => columnOf(column as Column) < 0);
  if (missing.length > 0) {
    const labels = missing.map(([, label]) => label).join(", ");
    return { ok: [], errors: [{ line: 1, reason: `CSV 表头缺少必需列: ${labels}`, problem: "header" }] };
  }

  const regionColumns = regionNames.map((known) => names.findIndex((name) => known.includes(name)));
  const columns = Object.keys(columnNames).map((column) => [column, columnOf(column as Column)] as const);
  for (const { line, cells } of rows) {
    const row = Object.fromEntries(columns.map(([column, index]) => [column, cells[index] ?? ""])) as Record<
      Column,
      string
    >;
    const tier = tierOf(row.tier);
    if (!row.companyName) parsed.errors.push({ line, reason: "company_name 不能为空", problem: "company" });
    else if (!tier) parsed.errors.push({ line, reason: `非法 tier: ${row.tier}（应为 A/B/C）`, problem: "tier" });
    else {
      const regions = regionColumns.map((index) => cells[index] ?? "");
      parsed.ok.push({ ...row, tier, address: row.address && regions.reduceRight(withinRegion, row.address) });
    }
  }
  return parsed;
}

function withinRegion(address: string, region: string): string {
  const name = region.length > 2 ? region.replace(/[省市区县]$/, "") : region;
  // Streets are named after cities, too.
  const isNamed = new RegExp(`${RegExp.escape(name)}(?![东西南北中]?[路街])`).test(address);
  return isNamed ? address : region + address;
}
