/*
 * Checks the key that names a checkout's data and the override paths built from it, for both path
 * styles on whatever system the tests run.
 */
import { expect, test } from "vitest";
import { sha256 } from "../../shared/sha256.ts";
import { resolveDevelopmentDataOverridePaths, resolveDevelopmentProfileKey } from "./development-profile.ts";

// Only Windows folds case. "***" leaves no usable name, hence "workspace", but the hash still
// covers the full path.
test.each([
  ["/home/dev/app root", "darwin", "app-root", "/home/dev/app root"],
  ["C:\\Code\\My App", "win32", "my-app", "c:/code/my app"],
  ["/home/***", "darwin", "workspace", "/home/***"],
] as const)("names the data of the checkout %s on %s", (appRoot, platform, name, identity) => {
  expect(resolveDevelopmentProfileKey({ appRoot, platform })).toBe(`${name}-${sha256(identity).slice(0, 12)}`);
});

test("joins the override root by the rules of the platform", () => {
  expect(resolveDevelopmentDataOverridePaths("D:\\data", "app-1", "win32").localAppRoot).toBe(
    "D:\\data\\Local\\CorvantaDev\\app-1",
  );
});
