/*
 * Tests when a second caller may take over a lock folder, by giving it a shifted clock or made-up
 * answers about the owner. The first lock is taken with the real dependencies, so its owner is
 * this very process.
 */
import { mkdirSync, readdirSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { createTestFolder } from "../../../../test-folder.fixture.ts";
import { acquireReminderDedupFileLock } from "./owned-folder-lock.ts";
import type { Liveness } from "./process-start.ts";

/**
 * Without pauses, all the attempts on a taken lock run at once.
 */
const impatient = { wait: () => {} };
/**
 * An hour is well past the 30 seconds after which a lock counts as stale.
 */
const muchLater = { ...impatient, now: () => Date.now() + 3_600_000 };

test.for([
  ["its owner is alive, however old it is", muchLater, false],
  ["nobody can tell whether its owner lives", { ...muchLater, ownerLiveness: (): Liveness => "unknown" }, false],
  ["its owner is dead", { ...impatient, ownerLiveness: (): Liveness => "dead" }, true],
  [
    "it is fresh and another process has the owner's id",
    { ...impatient, ownerProcessStartedAt: (): number => 1000 },
    false,
  ],
  [
    "it is old and another process has the owner's id",
    { ...muchLater, ownerProcessStartedAt: (): number => 1000 },
    true,
  ],
] as const)("whether a lock is taken over when %s", ([, system, isTakenOver]) => {
  const folder = createTestFolder();
  const first = acquireReminderDedupFileLock(join(folder, "state.json"))!;
  const second = acquireReminderDedupFileLock(join(folder, "state.json"), system);
  expect(second !== null).toBe(isTakenOver);
  // After a takeover the folder holds another token, so the first owner's release must leave it in
  // place.
  first.release();
  expect(readdirSync(folder)).toEqual(isTakenOver ? ["state.json.lock"] : []);
});

test("a lock without an owner blocks until it is stale", () => {
  const file = join(createTestFolder(), "state.json");
  mkdirSync(`${file}.lock`);
  expect(acquireReminderDedupFileLock(file, impatient)).toBeNull();
  expect(acquireReminderDedupFileLock(file, muchLater)).not.toBeNull();
});
