/*
 * Runs an import against a hand-made roster whose host answers with a given result, and checks the
 * last sentence the roster was told, including whether it counts as a failure.
 */
import { expect, test } from "vitest";
import type { AccountsImport, ImportMode } from "../../../../shared/field-sales/records.ts";
import { runFieldSalesImport } from "./import-customers.ts";
import type { Roster } from "./roster-tab.ts";

/** Returns what the roster says after an import that ended so. */
async function saidAfter(result: AccountsImport, mode: ImportMode) {
  const said: { text: string; hasFailed: boolean }[] = [];
  const fieldSales = {
    api: { fsImportAccountsCsv: async () => result },
    dataRevisionGuard: { invalidate: () => {} },
    replacing: { emit: () => {} },
    draw: () => {},
  };
  const roster = {
    fieldSales,
    // True lets the import go on to say its result; after false it would leave the line to the
    // loader.
    loadFieldSalesRoster: async () => true,
    say: (text: string) => said.push({ text, hasFailed: false }),
    fail: (text: string) => said.push({ text, hasFailed: true }),
  };
  await runFieldSalesImport(roster as unknown as Roster, { label: "a.csv", read: async () => "" }, mode);
  // The earlier entry is the progress text from the start of the import.
  return said.at(-1);
}

const refused = (count: number): AccountsImport["errors"] =>
  Array.from({ length: count }, (_, place) => ({ line: place + 2, reason: "", problem: "tier" }));

test("the result of an import names the first refused lines, and doesn't claim a replacement that never was", async () => {
  const errors = [...refused(2), { line: 9, reason: "", problem: "company" } as const];
  expect(await saidAfter({ imported: 3, errors }, "replace")).toEqual({
    text: "已覆盖导入 3 家客户（来源：a.csv），跳过 3 行：第 2、3 行的分级不是 A、B 或 C；第 9 行没有公司名称",
    hasFailed: false,
  });
  // Only 20 lines are named for a problem, here 2 to 21, and "…" stands for the other 9,980.
  const nothing = await saidAfter({ imported: 0, errors: refused(10_000) }, "replace");
  expect(nothing).toMatchObject({ hasFailed: true });
  expect(nothing!.text).toMatch(
    /^已导入 0 家客户（来源：a\.csv），跳过 10000 行：第 2、3、.*、21、… 行的分级不是 A、B 或 C。名册没有变化/,
  );
});
