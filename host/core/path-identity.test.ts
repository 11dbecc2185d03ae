/*
 * Checks lexical containment under the rules of each named platform, whatever system runs it, then
 * the identity of paths through a real link on disk.
 */
import { mkdirSync, mkdtempSync, rmSync, symlinkSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, onTestFinished, test } from "vitest";
import { isInside, pathIdentity } from "./path-identity.ts";

// The folder is compared with a separator at its end, so `app-old` isn't inside `app`. `..` is
// resolved first, but `..hidden` is an ordinary name.
test.each([
  ["darwin", "/projects/app", "/projects/app/", true],
  ["darwin", "/Projects/App/src/a.ts", "/projects/app", true],
  ["darwin", "/projects/app-old/a.ts", "/projects/app", false],
  ["darwin", "/projects/app/../secret", "/projects/app", false],
  ["darwin", "/projects/app/..hidden", "/projects/app", true],
  ["darwin", "/etc", "/", true],
  ["linux", "/Projects/App/src/a.ts", "/projects/app", false],
  ["win32", "c:/projects/APP/a.ts", "C:\\projects\\app", true],
  ["win32", "C:\\projects", "C:\\", true],
  ["win32", "D:\\projects\\app", "C:\\projects", false],
] as const)("on %s, %s is inside %s: %s", (platform, path, folder, inside) => {
  expect(isInside(path, folder, platform)).toBe(inside);
});

test("a link leads to the same identity, also for a file that does not exist yet", () => {
  const root = mkdtempSync(join(tmpdir(), "identity-"));
  onTestFinished(() => rmSync(root, { recursive: true }));
  mkdirSync(join(root, "real"));
  symlinkSync(join(root, "real"), join(root, "link"), "junction");

  // Neither `new` nor `a.txt` exists, so both paths climb to the nearest existing folder, which is
  // `real` either way.
  expect(pathIdentity(join(root, "link", "new", "a.txt"))).toBe(pathIdentity(join(root, "real", "new", "a.txt")));
});
