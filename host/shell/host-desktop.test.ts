/*
 * Runs `createHostDesktop` on real files in a temporary folder with a fake system that records
 * whether each path was opened or revealed. The order of the records then proves which branch each
 * file took.
 */
import { symlinkSync } from "node:fs";
import { basename, join } from "node:path";
import { expect, test } from "vitest";
import type { DesktopRuntime } from "../../desktop/desktop-runtime.ts";
import { createSignal } from "../../shared/signal.ts";
import { folderWith } from "../test-folder.fixture.ts";
import { createHostDesktop } from "./host-desktop.ts";

test("what would run when opened is only revealed, also behind a link", { tags: "posix" }, async () => {
  const folder = folderWith({ "report.pdf": "", "setup.command": "", "Tool.app/run": "" });
  // The harmless name hides a blocked `.command` target, so a check of the link's own name would
  // open it.
  symlinkSync(join(folder, "setup.command"), join(folder, "photo.png"));
  const shown: string[] = [];
  const system = {
    // `push` returns the new length, which is truthy, so this yields the empty string that stands
    // for success.
    openPath: async (path: string) => (shown.push(`open ${basename(path)}`) ? "" : "Failed"),
    revealPath: async (path: string) => shown.push(`reveal ${basename(path)}`) > 0,
  };
  const runtime = { application: {}, power: {}, system } as unknown as DesktopRuntime;
  const desktop = createHostDesktop(runtime, { window: undefined }, createSignal(), () => undefined);
  for (const name of ["report.pdf", "setup.command", "Tool.app", "photo.png"])
    await desktop.openPath(join(folder, name));
  // Nothing is recorded for a missing file, neither open nor reveal.
  await expect(desktop.openPath(join(folder, "missing.pdf"))).resolves.toBe(false);
  expect(shown).toEqual(["open report.pdf", "reveal setup.command", "reveal Tool.app", "reveal photo.png"]);
});
