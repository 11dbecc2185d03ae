/*
 * Checks the file rules against a small real folder tree and the settings store in memory. Before
 * each test a new home folder is made, and `assess` passes it as `homePath`, so that rules
 * starting with `~` point into it. Windows cases name their platform and mostly compare plain path
 * text, so they need no Windows disk. The store tests send partial updates built by `network` and
 * `files` and look at the returned settings or the error.
 */
import { mkdirSync, symlinkSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { beforeEach, expect, test } from "vitest";
import type { FileRules, SecurityCenterUpdate } from "../../../shared/approvals/security-center.ts";
import { createTestFolder } from "../../test-folder.fixture.ts";
import { type AssessmentOptions, assessFileTargets } from "./assess-file-targets.ts";
import { canonicalSecurityPath } from "./canonical-path.ts";
import { type FileTarget, fileToolTargets } from "./file-targets.ts";
import { builtInFileAskRules, normalizePathRule } from "./path-rules.ts";
import { SecurityCenterStore } from "./security-center-store.ts";

let home: string;
let work: string;

beforeEach(() => {
  home = createTestFolder();
  work = join(home, "project");
  for (const folder of ["project/src", "private", ".ssh"]) mkdirSync(join(home, folder), { recursive: true });
  writeFileSync(join(work, "src/a.txt"), "a");
});

/**
 * `options` is spread last so that a Windows case can replace the home folder along with the
 * platform.
 */
const assess = (targets: FileTarget[], rules: Partial<FileRules> = {}, options: AssessmentOptions = {}) =>
  assessFileTargets(targets, { allow: [], ask: [], ...rules }, { homePath: home, ...options });

/**
 * A function, because `work` has no value until `beforeEach` has run.
 */
const search = () => [{ path: work, recursive: true }];

test("a tree is judged by what lies in it and by where its links lead; a cycle ends", { tags: "posix" }, () => {
  // The link leads back to the folder being searched. Below `work` lie `src`, `src/a.txt` and
  // `src/up`, so a count of 3 shows that the walk didn't go round again.
  symlinkSync(work, join(work, "src/up"));
  expect(assess(search(), { deny: ["~/private"] })).toMatchObject({
    decision: "allow",
    recursivePreflight: { complete: true, inspectedEntries: 3 },
  });
  // `secret.txt` doesn't exist: a denied path inside the tree is enough to refuse the search.
  expect(assess(search(), { deny: ["~/project/src/secret.txt"] }).reason).toBe("configured_deny");
  // The same deny rule let the search through above; now a link in the tree leads to the denied
  // folder.
  symlinkSync(join(home, "private"), join(work, "src/out"));
  expect(assess(search(), { deny: ["~/private"] }).reason).toBe("configured_deny");
});

test("deny outranks a sensitive path, which outranks ask; allow lifts none of them", () => {
  // The first target falls under both the ask and the allow rule, the second under the built-in
  // sensitive paths. The stronger reason is reported, while `allowedPaths` still lists the first
  // target until a deny empties it.
  const targets = [{ path: join(work, "src/a.txt") }, { path: join(home, ".ssh/id") }];
  const rules = { ask: ["~/project"], allow: ["~/project/"] };
  expect(assess(targets, rules)).toMatchObject({
    decision: "ask",
    reason: "sensitive_path",
    allowedPaths: [targets[0]!.path],
  });
  expect(assess(targets, { ...rules, deny: ["~/.ssh/id"] })).toMatchObject({ decision: "deny", allowedPaths: [] });
  // `project-other` begins with the same letters as `project` but is another folder, so the ask
  // rule must not catch it.
  expect(assess([{ path: `${work}-other/a` }], rules).decision).toBe("allow");
});

test("a tree beyond the budget asks, is refused once anything is denied, and hides no later rule", () => {
  // The tree holds `src` and `src/a.txt`, so a budget of one entry can't cover it.
  const small = { maxEntries: 1 };
  expect(assess(search(), {}, small)).toMatchObject({ decision: "ask", reason: "incomplete_preflight" });
  // The denied path lies elsewhere, but a link in the unchecked part could lead there, as in the
  // first test.
  expect(assess(search(), { deny: ["/elsewhere"] }, small)).toMatchObject({
    decision: "deny",
    reason: "incomplete_preflight",
  });
  // The unfinished first target must not end the check, or the ask rule for the second would go
  // unreported.
  expect(assess([...search(), { path: "/asked" }], { ask: ["/asked"] }, small).reason).toBe("configured_ask");
  expect(() => assess(search(), {}, { signal: AbortSignal.abort() })).toThrow("File preflight cancelled");
});

test("a path that doesn't exist yet resolves through its parent's links, and through a link to nothing", {
  tags: "posix",
}, () => {
  // `out/New/x` has no existing end, so the link of its nearest existing parent decides, and the
  // letter case of the rest is kept. `notes.txt` points to a file not yet there, which a write
  // through the link would create. `loop` points to itself and keeps its own path.
  symlinkSync(join(home, "private"), join(work, "out"));
  symlinkSync("../.ssh/authorized_keys", join(work, "notes.txt"));
  symlinkSync("loop", join(work, "loop"));
  expect(canonicalSecurityPath(join(work, "out/New/x"))).toBe(join(home, "private/New/x"));
  expect(canonicalSecurityPath(join(work, "notes.txt"))).toBe(join(home, ".ssh/authorized_keys"));
  expect(canonicalSecurityPath(join(work, "loop"))).toBe(join(work, "loop"));
});

test("Windows paths compare without letter case, and second names of a file are refused", () => {
  const windows = { platform: "win32", homePath: "C:\\Users\\me" } as const;
  expect(assess([{ path: "c:/secret/a.txt" }], { deny: ["C:\\Secret\\"] }, windows).decision).toBe("deny");
  expect(assess([{ path: "C:\\Users\\ME\\a.txt" }], { ask: ["%USERPROFILE%"] }, windows).decision).toBe("ask");
  expect(canonicalSecurityPath("\\\\Server\\Share\\a\\..\\B", "win32")).toBe("\\\\server\\share\\b");
  const shared = "\\\\localhost\\C$\\a";
  // Each spelling can reach a device, a stream or a file that also has a plainer name, or depends
  // on the current drive or folder. A rule compared as text would miss it.
  for (const path of ["C:\\a\\con.txt", "C:\\a\\b.", "C:\\a.txt:stream", "\\\\?\\C:\\a", shared, "\\a", "C:a"]) {
    expect(() => canonicalSecurityPath(path, "win32"), path).toThrow("Unsafe");
  }
});

test("a transfer into a folder touches the source, the folder and the new name", () => {
  // The source's last name is added to the destination: `../private` and `src` give `private/src`.
  const input = { operation: "copy_directory", source_path: "src", destination_path: "../private" };
  expect(fileToolTargets({ name: "run_command", input }, work)).toEqual([
    { path: join(work, "src"), recursive: true },
    { path: join(home, "private") },
    { path: join(home, "private/src"), recursive: true },
  ]);
  // Without a workspace, a search that names no path has no targets, but a relative path can't be
  // resolved and throws.
  expect(fileToolTargets({ name: "glob_search", input: {} }, null)).toEqual([]);
  expect(() => fileToolTargets({ name: "read_file", input: { file_path: "a" } }, null)).toThrow(
    "absolute path or workspace",
  );
});

test.each(["darwin", "win32"] as const)("the built-in rules of %s are valid rules", (platform) => {
  const rules = builtInFileAskRules(platform);
  // Normalising must change nothing, so the built-in rules have to be written in their final form.
  expect(rules.map((rule) => normalizePathRule(rule, platform))).toEqual(rules);
});

const network = (...allow: string[]) => ({ network: { blockAll: false, allow, deny: [] } });
const files = (...allow: string[]) => ({ files: { allow, ask: [] } });

test.each<[Partial<SecurityCenterUpdate>, string]>([
  [network("https://example.com"), "require domain names"],
  [network("localhost"), "require domain names"],
  [network("a..b"), "require domain names"],
  [network("例え.jp/x"), "require domain names"],
  [files("C:x"), "require an absolute path"],
  [files("%APPDATA%\\x"), "require an absolute path"],
  [files("C:\\a\\nul"), "Unsafe Windows file path spelling"],
  [files(" "), "maximum 1024 characters"],
  [{ ...files(), ...network() }, "exactly one security section"],
  [{ ...files(), resetSection: "files" }, "exactly one security section"],
  [{ ...files(), expectedRevision: 1 }, "revision is stale"],
])("the update %j is refused", (change, message) => {
  // `change` is spread after the revision so that the last row can replace 0 with 1, which a new
  // store doesn't have.
  expect(() => new SecurityCenterStore("win32").update({ expectedRevision: 0, ...change }, () => {})).toThrow(message);
});

test("an update normalises its section, keeps the hidden deny list and is undone when it cannot be saved", () => {
  const store = new SecurityCenterStore("win32");
  // Reads the revision at each call, so that updates made one after another aren't stale.
  const update = (change: Partial<SecurityCenterUpdate>, persist = () => {}) =>
    store.update({ expectedRevision: store.revision, ...change }, persist);
  // Four names become three, as the first two differ in letter case alone.
  expect(update(network("Example.COM", "example.com", "*.a.b", "例え.jp")).network.allow).toEqual([
    "example.com",
    "*.a.b",
    "例え.jp",
  ]);
  update({ files: { allow: [], ask: [], deny: ["%userprofile%\\x"] } });
  // The update names no deny list, yet the one saved just before is still there.
  expect(update(files("D:\\a")).files).toEqual({ allow: ["D:\\a"], ask: [], deny: ["%USERPROFILE%\\x"] });
  // Three updates have succeeded, so the revision is 3; the failed fourth must leave both it and
  // the files as they were.
  expect(() => update({ resetSection: "files" }, () => expect.fail("disk full"))).toThrow("disk full");
  expect(store.get()).toMatchObject({ revision: 3, files: { allow: ["D:\\a"] } });
});

test("settings from before the ask defaults gain them; one bad entry gives all defaults", () => {
  const store = new SecurityCenterStore();
  const defaults = store.get();
  const withoutAsk = { ...defaults, commands: { ...defaults.commands, ask: [] } };
  store.hydrate(withoutAsk);
  expect(store.get()).toEqual(defaults);
  // The same empty list as above, but at revision 2 it counts as the user's choice.
  store.hydrate({ ...withoutAsk, revision: 2 });
  expect(store.get().commands.ask).toEqual([]);
  // One invalid domain discards the valid sections and the revision with it.
  store.hydrate({ ...withoutAsk, revision: 2, ...network("localhost") });
  expect(store.get()).toEqual(defaults);
});
