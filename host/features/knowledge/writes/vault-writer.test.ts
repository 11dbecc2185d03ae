/*
 * Exercises the vault's writer against real git repositories in test folders, and the append and
 * id functions directly. Most cases propose a write, confirm it, then compare three things: the
 * file on disk, the backup, and the commit subjects, newest first. Several bring git into a state
 * in which it can't commit, write during it, end that state, and let one more write show which of
 * the missed changes are committed late. The order of steps within such a case is therefore what
 * it tests.
 */
import { execFileSync } from "node:child_process";
import { readdirSync, readFileSync, renameSync, rmSync, symlinkSync, utimesSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test, vi } from "vitest";
import type { Language } from "../../../../shared/preferences/desktop-preferences.ts";
import { createTestFolder } from "../../../test-folder.fixture.ts";
import { sanitizeArticleId } from "../vault/article-id.ts";
import { commitSubjects, openVault, writeFiles } from "../vault.fixture.ts";
import { buildAppendWriteContent } from "./append-content.ts";

const read = (path: string | null) => readFileSync(path!, "utf8");

// The outer repository would be found by a git that merely searches upwards from the vault, so its
// empty history at the end shows that the vault has its own. Writing "two" again changes nothing
// and yields no commit, and neither does deleting the draft, which git never had.
test("each change is one commit of its own paths, with a backup, and never in a checkout around the vault", async () => {
  const checkout = createTestFolder();
  execFileSync("git", ["init", "--quiet", checkout]);
  const vaultDir = writeFiles(join(checkout, "vault"), { "draft.md": "not ours" });
  const { base } = openVault({}, { vaultDir });
  // Git reads square brackets in a path as a pattern, so this id also checks that paths are taken
  // literally.
  const write = async (text: string) => base.confirmWrite((await base.proposeWrite("笔记/[a]", text)).proposalId);

  expect(read((await write("one")).backupPath)).toBe("");
  expect(read((await write("two")).backupPath)).toBe("one");
  expect((await write("two")).commitSha).toBeNull();
  expect(read((await base.deleteArticle("笔记/[a]")).backupPath)).toBe("two");
  expect(await base.deleteArticle("draft")).toMatchObject({ existed: true, commitSha: null });
  expect(await base.deleteArticle("draft")).toMatchObject({ existed: false, backupPath: null });
  expect((await base.createStarterTemplates()).created).toHaveLength(3);
  expect(await base.createStarterTemplates()).toMatchObject({ created: [], commitSha: null });

  expect(await commitSubjects(vaultDir)).toEqual([
    "[wiki] create starter templates",
    "[wiki] delete 笔记/[a]",
    "[wiki] update 笔记/[a]",
    "[wiki] create 笔记/[a]",
  ]);
  expect(await commitSubjects(checkout)).toEqual([]);
});

test("an article whose name Windows can't store is changed and deleted under that name", {
  tags: "posix",
}, async () => {
  // These files exist already, so their ids must be kept as they stand. Cleaning them would lead
  // to other paths, and the change or deletion would miss the file.
  const { base, vaultDir } = openVault({ "n/Why?.md": "one", "Con.md": "", "outside.txt": "" });
  await base.confirmWrite((await base.proposeWrite("n/Why?", "two")).proposalId);
  expect(read(join(vaultDir, "n/Why?.md"))).toBe("two");
  expect(await base.deleteArticle("n/Why?")).toMatchObject({ articleId: "n/Why?", existed: true });
  expect(await base.deleteArticle("Con")).toMatchObject({ existed: true });
  // No such file exists, so the new id is made storable. In the next one the ".." segments are
  // dropped rather than followed, which leaves the article in "n".
  expect((await base.proposeWrite("New?", "x")).articleId).toBe("New-");
  expect((await base.proposeWrite("n/../../Why?", "x")).articleId).toBe("n/Why-");
});

