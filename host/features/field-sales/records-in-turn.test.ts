/*
 * Checks how `RecordsInTurn` behaves when saves, deletions and imports meet, seen through a test
 * host with 200 customers. The first two tests concern the short wait in which site saves are
 * gathered into one write, and what becomes of it after a deletion or a failure. The last damages
 * a file on disk and lets an import in a worker thread come upon it.
 */
import { rmSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test, vi } from "vitest";
import { takeDamagedFiles } from "../../core/storage/damaged-files.ts";
import { folderWith } from "../../test-folder.fixture.ts";
import { createTestHost } from "../../test-host.fixture.ts";

const customers = ["公司,分级,地址", ...Array.from({ length: 200 }, (_, row) => `客户${row},A,杭州市${row}号`)].join(
  "\n",
);

test("a run of lookups stores its places with few writes, and none of a customer that is gone", async () => {
  const host = createTestHost();
  await host.importFieldSalesAccountsCsv(customers);
  const { sites } = await host.getFieldSalesData();
  // Set after the import, so that only the turns of the saves are counted.
  const turns = vi.spyOn(host.fieldSalesRecords, "run");
  await Promise.all(sites.map((site) => host.upsertFieldSalesSite({ ...site, lng: 120, lat: 30 })));
  expect(turns.mock.calls.length).toBeLessThan(20);
  expect((await host.getFieldSalesData()).sites.every(({ lng }) => lng === 120)).toBe(true);

  // Not awaited, so the deletion is asked for while the save still waits for others to join it.
  const late = expect(host.upsertFieldSalesSite({ ...sites[0]!, lng: 121 })).rejects.toThrow("客户已被删除");
  await host.clearFieldSalesData();
  await late;
  expect((await host.getFieldSalesData()).sites).toEqual([]);
});

test("places can be saved again once the records can be opened", async () => {
  const host = createTestHost();
  await host.importFieldSalesAccountsCsv(customers);
  const [site] = (await host.getFieldSalesData()).sites;
  const journal = join("field-sales", "replace-data-journal.json");
  // A folder where the journal file belongs makes opening the store fail. The failed batch must
  // not be handed to the save that follows.
  folderWith({ [join(journal, "in the way")]: "" }, host.storageRoot);
  await expect(host.upsertFieldSalesSite({ ...site!, lng: 120 })).rejects.toThrow();
  rmSync(join(host.storageRoot, journal), { recursive: true });
  await host.upsertFieldSalesSite({ ...site!, lng: 121 });
  expect((await host.getFieldSalesData()).sites[0]).toMatchObject({ lng: 121 });
});

test("of a damaged list that an import finds in its own thread, the user hears too", async () => {
  const host = createTestHost();
  await host.importFieldSalesAccountsCsv(customers);
  const path = join(host.storageRoot, "field-sales", "accounts.json");
  writeFileSync(path, "[");
  // New names make these 200 other customers. The 400 at the end show that the old ones were
  // restored before the import added to them.
  await host.importFieldSalesAccountsCsv(customers.replaceAll("客户", "新客户"));
  const told = takeDamagedFiles().filter(({ keptAt }) => keptAt?.startsWith(path));
  expect(told).toMatchObject([{ restored: "all" }]);
  expect((await host.getFieldSalesData()).accounts).toHaveLength(400);
});
