/*
 * Feeds archives, folders and drafts to readSkillPackage and checks two things: equal files give
 * an equal identity from every source, and a malformed package is refused with its own error code.
 * The helpers supply a valid SKILL.md, so that a refusal comes from the entry under test. The
 * tables pair each input with the code that it must give.
 */
import { execFileSync } from "node:child_process";
import { symlinkSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { folderWith } from "../../test-folder.fixture.ts";
import { skillText, type ZipEntry, zipWith } from "../skills.fixture.ts";
import { SKILL_LIMITS, skillDigest, skillSha256 } from "./package-content.ts";
import { readSkillPackage } from "./read-package.ts";

const instructions = { name: "SKILL.md", content: skillText() };
/**
 * The valid instructions always come first, so passing them again produces the duplicate name that
 * one case needs.
 */
const readZip = (...entries: ZipEntry[]) => readSkillPackage({ kind: "zip", path: zipWith(instructions, ...entries) });
/**
 * The spread comes last, so a case that brings its own SKILL.md replaces the valid one.
 */
const readFolder = (files: Record<string, string>) =>
  readSkillPackage({ kind: "directory", path: folderWith({ "SKILL.md": skillText(), ...files }) });
const many = (length: number, entry: (index: number) => ZipEntry) => Array.from({ length }, (_, index) => entry(index));

test("the same files have the same identity from every source, over a list sorted by UTF-8 bytes", async () => {
  // In UTF-16 the emoji would come first.
  const files = { "docs/😀.md": "b", "docs/～.md": "a" };
  // Written in the expected order: in UTF-8 "～" starts with the byte EF and the emoji with F0,
  // while `files` names them the other way round.
  const listed = Object.entries({ "SKILL.md": skillText(), "docs/～.md": "a", "docs/😀.md": "b" });
  // The length of a string equals its byte count only for ASCII, so the texts used here must stay
  // ASCII.
  const list = listed.map(([path, text]) => ({ path, bytes: text.length, sha256: skillSha256(text) }));
  // Without a descriptor, the id is derived from the name in the header and the version takes its
  // default.
  const identity = { packageId: "local.report", version: "0.1.0", digest: skillDigest(JSON.stringify(list)) };

  // Backslashes in the archive must lead to the same paths as the slashes in the folder.
  const entries = Object.entries(files).map(([name, content]) => ({ name: name.replace("/", "\\"), content }));
  // The folder entry must leave no trace in the identity, which covers files only.
  expect((await readZip({ name: "docs/", mode: 0o040755 }, ...entries)).identity).toEqual(identity);
  // The installed manifest is skipped as well; otherwise a package would change its identity by
  // being installed.
  expect((await readFolder({ ...files, ".corvanta-install.json": "{}" })).identity).toEqual(identity);
  const draft = await readSkillPackage({ kind: "draft", markdown: skillText() });
  expect(draft.identity).toEqual((await readFolder({})).identity);
});

test("reads the names that Chinese Windows writes into an archive", async () => {
  const { files } = await readZip({ name: Buffer.from("cbb5c3f72e6d64", "hex") });
  expect(files.map(({ path }) => path)).toContain("说明.md");
});

// The entries are functions, so the large buffers are allocated only when their case runs. Several
// cases go just over a limit, counting the SKILL.md that readZip adds: four files of 16 MiB fill
// the 64 MiB total before its bytes are counted, 1024 files become 1025, and 3072 folders become
// 3073 tree entries. Thirty-three folders and a file make 34 segments, where 33 are allowed.
test.each<[string, () => ZipEntry[], string]>([
  ["..", () => [{ name: "a/../../evil" }], "SKILL_UNSAFE_PATH"],
  [".. with backslashes", () => [{ name: "..\\evil" }], "SKILL_UNSAFE_PATH"],
  ["an absolute path", () => [{ name: "/etc/evil" }], "SKILL_UNSAFE_PATH"],
  ["a drive", () => [{ name: "C:/evil" }], "SKILL_UNSAFE_PATH"],
  ["a device name", () => [{ name: "docs/NUL.txt" }], "SKILL_UNSAFE_PATH"],
  ["a NUL", () => [{ name: "a\0b" }], "SKILL_UNSAFE_PATH"],
  ["a link", () => [{ name: "key", content: "/etc/passwd", mode: 0o120777 }], "SKILL_ARCHIVE_LINK"],
  ["one name twice", () => [instructions], "SKILL_CASE_CONFLICT"],
  ["twin folders", () => [{ name: "docs/a.md" }, { name: "Docs/b.md" }], "SKILL_CASE_CONFLICT"],
  ["a file that is also a folder", () => [{ name: "a" }, { name: "a/b" }], "SKILL_CASE_CONFLICT"],
  ["the manifest in capitals", () => [{ name: ".CORVANTA-INSTALL.json" }], "SKILL_CASE_CONFLICT"],
  [
    "a bomb that lies",
    () => [{ name: "a", content: Buffer.alloc(SKILL_LIMITS.file + 1), claimedSize: 9 }],
    "SKILL_SIZE_LIMIT",
  ],
  [
    "a bomb in parts",
    () => many(4, (n) => ({ name: `${n}`, content: Buffer.alloc(SKILL_LIMITS.file) })),
    "SKILL_SIZE_LIMIT",
  ],
  ["too many files", () => many(SKILL_LIMITS.count, (n) => ({ name: `${n}` })), "SKILL_SIZE_LIMIT"],
  ["too many folders", () => many(3072, (n) => ({ name: `${n}/` })), "SKILL_TREE_LIMIT"],
  ["too deep a path", () => [{ name: `${"a/".repeat(33)}b` }], "SKILL_TREE_LIMIT"],
  ["damaged content", () => [{ name: "a", content: "text", claimedCrc: 1 }], "SKILL_ARCHIVE_CORRUPT"],
])("refuses an archive with %s", async (_, entries, code) => {
  await expect(readZip(...entries())).rejects.toThrow(code);
});

test("refuses a file that is no archive", async () => {
  const path = join(folderWith({ "skill.zip": "<html>Not found</html>" }), "skill.zip");
  await expect(readSkillPackage({ kind: "zip", path })).rejects.toThrow("SKILL_ARCHIVE_CORRUPT");
});

// A string given to toThrow matches part of the message, so the broken YAML passes although the
// parser's text follows the code. "Scripts" has a capital to show that letter case doesn't hide
// scripts.
test.each([
  [{ "SKILL.md": "# No header" }, "SKILL_YAML_FRONTMATTER_REQUIRED"],
  [{ "SKILL.md": skillText("Body", "My-Report") }, "SKILL_INVALID_NAME"],
  [{ "SKILL.md": skillText("Body", "a".repeat(65)) }, "SKILL_INVALID_NAME"],
  [{ "SKILL.md": skillText(" ") }, "SKILL_INVALID_MARKDOWN"],
  [{ "SKILL.md": "---\nname: [\n---\nBody" }, "SKILL_INVALID_MARKDOWN"],
  [{ "corvanta-skill.json": '{"name":"report"}' }, "SKILL_INVALID_DESCRIPTOR"],
  [{ "corvanta-skill.json": '{"version":"1.0"}' }, "SKILL_INVALID_IDENTITY"],
  [{ "corvanta-skill.json": '{"runtimeRequirements":[{"kind":"ruby","modules":[]}]}' }, "SKILL_INVALID_RUNTIME"],
  [{ "Scripts/run.py": "" }, "SKILL_RUNTIME_DECLARATION_REQUIRED"],
])("refuses a folder with %j", async (files, code) => {
  await expect(readFolder(files)).rejects.toThrow(code);
});

// The link is caught by assertSkillTree. The pipe passes that check and is refused by its file
// type, before anything opens it and waits for a writer.
test.each<[(path: string) => unknown, string]>([
  [(path) => symlinkSync("/etc/hosts", path), "SKILL_DIRECTORY_LINK"],
  [(path) => execFileSync("mkfifo", [path]), "SKILL_SPECIAL_FILE"],
])("refuses a folder that holds something other than files (%#)", { tags: "posix" }, async (create, code) => {
  const path = folderWith({ "SKILL.md": skillText() });
  create(join(path, "entry"));
  await expect(readSkillPackage({ kind: "directory", path })).rejects.toThrow(code);
});