test("writes that are confirmed together get a commit each, and leave out what the user has staged", async () => {
  const { base, vaultDir } = openVault({ "mine.md": "staged" });
  const git = (...args: string[]) => execFileSync("git", args, { cwd: vaultDir, encoding: "utf8" });
  await base.createStarterTemplates();
  // Staged only after the templates' commit, when there is a repository to stage in. A commit that
  // took the whole index would carry this file along, and the log below would name it.
  git("add", "mine.md");
  const proposals = [await base.proposeWrite("a b", "one"), await base.proposeWrite("c", "two")];
  await base.confirmWrites(async (confirm) => {
    for (const { proposalId } of proposals) await confirm(proposalId);
  });
  expect(git("log", "-2", "--format=%s", "--name-only")).toBe("[wiki] create c\n\nc.md\n[wiki] create a b\n\na b.md\n");
  expect(git("status", "--short", "--untracked-files=no")).toBe("A  mine.md\n");
});

test("an append lands on the article as it is at confirmation; an edited one is refused and stays pending", async () => {
  const { base } = openVault();
  const propose = (text: string) => base.proposeWrite("20_Decisions/log", text, { mode: "append", title: "a: b" });
  // All three are computed from the missing article. The second confirmation finds "- first"
  // there, so its digest no longer matches and the append is computed anew over the present text.
  // The third brings an edited text, which can't be recomputed, and is refused.
  const [first, second, edited] = [await propose("first"), await propose("second"), await propose("third")];
  const [, { backupPath }] = await Promise.all([
    base.confirmWrite(first.proposalId),
    base.confirmWrite(second.proposalId),
  ]);

  // The heading comes from the defaults of the folder, as the proposal names none. The colon in
  // the title checks that the front matter gives it back whole.
  expect(await base.readArticle("20_Decisions/log")).toMatchObject({
    title: "a: b",
    body: "# a: b\n\n## 决定\n- first\n- second\n",
  });
  expect(read(backupPath)).toContain("- first");
  await expect(base.confirmWrite(edited.proposalId, "mine")).rejects.toThrow("has changed since");
  expect(base.getPendingWrite(edited.proposalId)).not.toBeNull();
  await expect(base.confirmWrite(first.proposalId)).rejects.toThrow("Unknown knowledge-base write proposal");
});

test("what is written while another git holds the vault counts as written, and the next commit takes along what it can", async () => {
  vi.spyOn(console, "warn").mockImplementation(() => {});
  const { base, vaultDir } = openVault();
  await base.createStarterTemplates();
  // Git refuses to change its index while this file exists. It is fresh here, unlike the old locks
  // in a later test, so it must be respected.
  writeFiles(vaultDir, { ".git/index.lock": "" });
  const write = async (id: string) => base.confirmWrite((await base.proposeWrite(id, "new")).proposalId);
  expect(await write("a")).toMatchObject({ articleId: "a", commitSha: null });
  await write("later a folder");
  rmSync(join(vaultDir, "later a folder.md"));
  // A folder now stands where the missed article was. The next commit has to leave that path out
  // and still take "a" along, before "b" and under its own message.
  writeFiles(vaultDir, { "later a folder.md/x": "" });
  rmSync(join(vaultDir, ".git/index.lock"));
  await write("b");
  expect(await commitSubjects(vaultDir)).toEqual([
    "[wiki] create b",
    "[wiki] create a",
    "[wiki] create starter templates",
  ]);
});

test("what is written while git is missing is committed once it is there", async () => {
  vi.spyOn(console, "warn").mockImplementation(() => {});
  const { base, vaultDir } = openVault();
  const write = async (id: string) => base.confirmWrite((await base.proposeWrite(id, "new")).proposalId);
  // No git program lies in the vault, so starting one fails. The article is written all the same
  // and waits for the next commit.
  vi.stubEnv("PATH", vaultDir);
  await write("a");
  vi.unstubAllEnvs();
  await write("b");
  expect(await commitSubjects(vaultDir)).toEqual(["[wiki] create b", "[wiki] create a"]);
});

