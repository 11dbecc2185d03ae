/*
 * Tests the import from single cells up to a write that breaks off halfway. The parser tests call
 * parseAccountsCsv directly, while the others import lists and read the records back. Where a test
 * opens another store on the same folder, it sees what has reached the disk. The failure test
 * hands the store file functions that throw at a chosen call.
 */
import * as nodeFiles from "node:fs";
import { mkdirSync, readdirSync, readFileSync, renameSync, rmSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { createTestFolder } from "../../../test-folder.fixture.ts";
import { createTestHost } from "../../../test-host.fixture.ts";
import { createFieldSalesStore } from "../store/field-sales-store.ts";
import { parseAccountsCsv } from "./accounts-csv.ts";
import { importAccountsCsv } from "./import-accounts.ts";

/**
 * No field is known by the last column's name, 定位, so its cells have to be passed over.
 */
const header = "公司,行业,分级,阶段,地址,定位";
const two = `${header}\n甲公司,电子,A,意向,上海市南京路1号,\n乙公司,食品,B,,,`;

test("a list as spreadsheets save it arrives in the right columns", async () => {
  const host = createTestHost();
  const quoted = `\uFEFF${header}\r\n"华东,电子",电子,A,意向,"上海市\r\n南京路1号",\r\n丙公司,食品,D,,,\r\n,,B,,,\r\n丁公司,食品,C,,杭州,`;
  const errors = [
    { line: 4, reason: "非法 tier: D（应为 A/B/C）", problem: "tier" },
    { line: 5, reason: "company_name 不能为空", problem: "company" },
  ];
  await expect(host.importFieldSalesAccountsCsv(new TextEncoder().encode(quoted))).resolves.toEqual({
    imported: 2,
    errors,
  });
  // "公司,分级\n上海电子,A" in GBK.
  const gbk = Buffer.from("b9abcbbe2cb7d6bcb60ac9cfbaa3b5e7d7d32c41", "hex");
  await expect(host.importFieldSalesAccountsCsv(gbk)).resolves.toEqual({ imported: 1, errors: [] });
  // Both lists were appended, so the two customers of the first stand before the one of the
  // second.
  const { accounts, sites } = await host.getFieldSalesData();
  expect(accounts.map(({ companyName, tier }) => [companyName, tier])).toEqual([
    ["华东,电子", "A"],
    ["丁公司", "C"],
    ["上海电子", "A"],
  ]);
  expect(sites[0]).toMatchObject({
    accountId: accounts[0]!.id,
    address: "上海市\r\n南京路1号",
    isPrimary: true,
    lat: null,
  });
});

test("an address gets the city that stands in a column of its own, unless it names it", () => {
  // Regions are put in front from the smallest to the largest. The first row becomes 杭州西湖区… and
  // then 浙江省杭州西湖区…. In the third, 上海 before 路 counts as a street, so the city is added; after that
  // 上海 is named, and the province 上海市 is left out. An empty address stays empty.
  const rows = [
    "西湖区龙井路1号,杭州,浙江省",
    "浙江省杭州市体育场路2号,杭州市,浙江省",
    "上海路3号,上海,上海市",
    ",苏州,",
  ];
  const { ok } = parseAccountsCsv(["公司,等级,地址,城市,省份", ...rows.map((row) => `甲,A,${row}`)].join("\n"));
  expect(ok.map(({ address }) => address)).toEqual([
    "浙江省杭州西湖区龙井路1号",
    "浙江省杭州市体育场路2号",
    "上海上海路3号",
    "",
  ]);
});

test("a tier is known in the forms in which lists have it", () => {
  const { ok, errors } = parseAccountsCsv(
    ["公司,分级", ..."b,Ａ,C级,tier a,AB".split(",").map((tier) => `甲,${tier}`)].join("\n"),
  );
  expect(ok.map(({ tier }) => tier)).toEqual(["B", "A", "C", "A"]);
  // "AB" is the one refused, because a cell may hold a single letter only.
  expect(errors).toHaveLength(1);
});

test.each([
  ["", []],
  ["\n \n", []],
  ["\n\n公司,行业\n甲,乙", [{ line: 1, reason: "CSV 表头缺少必需列: 分级", problem: "header" }]],
])("the list %j imports nothing", (text, errors) => {
  // Text without a header gives no error at all, while a header that lacks a required column stops
  // the import before its first row.
  expect(parseAccountsCsv(text)).toEqual({ ok: [], errors });
});

test("thousands of customers in one moment keep their own ids, and are read whole", async () => {
  const store = createFieldSalesStore(createTestFolder());
  const rows = Array.from({ length: 20_000 }, (_, index) => `客户${index},A`);
  importAccountsCsv(store, ["公司,分级", ...rows].join("\n"));
  expect(new Set(store.listAccounts().map(({ id }) => id)).size).toBe(20_000);
  // Reading in slices must give the same records as reading at once.
  expect(await store.readDataInSlices()).toEqual(store.readData());
});

test("a corrected list updates its customers and keeps their places, and adds only who is new", () => {
  const store = createFieldSalesStore(createTestFolder());
  importAccountsCsv(store, `${two}\n丙公司,,C,,北京市长安街2号,`);
  const [first] = store.listSites();
  // Coordinates are set by hand to show that an update leaves the site where it is.
  store.upsertSite({ ...first!, lat: 31.2, lng: 121.5 });
  // The first row differs from the stored address only by a space and updates that customer. 乙公司
  // had no address and takes the new one, 丙公司 keeps its own, and the 甲公司 in 广州 contradicts the
  // stored address and is added.
  const corrected = [
    "甲公司,,B,签约,上海市 南京路1号,",
    "乙公司,食品,A,,杭州市龙井路3号,",
    "丙公司,,A,,,",
    "甲公司,电子,C,,广州市北京路4号,",
  ];
  // The second run finds every customer by its exact address or by the missing one, and must add
  // nobody.
  for (let time = 0; time < 2; time++) importAccountsCsv(store, [header, ...corrected].join("\n"));
  const { accounts, sites } = store.readData();
  expect(accounts.map(({ companyName, industry, tier, stage }) => [companyName, industry, tier, stage])).toEqual([
    ["甲公司", "电子", "B", "签约"],
    ["乙公司", "食品", "A", ""],
    ["丙公司", "", "A", ""],
    ["甲公司", "电子", "C", ""],
  ]);
  expect(sites.map(({ address, lat }) => [address, lat])).toEqual([
    ["上海市南京路1号", 31.2],
    ["杭州市龙井路3号", null],
    ["北京市长安街2号", null],
    ["广州市北京路4号", null],
  ]);
});

test("a customer without an address stays beside its branches in the same list", () => {
  const store = createFieldSalesStore(createTestFolder());
  const rows = ["甲公司,,C,,,", "甲公司,,A,,上海市南京路1号,", "甲公司,,B,,广州市北京路4号,"];
  // In the first run the row without an address is added first. It is then listed, so the branch
  // below it can't take it over. The reversed second run matches all three rows exactly.
  for (const list of [rows, rows.toReversed()]) importAccountsCsv(store, [header, ...list].join("\n"));
  const { accounts, sites } = store.readData();
  expect(accounts.map(({ tier }) => tier)).toEqual(["C", "A", "B"]);
  expect(sites.map(({ address }) => address)).toEqual(["", "上海市南京路1号", "广州市北京路4号"]);
});

test("replacing with a list of bad rows changes nothing", () => {
  const store = createFieldSalesStore(createTestFolder());
  importAccountsCsv(store, two);
  const before = store.readData();
  // Tier X leaves no valid row, so the import returns before it touches the store, even when
  // replacing.
  expect(importAccountsCsv(store, `${header}\n甲,,X,,,`, "replace").errors).toHaveLength(1);
  expect(store.readData()).toEqual(before);
});

test("wherever a write fails or the process dies, the old list or the new one remains", () => {
  const folder = createTestFolder();
  importAccountsCsv(createFieldSalesStore(folder), two);
  const old = createFieldSalesStore(folder).readData();
  // The files are kept as bytes so that each attempt can start from the same folder.
  const template = Object.fromEntries(readdirSync(folder).map((name) => [name, readFileSync(join(folder, name))]));

  /** Runs the import until its nth change on disk, which fails; after a kill, so does everything that follows. */
  function importUntil(change: number, isKilled: boolean): boolean {
    rmSync(folder, { recursive: true });
    mkdirSync(folder);
    for (const [name, content] of Object.entries(template)) writeFileSync(join(folder, name), content);
    let changes = 0;
    // One counter runs through writes, renames and removals together, so the number means the nth
    // change of any kind.
    const orFail = <Args extends unknown[]>(act: (...args: Args) => void) =>
      ((...args: Args) => {
        changes += 1;
        // After a kill the later calls fail as well, so the store can't tidy up within the same
        // run.
        if (changes === change || (isKilled && changes > change)) throw new Error("no space left on device");
        act(...args);
      }) as never;
    // Only these three functions are replaced; reading goes to the real disk.
    const fs = {
      ...nodeFiles,
      writeFileSync: orFail(writeFileSync),
      renameSync: orFail(renameSync),
      rmSync: orFail(rmSync),
    };
    try {
      importAccountsCsv(createFieldSalesStore(folder, { fs }), `${header}\n新公司,,C,,,`, "replace");
      // The import got through in spite of the chosen number, which ends the loop below.
      return false;
    } catch {
      return true;
    } finally {
      // Runs after success and failure alike, with a store on the real file functions, as after a
      // restart.
      const { accounts, sites } = createFieldSalesStore(folder).readData();
      // The new list counts only if its site belongs to its account. In all other cases both old
      // lists must be there unchanged, so a mixture of the two fails.
      const isNew = accounts[0]?.companyName === "新公司" && sites[0]?.accountId === accounts[0].id;
      expect(isNew ? [accounts.length, sites.length] : { accounts, sites }).toEqual(
        isNew ? [1, 1] : { accounts: old.accounts, sites: old.sites },
      );
      expect(readdirSync(folder)).not.toContain("replace-data-journal.json");
    }
  }
  for (const isKilled of [false, true]) {
    let change = 1;
    while (importUntil(change, isKilled)) change += 1;
    // The loop ends at the first number that lets the import finish, so at least twelve different
    // points of failure were tried.
    expect(change).toBeGreaterThan(12);
  }
});

test("a damaged file is kept aside when the next customer is stored", () => {
  const folder = createTestFolder();
  importAccountsCsv(createFieldSalesStore(folder), two);
  writeFileSync(join(folder, "sites.json"), '[{"id":');
  const store = createFieldSalesStore(folder);
  // Both sites are still found, although the file on disk is cut off.
  expect(store.listSites()).toHaveLength(2);
  importAccountsCsv(store, `${header}\n新公司,,C,,,`);
  expect(store.listSites()).toHaveLength(3);
  const aside = readdirSync(folder).find((name) => name.startsWith("sites.json.corrupt-"));
  // The damaged bytes themselves must be kept, not a repaired form.
  expect(readFileSync(join(folder, aside!), "utf8")).toBe('[{"id":');
});

test("of a damaged list without a copy the whole records come back", () => {
  const folder = createTestFolder();
  const names = Array.from({ length: 20 }, (_, n) => `公司${n},,C,,,`);
  importAccountsCsv(createFieldSalesStore(folder), [header, ...names].join("\n"));
  const path = join(folder, "accounts.json");
  const whole = readFileSync(path);
  const accounts = createFieldSalesStore(folder).listAccounts();
  // Half of the file holds about ten of the twenty records, and the one at the cut may be broken,
  // so nine are demanded. The first case loses the end, the second the beginning, the third
  // everything.
  for (const [damaged, kept] of [
    [whole.subarray(0, whole.length / 2), accounts.slice(0, 9)],
    [Buffer.from(whole).fill(0, 0, whole.length / 2), accounts.slice(-9)],
    [Buffer.alloc(whole.length), []],
  ] as const) {
    writeFileSync(path, damaged);
    // Without this the store could take the records from the copy instead of the damaged file.
    rmSync(`${path}.previous`, { force: true });
    const found = createFieldSalesStore(folder).listAccounts();
    // Whatever is found must equal an original record and stand in the original order, so no half
    // record may slip in.
    expect(found).toEqual(accounts.filter((account) => found.some(({ id }) => id === account.id)));
    expect(found).toEqual(expect.arrayContaining([...kept]));
  }
});
