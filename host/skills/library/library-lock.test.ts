/*
 * Tests when a lock left behind may be taken over and when it must be refused. The cases set up
 * the lock folder by hand or shift its file times, so that a holder looks missing, older than the
 * machine's start or dead, and then call `lock` again. The last one lets many contenders race for
 * the same dead lock.
 */
import { spawnSync } from "node:child_process";
import { mkdirSync, utimesSync } from "node:fs";
import { uptime } from "node:os";
import { join } from "node:path";
import { expect, test, vi } from "vitest";
import { createTestFolder, folderWith } from "../../test-folder.fixture.ts";
import { libraryPath } from "./library-files.ts";
import { isLockRefusal, lock } from "./library-lock.ts";

const nothing = async () => {};

test("a lock without an owner counts as dead only after a minute", async () => {
  const root = createTestFolder();
  const folder = libraryPath(root, "locks", "report");
  mkdirSync(folder, { recursive: true });
  // The folder was made just now, so it is still within the 60 seconds of grace.
  await expect(lock(root, "report", nothing)).rejects.toThrow("SKILL_LOCK_RECOVERY_REQUIRED");
  const past = new Date(Date.now() - 61_000);
  utimesSync(folder, past, past);
  await lock(root, "report", nothing);
  // The lock now names this running process as its owner, hence busy and not recovery required.
  await expect(lock(root, "report", nothing)).rejects.toThrow("SKILL_LOCK_BUSY");
});

test("a holder from before the machine's last start is dead, though its process id is in use again", async () => {
  const root = createTestFolder();
  await lock(root, "report", nothing);
  // Seconds since the epoch, the unit that `utimesSync` takes for numbers.
  const startedAt = Date.now() / 1_000 - uptime();
  const writtenAt = (time: number) => utimesSync(join(libraryPath(root, "locks", "report"), "owner.json"), time, time);
  writtenAt(startedAt + 1);
  await expect(lock(root, "report", nothing)).rejects.toThrow("SKILL_LOCK_BUSY");
  // An hour before the start is well past the tolerance of 60 seconds, so the running process id
  // no longer counts.
  writtenAt(startedAt - 3_600);
  const recover = vi.fn(nothing);
  await lock(root, "report", recover);
  expect(recover).toHaveBeenCalledOnce();
});

test("of many who find a dead holder at about the same time, one gets the lock and the others are refused", async () => {
  // `spawnSync` returns after the process has ended, so its id stands for a dead holder.
  const { pid } = spawnSync("true");
  for (let round = 0; round < 20; round++) {
    const root = createTestFolder();
    folderWith({ "owner.json": JSON.stringify({ pid, nonce: "dead" }) }, libraryPath(root, "locks", "report"));
    const contenders = Array.from({ length: 24 }, async (_, place) => {
      // Starts are spread over 0 to 23 milliseconds, so contenders can meet the takeover at
      // different stages.
      await new Promise((resolve) => setTimeout(resolve, place));
      return lock(root, "report", nothing);
    });
    const outcomes = await Promise.allSettled(contenders);
    expect(outcomes.filter((outcome) => outcome.status === "rejected" && !isLockRefusal(outcome.reason))).toEqual([]);
    const holders = outcomes.filter((outcome) => outcome.status === "fulfilled");
    expect(holders).toHaveLength(1);
    // Releasing throws if the owner's nonce has changed, so this also proves that the winner still
    // holds the lock.
    await holders[0]!.value();
  }
});
