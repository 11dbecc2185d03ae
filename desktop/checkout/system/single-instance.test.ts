/*
 * Checks how a profile is claimed, with several claims in one process standing for several starts.
 * Each test gets a fresh temporary folder, which is removed after it. A claim holds a lock and
 * perhaps a listening server, so the tests release what they got.
 */
import { mkdirSync, mkdtempSync, readdirSync, rmSync, statSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { DatabaseSync } from "node:sqlite";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { claimSingleInstance } from "./single-instance.ts";

let profile: string;
beforeEach(() => {
  profile = mkdtempSync(join(tmpdir(), "instance-"));
});
afterEach(() => rmSync(profile, { recursive: true, force: true }));

test("a later start hands its arguments to the first, until that has ended", async () => {
  const heard = vi.fn();
  const first = await claimSingleInstance(profile, [], heard);
  // This needs the first claim to be complete: only then does the address file say where the
  // arguments go.
  await expect(claimSingleInstance(profile, ["--open", "季度报告"], vi.fn())).resolves.toBeUndefined();
  expect(heard).toHaveBeenCalledExactlyOnceWith(["--open", "季度报告"]);
  first?.release();
  const next = await claimSingleInstance(profile, [], vi.fn());
  expect(next).toBeDefined();
  next?.release();
});

test("a start whose lock was only disturbed by another one becomes the first", async () => {
  const other = new DatabaseSync(join(profile, "instance.lock"));
  other.exec("BEGIN EXCLUSIVE");
  // Until then each attempt finds the lock held and no address to speak to, and waits 50 to 150
  // ms. With up to 50 attempts, one soon comes after the 300 ms.
  setTimeout(() => other.close(), 300);
  const first = await claimSingleInstance(profile, [], vi.fn());
  expect(first).toBeDefined();
  first?.release();
});

test("a damaged lock is set aside", async () => {
  // The first attempt fails on this content and renames the file; the second makes a new lock.
  writeFileSync(join(profile, "instance.lock"), "no database, as after a crash of the disk".repeat(40));
  const first = await claimSingleInstance(profile, [], vi.fn());
  expect(first).toBeDefined();
  expect(readdirSync(profile)).toContain("instance.lock.damaged");
  first?.release();
});

test("a start on a full disk is the only one too: its lock takes no room, and its address need not find any", async () => {
  const address = join(profile, "instance.address");
  // Nothing can be written there.
  mkdirSync(address);
  // The address can't be written over a folder, which costs the claim its listener but not its
  // lock.
  const first = await claimSingleInstance(profile, [], vi.fn());
  expect(readdirSync(profile).map((name) => [name, statSync(join(profile, name)).isFile()])).toEqual([
    ["instance.address", false],
    ["instance.lock", true],
  ]);
  // The exclusive transaction is open, yet nothing was written, so the file stays empty.
  expect(statSync(join(profile, "instance.lock")).size).toBe(0);
  const other = new DatabaseSync(join(profile, "instance.lock"));
  // SQLite keeps the locks of two connections apart even within one process, so this stands for a
  // second start.
  expect(() => other.exec("BEGIN EXCLUSIVE")).toThrow("locked");
  other.close();
  first?.release();
});
