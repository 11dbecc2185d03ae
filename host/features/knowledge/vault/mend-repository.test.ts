/*
 * Damages a real git repository in one chosen way, writes further articles through the vault, and
 * checks what became of the history, the copies set aside and the reports to the user. Each test
 * builds its vault with openUsedVault and works through the helpers returned with it. The groups
 * follow the outcomes of mending: an index rebuilt in place, a repository set aside, trouble
 * outside the repository that leaves it alone, and a user's own repository that is only reported.
 * Reports are taken once, after the writes, so a second report would show up as an extra entry.
 */
import { execFileSync } from "node:child_process";
import { chmodSync, readdirSync, readFileSync, renameSync, rmSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { beforeEach, expect, test, vi } from "vitest";
import { takeDamagedFiles } from "../../../core/storage/damaged-files.ts";
import { commitSubjects, openVault } from "../vault.fixture.ts";

/** A vault with the articles "a", which an earlier release has committed, and "b". */
async function openUsedVault() {
  const { base, vaultDir } = openVault({ "a.md": "old" });
  const write = async (articleId: string) =>
    base.confirmWrite((await base.proposeWrite(articleId, `The text of ${articleId}`)).proposalId);
  const user = ["-c", "user.name=me", "-c", "user.email=me@localhost"];
  const git = (...args: string[]) =>
    execFileSync("git", [...user, ...args], { cwd: vaultDir, encoding: "utf8" }).trim();
  git("init", "--quiet");
  git("add", "a.md");
  // The "[wiki] " subject matters: isOwnLog accepts a "commit" line in the log only with it.
  // Otherwise the repository would count as the user's own and never be set aside.
  git("commit", "--quiet", "--message=[wiki] create a");
  // Lies in a folder, so that the newest commit has a list of files below its root, which "HEAD:n"
  // names.
  await write("n/b");
  // An id "ab12…" becomes "objects/ab/12…", the place of a loose object. One in a pack has no such
  // file.
  const objectOf = (name: string) => git("rev-parse", name).replace(/^../, "objects/$&/");
  const damage = (name: string, change: (content: Buffer) => Buffer) => {
    const path = join(vaultDir, ".git", name);
    const content = readFileSync(path);
    // Git stores its objects read-only, so writing over one would fail without this.
    chmodSync(path, 0o644);
    writeFileSync(path, change(content));
  };
  // Looks at one level only: the vault itself shows repositories set aside, ".git" shows indexes.
  const kept = (folder = "") => readdirSync(join(vaultDir, folder)).filter((name) => name.includes(".corrupt-"));
  return { vaultDir, write, git, objectOf, damage, kept };
}

const half = (content: Buffer) => content.subarray(0, content.length / 2);
const zeros = (content: Buffer) => Buffer.alloc(content.length);
const halfZeros = (content: Buffer) => Buffer.concat([half(content), zeros(half(content))]);
const nothing = () => Buffer.alloc(0);

beforeEach(() => {
  vi.spyOn(console, "warn").mockImplementation(() => {});
  takeDamagedFiles();
});

test.each([
  ["cut in half", half],
  ["full of zeros", zeros],
  ["half full of zeros", halfZeros],
  ["empty", nothing],
])("an index that is %s is made anew from the newest commit, and the history goes on", async (_, change) => {
  const { vaultDir, write, git, damage, kept } = await openUsedVault();
  damage("index", change);
  expect((await write("c")).commitSha).toBe(git("rev-parse", "--short=7", "HEAD"));
  expect(await commitSubjects(vaultDir)).toEqual(["[wiki] create c", "[wiki] create n/b", "[wiki] create a"]);
  expect(git("status", "--short", "--untracked-files=no")).toBe("");
  // The old index stays inside the repository, and since no history was lost, nothing is reported.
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
  // Asked before the damage, since git can't answer once HEAD is overwritten.
  const branch = git("symbolic-ref", "HEAD");
  // Names listed here are plain files of the repository; others go to objectOf, as "HEAD:n" does.
  const files: Record<string, string> = { "": "HEAD", config: "config", "refs/heads": branch };
  damage(files[name] ?? objectOf(name), change);
  expect((await write("c")).commitSha).not.toBeNull();
  await write("d");
  // The history starts over: the commits of "a" and "n/b" went away with the repository set aside.
  expect(await commitSubjects(vaultDir)).toEqual(["[wiki] create d", "[wiki] create c"]);
  const [aside, ...others] = kept();
  expect(others).toEqual([]);
  expect(takeDamagedFiles()).toMatchObject([{ keptAt: join(vaultDir, aside!), restored: "nothing" }]);
});

type UsedVault = Awaited<ReturnType<typeof openUsedVault>>;

/** Each returns what ends the trouble. */
const troubles: Record<string, (vault: UsedVault) => () => void> = {
  "a broken configuration of the user's": () => {
    // Announces one setting without giving its key, so git fails whatever the state of the
    // repository.
    vi.stubEnv("GIT_CONFIG_COUNT", "1");
    return () => vi.unstubAllEnvs();
  },
  "a disk with the objects that is away": ({ vaultDir, objectOf }) => {
    const newest = join(vaultDir, ".git", objectOf("HEAD"));
    // A missing object isn't a damaged one: isObjectDamaged returns false when there is no file.
    renameSync(newest, `${newest}.away`);
    return () => renameSync(`${newest}.away`, newest);
  },
  "a disk with the whole repository that is away": ({ vaultDir, git }) => {
    const elsewhere = join(vaultDir, ".elsewhere");
    // Moves the existing repository there and leaves a ".git" file that names the new place.
    git("init", "--quiet", `--separate-git-dir=${elsewhere}`);
    renameSync(elsewhere, `${elsewhere}.away`);
    return () => renameSync(`${elsewhere}.away`, elsewhere);
  },
  "another git in a repository that lies elsewhere": ({ vaultDir, git }) => {
    const elsewhere = join(vaultDir, ".elsewhere");
    git("init", "--quiet", `--separate-git-dir=${elsewhere}`);
    // Too fresh for removeDeadLocks, which spares locks younger than ten minutes.
    writeFileSync(join(elsewhere, "index.lock"), "");
    return () => rmSync(join(elsewhere, "index.lock"));
  },
};

test.each(Object.keys(troubles))("%s damages nothing, and the history goes on afterwards", async (name) => {
  const vault = await openUsedVault();
  const endTrouble = troubles[name]!(vault);
  expect((await vault.write("c")).commitSha).toBeNull();
  // Git reports its own failure in a file each time.
  expect(readdirSync(vault.vaultDir, { recursive: true }).filter((name) => `${name}`.includes("crash"))).toEqual([]);
  endTrouble();
  // Commits "c" as well, whose own commit failed during the trouble.
  await vault.write("d");
  expect([vault.kept(), takeDamagedFiles()]).toEqual([[], []]);
  expect((await commitSubjects(vault.vaultDir)).slice(0, 3)).toEqual([
    "[wiki] create d",
    "[wiki] create c",
    "[wiki] create n/b",
  ]);
});

// Each makes isUsersOwn true by another way: a log line without "[wiki] ", a second branch, and an
// emptied log.
test.each([
  ["a commit", ["commit", "--quiet", "--allow-empty", "--message=mine"]],
  ["a branch", ["branch", "mine"]],
  ["what a shortened log no longer tells", ["reflog", "expire", "--expire=now", "--all"]],
])("a damaged repository in which the user has made %s stays as it is", async (_, work) => {
  const { vaultDir, write, git, objectOf, damage, kept } = await openUsedVault();
  git(...work);
  const newest = objectOf("HEAD");
  const content = readFileSync(join(vaultDir, ".git", newest));
  damage(newest, nothing);
  expect((await write("c")).commitSha).toBeNull();
  await write("d");
  expect(kept()).toEqual([]);
  expect(takeDamagedFiles()).toMatchObject([{ keptAt: join(vaultDir, ".git"), restored: "untouched" }]);

  // With the old bytes back, the next write also commits "c" and "d", which had to wait.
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
  // Without HEAD git sees no repository here. As there are no branches either, it doesn't count as
  // the user's, and mending just runs "init" again.
  rmSync(join(vaultDir, ".git/HEAD"));
  await write("c");
  expect([await commitSubjects(vaultDir), takeDamagedFiles()]).toEqual([["[wiki] create c"], []]);
});
