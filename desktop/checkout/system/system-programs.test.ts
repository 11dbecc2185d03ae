// @module-tag posix
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { createSystemPrograms } from "./system-programs.ts";

let folder: string;

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), "corvanta-openers-"));
  // The folder comes first, so a script in it is found before a real program of the same name.
  vi.stubEnv("PATH", `${folder}:${process.env.PATH}`);
});
afterEach(() => rmSync(folder, { recursive: true }));

/**
 * Puts a shell script in a program's place. It logs its arguments with a "|" after each, so that a
 * and b give "a|b|", and then runs the ending. The returned function reads the log, which the next
 * call of any script here overwrites.
 */
function install(name: string, ending = "exit 0"): () => string {
  const log = join(folder, "called");
  writeFileSync(join(folder, name), `#!/bin/sh\nprintf '%s|' "$@" > "${log}"\n${ending}\n`, { mode: 0o755 });
  return () => readFileSync(log, "utf8");
}

test("what no program opens is told, and one that stays open is not waited for", async () => {
  const { openAddress, openPath } = createSystemPrograms("linux");
  install("xdg-open", "exit 3");
  expect(await openPath("/a/report.xyz")).toContain("/a/report.xyz");
  expect(await openAddress("https://example.com")).toBe(false);
  // This outlasts the two seconds in which a refusal counts, so the timer gives the answer and not
  // an exit code.
  install("xdg-open", "exec sleep 5");
  expect(await openPath("/a/report.xyz")).toBe("");
});

test("Windows gets addresses and folders in the forms that it reads", async () => {
  const { openAddress, revealPath } = createSystemPrograms("win32");
  const address = "https://example.com/login?state=1&code=a b";
  const wasOpened = install("rundll32.exe");
  expect(await openAddress(address)).toBe(true);
  // The address stays a single argument in spite of its "&" and its space.
  expect(wasOpened()).toBe(`url.dll,FileProtocolHandler|${address}|`);
  // The file manager ends with 1 also when it has done what it was asked.
  const wasRevealed = install("explorer.exe", "exit 1");
  expect(await revealPath("C:\\Users\\Zhang San\\a.txt")).toBe(true);
  // The quotes belong to the argument itself: they are part of what the program receives.
  expect(wasRevealed()).toBe('/select,"C:\\Users\\Zhang San\\a.txt"|');
});
