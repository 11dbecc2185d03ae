import { mkdirSync, mkdtempSync, rmSync, symlinkSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, onTestFinished, test } from "vitest";
import { isInside, pathIdentity } from "./path-identity.ts";

test.each([
  ["darwin", "/work/app", "/work/app/", true],
  ["darwin", "/Work/App/src/a.ts", "/work/app", true],
  ["darwin", "/work/app-old/a.ts", "/work/app", false],
  ["darwin", "/work/app/../secret", "/work/app", false],
  ["darwin", "/work/app/..hidden", "/work/app", true],
  ["darwin", "/etc", "/", true],
  ["win32", "c:/work/APP/a.ts", "C:\\work\\app", true],
  ["win32", "C:\\work", "C:\\", true],
  ["win32", "D:\\work\\app", "C:\\work", false],
] as const)("on %s, %s is inside %s: %s", (platform, path, folder, inside) => {
  expect(isInside(path, folder, platform)).toBe(inside);
});

test("a link leads to the same identity, also for a file that does not exist yet", () => {
  const root = mkdtempSync(join(tmpdir(), "identity-"));
  onTestFinished(() => rmSync(root, { recursive: true }));
  mkdirSync(join(root, "real"));
  symlinkSync(join(root, "real"), join(root, "link"), "junction");

  expect(pathIdentity(join(root, "link", "new", "A.txt"))).toBe(pathIdentity(join(root, "real", "new", "a.txt")));
});
