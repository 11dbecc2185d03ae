import { execFileSync } from "node:child_process";
import { chmodSync, readdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { beforeEach, expect, test, vi } from "vitest";
import { takeDamagedFiles } from "../../../core/storage/damaged-files.ts";
import { commitSubjects, openVault } from "../vault.fixture.ts";

/** A vault with the articles "a" and "b". */
async function openUsedVault() {
  const { base, vaultDir } = openVault();
  const write = async (articleId: string, text = "new") =>
    base.confirmWrite((await base.proposeWrite(articleId, text)).proposalId);
  await write("a");
  await write("n/b");
  const git = (...args: string[]) => execFileSync("git", args, { cwd: vaultDir, encoding: "utf8" }).trim();
  const objectOf = (name: string) => git("rev-parse", name).replace(/^../, "objects/$&/");
  const damage = (name: string, change: (content: Buffer) => Buffer) => {
    const path = join(vaultDir, ".git", name);
    const content = readFileSync(path);
    chmodSync(path, 0o644);
    writeFileSync(path, change(content));
  };
  const kept = (folder = "") => readdirSync(join(vaultDir, folder)).filter((name) => name.includes(".corrupt-"));
  return { vaultDir, write, git, objectOf, damage, kept };
}

const half = (content: Buffer) => content.subarray(0, content.length / 2);
const zeros = (content: Buffer) => Buffer.alloc(content.length);
const nothing = () => Buffer.alloc(0);

beforeEach(() => {
  vi.spyOn(console, "warn").mockImplementation(() => {});
  takeDamagedFiles();
});

test.each([
  ["cut in half", half],
  ["full of zeros", zeros],
  ["empty", nothing],
])("an index that is %s is made anew from the newest commit, and the history goes on", async (_, change) => {
  const { vaultDir, write, git, damage, kept } = await openUsedVault();
  damage("index", change);
  expect((await write("c")).commitSha).toBe(git("rev-parse", "--short=7", "HEAD"));
  expect(await commitSubjects(vaultDir)).toEqual(["[wiki] create c", "[wiki] create n/b", "[wiki] create a"]);
  expect(git("status", "--short", "--untracked-files=no")).toBe("");
  expect([kept(".git").length, kept(), takeDamagedFiles()]).toEqual([1, [], []]);
});

test.each([
  ["newest commit", "HEAD", nothing],
  ["newest list of files", "HEAD:n", zeros],
  ["HEAD", "", zeros],
  ["configuration", "config", zeros],
  ["branch", "refs/heads", nothing],
])("a repository whose %s is damaged is set aside, and the user hears of it once", async (_, name, change) => {
  const { vaultDir, write, git, objectOf, damage, kept } = await openUsedVault();
  const branch = git("symbolic-ref", "HEAD");
  const files: Record<string, string> = { "": "HEAD", config: "config", "refs/heads": branch };
  damage(files[name] ?? objectOf(name), change);
  expect((await write("c")).commitSha).not.toBeNull();
  await write("d");
  expect(await commitSubjects(vaultDir)).toEqual(["[wiki] create d", "[wiki] create c"]);
  const [aside, ...others] = kept();
  expect(others).toEqual([]);
  expect(takeDamagedFiles()).toMatchObject([{ keptAt: join(vaultDir, aside!), restored: "nothing" }]);
});

test("a damaged repository in which the user has worked stays as it is", async () => {
  const { vaultDir, write, git, objectOf, damage, kept } = await openUsedVault();
  git("-c", "user.name=me", "-c", "user.email=me@localhost", "commit", "--quiet", "--allow-empty", "--message=mine");
  const newest = objectOf("HEAD");
  const content = readFileSync(join(vaultDir, ".git", newest));
  damage(newest, nothing);
  expect((await write("c")).commitSha).toBeNull();
  await write("d");
  expect(kept()).toEqual([]);
  expect(takeDamagedFiles()).toMatchObject([{ keptAt: join(vaultDir, ".git"), restored: "untouched" }]);

  damage(newest, () => content);
  await write("e");
  expect((await commitSubjects(vaultDir)).slice(0, 3)).toEqual([
    "[wiki] create e",
    "[wiki] create d",
    "[wiki] create c",
  ]);
});

test("a repository whose making was cut off is made again without a word", async () => {
  const { vaultDir, write } = await openUsedVault();
  rmSync(join(vaultDir, ".git"), { recursive: true });
  execFileSync("git", ["init", "--quiet", vaultDir]);
  rmSync(join(vaultDir, ".git/HEAD"));
  await write("c");
  expect([await commitSubjects(vaultDir), takeDamagedFiles()]).toEqual([["[wiki] create c"], []]);
});
