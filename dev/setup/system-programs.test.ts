import { spawnSync } from "node:child_process";
import { mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, onTestFinished, test } from "vitest";

/** What the set-up complains of on a platform whose PATH holds only these programs. */
function complaint(platform: string, programs: readonly string[]): string {
  const folder = mkdtempSync(join(tmpdir(), "corvanta-path-"));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  for (const name of programs) writeFileSync(join(folder, name), "");
  const script = `
    const { bringSystemPrograms } = await import(${JSON.stringify(new URL("system-programs.mjs", import.meta.url))});
    Object.defineProperty(process, "platform", { value: "${platform}" });
    try { bringSystemPrograms(); console.log("none"); } catch (error) { console.log(error.message); }`;
  const options = { env: { PATH: folder }, encoding: "utf8" } as const;
  return spawnSync(process.execPath, ["--input-type=module", "-e", script], options).stdout.trim();
}

test.each([
  ["win32", ["rg.exe", "git.exe", "ffmpeg.exe", "python.exe"], "none"],
  [
    "win32",
    ["git.exe", "ffmpeg.exe", "py.exe"],
    "Corvanta needs ripgrep. Install what is missing and put it on the PATH.",
  ],
  ["darwin", ["rg", "zsh", "git", "ffmpeg", "python3"], "none"],
  ["darwin", ["rg", "zsh", "git", "python3"], "Corvanta needs ffmpeg. Install with: brew install ffmpeg"],
])("on %s with %j the complaint is: %s", (platform, programs, expected) => {
  expect(complaint(platform, programs)).toBe(expected);
});