test("an article that git doesn't take at first comes into the history with a later commit", {
  tags: "posix",
}, async () => {
  vi.spyOn(console, "warn").mockImplementation(() => {});
  const { base, vaultDir } = openVault({ ".away/x": "" });
  const write = async (id: string) => base.confirmWrite((await base.proposeWrite(id, "new")).proposalId);
  // Git takes no path that leads through a symbolic link, so the first commit of "linked/a" is
  // refused although the file is written.
  symlinkSync(".away", join(vaultDir, "linked"));
  await write("linked/a");
  rmSync(join(vaultDir, "linked"));
  // The link gives way to the real folder, with the very file that was written. It still counts as
  // unchanged since it was saved, so the commit of "b" takes it along.
  renameSync(join(vaultDir, ".away"), join(vaultDir, "linked"));
  await write("b");
  expect(await commitSubjects(vaultDir)).toEqual(["[wiki] create b", "[wiki] create linked/a"]);
});

test.each([
  ["the vault", []],
  ["another folder, as a submodule's does", ["--separate-git-dir=.elsewhere"]],
])(
  "a rebase in a repository that lies in %s gets no commit of ours, and costs nothing that was saved",
  async (_, where) => {
    vi.spyOn(console, "warn").mockImplementation(() => {});
    const { base, vaultDir } = openVault();
    const write = async (id: string, text: string) => base.confirmWrite((await base.proposeWrite(id, text)).proposalId);
    const git = (...args: string[]) => execFileSync("git", ["-C", vaultDir, ...args], { stdio: "pipe" });
    git("init", "--quiet", ...where);
    await write("a", "old");
    await write("b", "old");
    // The command "false" fails after the last commit is replayed, which stops the rebase with no
    // branch checked out.
    const rebase = () => git("-c", "user.name=me", "-c", "user.email=me", "rebase", "--exec", "false", "HEAD~1");
    expect(rebase).toThrow("false");
    await write("a", "thrown away in the rebase");
    // Puts "old" back on the disk, so the copy in the backups is the only one left of the text
    // before. The next write must move that copy aside instead of replacing it.
    git("checkout", "--", "a.md");
    await write("a", "saved in the rebase");
    await write("new", "saved too");
    git("rebase", "--abort");
    expect(rebase).toThrow("false");
    await write("a", "saved in the next rebase");
    git("rebase", "--abort");
    // Otherwise it could throw away the backups too.
    expect(git("status", "--short").toString()).not.toContain(".backups");
    // Aborting resets "a.md", which git tracks, but leaves "new.md", which it has never had. The
    // lost texts of "a" must therefore be among the backups.
    expect([read(join(vaultDir, "a.md")), read(join(vaultDir, "new.md"))]).toEqual(["old", "saved too"]);
    const backups = readdirSync(join(vaultDir, ".backups")).map((name) => read(join(vaultDir, ".backups", name)));
    expect(backups).toEqual(
      expect.arrayContaining(["thrown away in the rebase", "saved in the rebase", "saved in the next rebase"]),
    );
    // Back on the branch, this commit takes "new" along. It leaves out "a", whose file is no
    // longer the one that was saved.
    await write("c", "new");
    expect((await commitSubjects(vaultDir)).slice(0, 3)).toEqual([
      "[wiki] create c",
      "[wiki] create new",
      "[wiki] create b",
    ]);
  },
);

test("what is saved in an unfinished merge leaves its conflicts alone, and is committed after it", async () => {
  vi.spyOn(console, "warn").mockImplementation(() => {});
  const { base, vaultDir } = openVault();
  const write = async (id: string, text: string) => base.confirmWrite((await base.proposeWrite(id, text)).proposalId);
  const me = ["-c", "user.name=me", "-c", "user.email=me"];
  const git = (...args: string[]) =>
    execFileSync("git", ["-C", vaultDir, ...me, ...args], { stdio: "pipe" }).toString();
  await write("a", "old");
  git("checkout", "--quiet", "-b", "other");
  await write("a", "theirs");
  git("checkout", "--quiet", "-");
  await write("a", "ours");
  expect(() => git("merge", "other")).toThrow("merge");
  // Saving must not mark the conflict as settled, so the status below still shows "UU" for the
  // article, and "b" stays untracked.
  await write("a", "settled by hand");
  await write("b", "new");
  expect(git("status", "--short")).toBe("UU a.md\n?? b.md\n");
  git("merge", "--abort");
  // The file differs from what was saved in the merge, so it is the user's own work. The next
  // commit takes "b" along and leaves this edit unstaged, as " M" shows.
  writeFileSync(join(vaultDir, "a.md"), "half of the user's own edit");
  await write("c", "new");
  expect(git("status", "--short")).toBe(" M a.md\n");
  expect((await commitSubjects(vaultDir)).slice(0, 2)).toEqual(["[wiki] create c", "[wiki] create b"]);
});

