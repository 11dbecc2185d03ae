/*
 * Damages, one at a time, the JSON files that the features keep beside the workbench document, and
 * checks that no feature loses more than its last change. One folder is filled through a host and
 * serves as the pattern; each case works on a copy of it, so damages don't add up. `look` reduces
 * a host to counts and marks, which are compared with those of an undamaged copy, less what `cost`
 * allows for the file.
 */
import { cpSync, existsSync, readdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { basename, join } from "node:path";
import { expect, onTestFinished, test, vi } from "vitest";
import { previousFile, takeDamagedFiles } from "../../core/storage/damaged-files.ts";
import { createSecretBox } from "../../core/storage/secret-box.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { openAgenda } from "../../features/agenda/agenda.fixture.ts";
import { importMeeting, succeeded } from "../../features/meetings/meetings.fixture.ts";
import { createTestFolder, folderWith } from "../../test-folder.fixture.ts";
import { createTestHost } from "../../test-host.fixture.ts";
import { unconfiguredAccount } from "../../velmora/account/account-records.ts";
import { createTestStorage } from "../../velmora/test-storage.fixture.ts";

/**
 * Zeros keep the length of the file, so a check of its size alone would not notice the damage.
 */
const damages: [string, (content: Buffer) => Buffer][] = [
  ["cut in half", (content) => content.subarray(0, content.length / 2)],
  ["full of zeros", (content) => Buffer.alloc(content.length)],
];

const withStorage = () => ({ secretBox: createSecretBox(createTestStorage()) });

const customersOf = (...names: string[]) =>
  ["公司,行业,分级,阶段,地址", ...names.map((name) => `${name},物流,A,意向,深圳市福田区`)].join("\n");

/** A little of everything that a feature keeps in files of its own, in two steps. */
async function useEverything(folder: string): Promise<void> {
  const { host, add } = openAgenda(folder, withStorage());
  const documents = folderWith({ "plan.md": "# Plan", "notes.md": "# Notes" });
  // Two rounds give a file a state before its last change: the first customer is in the copy from
  // before, the second only in the current file. That is why damaged accounts may cost one of two
  // customers.
  for (const [name, customer] of [
    ["plan", "甲"],
    ["notes", "乙"],
  ]) {
    await host.normalizeLlmWikiSources({ paths: [join(documents, `${name}.md`)] });
    await host.importFieldSalesAccountsCsv(customersOf(customer!));
    await importMeeting(host, `${name}.mp3`);
    await add({ title: name! });
  }
  await host.velmoraAccountStore.write({
    version: 1,
    account: unconfiguredAccount(),
    catalog: { revision: "1", source: "remote", fetchedAt: "2026-01-01T00:00:00.000Z", entries: [] },
    defaults: null,
  });
  host.amapKeyFile.write({ amapJsApiKey: "key", amapSecurityCode: "code" });
  // The list of documents is written once more, whole.
  await host.normalizeLlmWikiSources({ paths: [join(documents, "plan.md")] });
  const { sites } = await host.getFieldSalesData();
  // The only plan is made in a single change, so the copy from before holds none and the allowed
  // cost is 0 plans.
  await host.createVisitPlanFromSites("拜访", [sites[0]!.id]);
  // Waits for the saves first, since the folder is copied as soon as this function returns.
  await host.saved();
  await host.dispose();
}

/** What the user sees of it. */
async function look(host: CorvantaBackendHost) {
  const { accounts, sites, visitPlans } = await host.getFieldSalesData();
  const { sources } = await host.getLlmWikiSourceNormalizerSnapshot();
  const { items, quarantined } = await host.agendaStore.list();
  return {
    documents: sources.length,
    customers: accounts.length,
    sites: sites.length,
    plans: visitPlans.length,
    meetings: succeeded(await host.meetingLibrary.list()).entries.length,
    items: items.length + quarantined.length,
    account: (await host.velmoraAccountStore.read())?.catalog.revision,
    mapKey: host.amapKeyFile.read().amapJsApiKey,
  };
}

/** For each file what it may cost: what was changed last, since the copy is of the time before. */
const cost: Record<string, Partial<Awaited<ReturnType<typeof look>>>> = {
  "accounts.json": { customers: 1 },
  "sites.json": { sites: 1 },
  "visit-plans.json": { plans: 0 },
};

test("a damaged file costs a feature no more than its last change, and is kept and told", async () => {
  const warn = vi.spyOn(console, "warn").mockImplementation(() => {});
  onTestFinished(() => warn.mockRestore());
  const used = createTestFolder();
  await useEverything(used);
  const files = readdirSync(used, { recursive: true, encoding: "utf8" })
    // The workbench itself and the settings of providers, which it holds too, have tests of their own.
    .filter((name) => name.endsWith(".json") && !/workbench-state|provider-settings/.test(name));
  // Guards the loop: were the filter to match too little, the test would pass without having tried
  // anything.
  expect(files.length).toBeGreaterThan(8);
  // The undamaged state is read from a copy as well, so this host can't change the pattern folder.
  const whole = await look(createTestHost(copyOf(used), withStorage()));
  for (const file of files) {
    for (const [damage, apply] of damages) {
      const folder = copyOf(used);
      const path = join(folder, file);
      const damaged = apply(readFileSync(path));
      writeFileSync(path, damaged);
      const host = createTestHost(folder, withStorage());
      const where = `${file}, ${damage}`;
      expect(await look(host), where).toEqual({ ...whole, ...cost[basename(file)] });
      // Only reports whose kept file lies in this case's folder count, which leaves out those of
      // other hosts.
      const told = takeDamagedFiles().filter(({ keptAt }) => keptAt?.startsWith(folder));
      // A single `true` means exactly one report, and a kept file with the very bytes of the
      // damage.
      expect(
        told.map(({ keptAt }) => readFileSync(keptAt!).equals(damaged)),
        where,
      ).toEqual([true]);
      // The second look shows that reading again after the recovery gives the same result.
      expect(await look(host), where).toEqual({ ...whole, ...cost[basename(file)] });
    }
    // A missing file can be noticed only where something still tells of it, such as a copy from
    // before. The recording is tried even without one.
    if (!existsSync(previousFile(join(used, file))) && basename(file) !== "recording.json") continue;
    const folder = copyOf(used);
    rmSync(join(folder, file));
    // The result is dropped on purpose: it clears earlier reports, so the check below sees only
    // the missing file.
    takeDamagedFiles();
    const host = createTestHost(folder, withStorage());
    expect(await look(host), `${file}, missing`).toEqual({ ...whole, ...cost[basename(file)] });
    // There is nothing to keep of a file that is gone, hence null, yet the loss is still told.
    expect(takeDamagedFiles(), `${file}, missing`).toMatchObject([{ keptAt: null, restored: "all" }]);
  }
});

function copyOf(folder: string): string {
  const copy = createTestFolder();
  cpSync(folder, copy, { recursive: true });
  return copy;
}
