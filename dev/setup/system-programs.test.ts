/*
 * Checks the message of bringSystemPrograms on made-up machines. Each case fills a temporary
 * folder with tiny shell scripts, makes it the whole PATH of a fresh Node process that claims to
 * run on another platform, and compares the one message printed there with the expected text.
 */
import { spawnSync } from "node:child_process";
import { mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, onTestFinished, test } from "vitest";

/** What the set-up complains of on a platform whose PATH holds only these programs. */
function complaint(platform: string, programs: readonly string[]): string {
  const folder = mkdtempSync(join(tmpdir(), "corvanta-path-"));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  for (const program of programs) {
    // What follows ": " is what the program prints. "python.exe: Python 3.13.1" becomes a script
    // that echoes the version, while a bare "python.exe" becomes one that exits with 1, so it is
    // found on the PATH but fails when run.
    const [name = "", says = ""] = program.split(": ");
    writeFileSync(join(folder, name), `#!/bin/sh\n${says ? `echo ${says}` : "exit 1"}\n`, { mode: 0o755 });
  }
  const script = `
    const { bringSystemPrograms } = await import(${JSON.stringify(new URL("system-programs.mjs", import.meta.url))});
    Object.defineProperty(process, "platform", { value: "${platform}" });
    try { bringSystemPrograms(); console.log("none"); } catch (error) { console.log(error.message); }`;
  // The folder is the only PATH entry, so programs installed on the testing machine can't be
  // found.
  const options = { env: { PATH: folder }, encoding: "utf8" } as const;
  return spawnSync(process.execPath, ["--input-type=module", "-e", script], options).stdout.trim();
}

test.each([
  ["win32", ["rg.exe", "git.exe", "ffmpeg.exe", "python.exe: Python 3.13.1"], "none"],
  [
    "win32",
    ["git.exe", "ffmpeg.exe", "python.exe"],
    "Corvanta needs ripgrep, Python 3. Install with: winget install BurntSushi.ripgrep.MSVC Python.Python.3.13\nThen open a new terminal.",
  ],
  ["win32", ["rg.exe", "git.exe", "ffmpeg.exe", "python.exe", "py.exe: C:/Python313/python.exe"], "none"],
  ["darwin", ["rg", "zsh", "git", "ffmpeg", "python3"], "none"],
  [
    "darwin",
    ["rg", "zsh", "git", "python3"],
    "Corvanta needs ffmpeg. Install with: brew install ffmpeg\nHomebrew itself is at https://brew.sh",
  ],
])("on %s with %j the complaint is: %s", { tags: "posix" }, (platform, programs, expected) => {
  expect(complaint(platform, programs)).toBe(expected);
});