test("the locks of a git that was killed in a commit don't bar the vault for ever", async () => {
  const { base, vaultDir } = openVault();
  await base.createStarterTemplates();
  // The slash in the branch name puts the lock of its ref into a subfolder, which the removal of
  // old locks has to reach as well.
  execFileSync("git", ["-C", vaultDir, "branch", "--move", "notes/mine"]);
  for (const name of ["index", "HEAD", "refs/heads/notes/mine"]) {
    const lock = join(vaultDir, ".git", `${name}.lock`);
    writeFileSync(lock, "");
    // Dates the lock to 1970, so that it is far too old to belong to a git still at work.
    utimesSync(lock, 0, 0);
  }
  await base.confirmWrite((await base.proposeWrite("a", "new")).proposalId);
  expect(await commitSubjects(vaultDir)).toHaveLength(2);
});

// In turn: a subsection stays within its section; of two equal headings the first is used, and
// line ends become plain; a missing heading is added at the end; a line already there isn't
// repeated; "- newer" doesn't count as "- new".
test.each([
  ["## A\nx\n### B\ny\n\n## C\nz", "## A\nx\n### B\ny\n- new\n\n## C\nz\n"],
  ["## A\r\nx\r\n## A\r\ny", "## A\nx\n- new\n\n## A\ny\n"],
  ["# T\r\nx\r\n", "# T\r\nx\n\n## A\n- new\n"],
  ["## C\r\n- new", "## C\r\n- new\n"],
  ["## A\n- newer", "## A\n- newer\n- new\n"],
])("appending under a heading of %j", (old, expected) => {
  expect(buildAppendWriteContent("a", old, "new", { heading: "A" })).toBe(expected);
});

test("a remembered fact goes under the heading of the template, whichever language both are in", async () => {
  let language: Language = "en-US";
  // The language is passed as a function, so a later assignment to the variable takes effect in
  // the same vault.
  const { base, vaultDir } = openVault({}, { language: () => language });
  await base.createStarterTemplates();
  language = "zh-CN";
  const remember = async (articleId: string) => {
    const write = await base.proposeWrite(articleId, "new", { mode: "append", heading: "决定" });
    await base.confirmWrite(write.proposalId);
    return readFileSync(join(vaultDir, `${articleId}.md`), "utf8");
  };
  // The article was made in English, so "决定" is matched to its "## Decisions" although the
  // language is Chinese by now. Only the new articles below follow the current language.
  const decisions = await remember("20_Decisions/03-recent-decisions");
  expect(decisions).toMatch(/^---\nname: Recent decisions\n.*\n## Decisions\n- new\n$/s);
  expect(await remember("20_Decisions/other")).toContain("## 决定\n- new");
  language = "en-US";
  expect(await remember("20_Decisions/third")).toContain("## Decisions\n- new");
});

test("an id can't leave the vault or enter its hidden folders, and every system can store it", () => {
  const ids = ["../../etc/passwd", "..\\.git\\config.md", "/a//b: c?. ", "40_AgentRuns/20261221T180501Z-agent-run"];
  // Both kinds of slash separate segments, and empty or dotted ones fall away. Signs that Windows
  // forbids become "-", and a dot or space at the end goes. The last id is fine already and must
  // come back unchanged.
  expect(ids.map(sanitizeArticleId)).toEqual(["etc/passwd", "git/config", "a/b- c-", ids[3]]);
  // Windows reserves these names in any case and with any extension, so each such segment gets an
  // underscore. "console" merely begins like one.
  expect(["Con", "aux.md", "nul/lpt1.draft", "console"].map(sanitizeArticleId)).toEqual([
    ...["_Con", "_aux", "_nul/_lpt1.draft", "console"],
  ]);
  // No segment is left of this id, so there is no file it could name.
  expect(() => sanitizeArticleId("../.")).toThrow("Invalid");
});
