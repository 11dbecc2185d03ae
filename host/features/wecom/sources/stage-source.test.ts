/*
 * Checks, with real files in a test folder, which existing lock files a staging takes over and
 * which make it fail.
 */
import { mkdirSync, readdirSync, utimesSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { createTestFolder } from "../../../test-folder.fixture.ts";
import { stageWecomSource } from "./stage-source.ts";

const coverage = { complete: true, pagesRead: 1, pagesAvailable: 1 };
const page = { account: "a", resource: "a1_page", title: "Handbook", content: "Text", coverage };

test("a lock that a crash left behind is taken over, and one of a running process is respected", async () => {
  const vault = createTestFolder();
  const folder = join(vault, ".sources");
  mkdirSync(folder);
  const lock = join(folder, "wecom-manifest.lock");
  for (const leftBy of [String(process.pid), "999999999", ""]) {
    writeFileSync(lock, leftBy);
    expect((await stageWecomSource(vault, page)).title).toBe("Handbook");
  }
  // The parent process runs and isn't this one, so its new lock counts as held.
  writeFileSync(lock, String(process.ppid));
  await expect(stageWecomSource(vault, page)).rejects.toThrow("WECOM_SOURCE_BUSY");
  // Dates the lock back to 1970, far beyond the limit of a minute, so it is taken over although
  // its process still runs.
  utimesSync(lock, 0, 0);
  await stageWecomSource(vault, page);
  expect(readdirSync(folder, { recursive: true }).filter((name) => `${name}`.endsWith(".lock"))).toEqual([]);
});
