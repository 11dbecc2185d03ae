/*
 * Checks the folder layout by the paths it returns: which root each platform gives, which
 * identifiers pass, how legacy and namespaced mode place the same plugin, and which option mixes
 * are refused. The paths are only computed and compared as text, so no test here needs a folder on
 * disk.
 */
import { join, resolve } from "node:path";
import { expect, test } from "vitest";
import { createAppStorageLayout, requireSafeIdentifier, resolveLocalAppRoot } from "./app-storage-layout.ts";

/**
 * Resolved, since the layout resolves its root too: on Windows both then carry the same drive, and
 * the `join` calls below match.
 */
const localRoot = resolve("/data");

// Each row names its platform, so both systems' paths are checked on whatever machine runs the
// tests. The darwin row also passes `localAppData`, which must have no effect there.
test.each([
  [
    { platform: "darwin", homeDirectory: "/Users/ada", localAppData: "D:\\Local" },
    "/Users/ada/Library/Application Support/Quenvara",
  ],
  [{ platform: "win32", homeDirectory: "C:\\Users\\ada", localAppData: "D:\\Local" }, "D:\\Local\\Quenvara"],
  [
    { platform: "win32", homeDirectory: "C:\\Users\\ada", localAppData: undefined },
    "C:\\Users\\ada\\AppData\\Local\\Quenvara",
  ],
] as const)("finds the local app root for %o", (options, root) => {
  expect(resolveLocalAppRoot(options)).toBe(root);
});

test("has no local app root on other platforms", () => {
  expect(() => resolveLocalAppRoot({ platform: "linux" })).toThrow("Unsupported desktop platform: linux");
});

// "a..b" passes because dots are refused only when they are the whole name. "/etc" gets the
// message about relative identifiers, not the one about characters, as that check comes first.
test.each([
  ["A.b_c-9", undefined],
  ["a..b", undefined],
  ["x".repeat(64), undefined],
  ["x".repeat(65), "pluginId must be a non-empty identifier of at most 64 characters"],
  ["", "pluginId must be a non-empty identifier of at most 64 characters"],
  ["..", "pluginId must be a relative identifier"],
  ["/etc", "pluginId must be a relative identifier"],
  ["C:\\x", "pluginId must be a relative identifier"],
  ["a/b", "pluginId contains unsafe characters"],
  [".hidden", "pluginId contains unsafe characters"],
  ["a\n", "pluginId contains unsafe characters"],
])("judges the identifier %j", (identifier, message) => {
  const check = () => requireSafeIdentifier(identifier, "pluginId");
  if (message) expect(check).toThrow(message);
  else expect(check()).toBe(identifier);
});

test("keeps earlier plugin folders in legacy mode only", () => {
  const legacy = createAppStorageLayout({ localRoot });
  expect(legacy.pluginStateRoot("agenda")).toBe(join(localRoot, "agenda", "state"));
  // Not an earlier plugin folder, though a lookup in a plain object would find an inherited member
  // of this name.
  expect(legacy.pluginRoot("constructor")).toBe(join(localRoot, "plugins", "constructor"));
  expect(legacy.userStateRoot()).toBe(join(localRoot, "state"));

  const ids = { installationId: "desk", corvantaUserId: "ada" };
  const namespaced = createAppStorageLayout({ localRoot, compatibility: "namespaced", ...ids });
  const userRoot = join(localRoot, "installations", "desk", "users", "ada");
  expect(namespaced.pluginRoot("agenda")).toBe(join(userRoot, "plugins", "agenda"));
  expect(namespaced.systemLogRoot()).toBe(join(localRoot, "installations", "desk", "system", "logs"));
  expect(() => namespaced.pluginJobRoot("agenda", "..")).toThrow("jobId must be a relative identifier");
});

// The cast gets "shared" past the compiler to the check at run time. The last row shows that
// legacy mode judges an identifier it doesn't use.
test.each([
  [{ mode: "namespaced", compatibility: "legacy" }, "mode and compatibility must agree"],
  [{ mode: "shared" as "legacy" }, "Unsupported storage mode: shared"],
  [{ mode: "namespaced", installationId: "desk" }, "namespaced storage requires installationId and corvantaUserId"],
  [{ installationId: "a b" }, "installationId contains unsafe characters"],
] as const)("refuses the options %o", (options, message) => {
  expect(() => createAppStorageLayout({ localRoot, ...options })).toThrow(message);
});

test("tells what lies below a root", () => {
  const { assertContained } = createAppStorageLayout({ localRoot });
  expect(assertContained(localRoot, localRoot)).toBe(localRoot);
  // Two dots that merely begin a name don't lead out of the root.
  expect(assertContained(localRoot, join(localRoot, "..notes"))).toBe(join(localRoot, "..notes"));
  expect(() => assertContained(localRoot, `${localRoot}/a/../../b`)).toThrow("Path is outside storage root: ");
});
