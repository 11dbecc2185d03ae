/*
 * Checks which index.lock files removeLeftGitLocks deletes, and the patterns by which it
 * recognises a git. The first tests lay out repositories on disk, set the age of their locks and
 * pass their own answer to whether a git is alive, so the outcome doesn't depend on the programs
 * running on the machine. The last three feed plain text to namesGit, runsGit and mayHoldLock.
 */
import { existsSync, utimesSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { folderWith } from "../../test-folder.fixture.ts";
import { mayHoldLock, namesGit, removeLeftGitLocks, runsGit } from "./left-git-lock.ts";

const hoursAgo = (hours: number) => new Date(Date.now() - hours * 3_600_000);
const nobody = async () => false;

/**
 * The worktree "branch" and the submodule "main/lib" have a .git file instead of a folder. Its
 * gitdir line leads to the folder under main/.git where their own lock lies, apart from main's.
 */
const folder = () =>
  folderWith({
    "main/.git/index.lock": "",
    "main/.git/worktrees/branch/index.lock": "",
    "main/.git/worktrees/branch/commondir": "../..\n",
    "main/.git/modules/lib/index.lock": "",
    "main/lib/.git": "gitdir: ../.git/modules/lib\n",
    "branch/.git": "gitdir: ../main/.git/worktrees/branch\n",
    "my app/.git/index.lock": "",
    "my app/src/a.ts": "",
  });
const locks = {
  main: "main/.git/index.lock",
  linked: "main/.git/worktrees/branch/index.lock",
  submodule: "main/.git/modules/lib/index.lock",
  app: "my app/.git/index.lock",
};

/**
 * With an action that began two hours ago, an age of 1 falls between its start and that of this
 * process, 3 lies before both, and 0 after both.
 */
function lockedFolder(hours: number) {
  const root = folder();
  for (const lock of Object.values(locks)) utimesSync(join(root, lock), hoursAgo(hours), hoursAgo(hours));
  const left = () => Object.entries(locks).flatMap(([name, lock]) => (existsSync(join(root, lock)) ? name : []));
  return { root, left };
}

// The repository of the starting folder counts even if the command moves on, as with "cd lib". A
// variable may mean any folder directly below, so the loops reach main, branch and "my app", but
// not the submodule deeper down. Quoted text such as 'cd branch' leads nowhere.
test.each([
  ["git commit", "main", "main"],
  ["git commit", "branch", "linked"],
  ["cd lib && git commit", "main", "main submodule"],
  ["git -C ../branch commit", "main", "main linked"],
  ["cd 'my app/src'; git add .", ".", "app"],
  ['cd main && git add . && cd "../my app" && git add .', ".", "main app"],
  ["for one in *; do (cd $one && git add .); done", ".", "main linked app"],
  [`for one in *; do git -C "\${one}" add .; done`, ".", "main linked app"],
  ["git commit -m 'cd branch'", "main", "main"],
])("%s in %s leaves no lock of %s", async (command, start, gone) => {
  const { root, left } = lockedFolder(1);
  await removeLeftGitLocks(command, join(root, start), hoursAgo(2).toISOString(), nobody);
  expect(left()).toEqual(Object.keys(locks).filter((name) => !gone.split(" ").includes(name)));
});

test.each([
  ["from before the action", 3, nobody],
  ["from this run", 0, nobody],
  ["of a git that may live", 1, () => Promise.reject(new Error("Nobody can tell"))],
])("a lock %s stays", async (_, hours, isGitAlive) => {
  const { root, left } = lockedFolder(hours);
  // The last case rejects, as the question about a living git does when it has no answer. The lock
  // must outlast that error, so the error itself is ignored.
  await removeLeftGitLocks("git add .", join(root, "main"), hoursAgo(2).toISOString(), isGitAlive).catch(() => {});
  expect(left()).toContain("main");
});

test("a lock waits for the end of a living git, and stays if that one has made it anew", async () => {
  const { root, left } = lockedFolder(1);
  const answers = [true, true, false];
  const remove = () =>
    removeLeftGitLocks("git add .", join(root, "main"), hoursAgo(2).toISOString(), async () => {
      // Just before the answer that no git lives, the lock is written again. Its new modification
      // time differs from the one found at first, so it stays.
      if (answers.length === 1) writeFileSync(join(root, locks.main), "another");
      return answers.shift() ?? false;
    });
  await remove();
  expect(left()).toContain("main");
  utimesSync(join(root, locks.main), hoursAgo(1), hoursAgo(1));
  // The answers are used up by now, so this call hears at once that no git lives.
  await remove();
  expect(left()).not.toContain("main");
});

test("a living git is found in what each system lists", () => {
  const alive = [
    "sh\ngit\n",
    "/sbin/launchd\n/Library/Developer/usr/bin/git\n",
    '"a.exe","1"\r\n"git.exe","8","Console"\r\n',
  ];
  // A git that has ended but is still listed doesn't count, nor does a longer name that begins
  // with git, nor "git" in a later column.
  const none = [
    "sh\ngit <defunct>\n(git)\n",
    "/Applications/GitKraken\ngitea\n",
    '"github.exe","1"\r\n"a.exe","8","git"\r\n',
  ];
  expect([...alive, ...none].map(namesGit)).toEqual([true, true, true, false, false, false]);
});

test("only a command that starts git counts as one that may have left its lock", () => {
  // A line break after git ends its name as a space does. In the others a letter or a dot stands
  // before it.
  const git = ["git commit -m x", "cd a && git add .", '"C:\\Git\\bin\\git.exe" add .', "/usr/bin/git\nls"];
  const others = ["echo x; sleep 40", "npm install digit", "cat .git/config", "ls .git"];
  expect([...git, ...others].map(runsGit)).toEqual([true, true, true, true, false, false, false, false]);
});

test("a git that lives on without changing an index keeps no lock", () => {
  const harmless = [
    "git fsmonitor--daemon run --detach",
    "/usr/lib/git-core/git-credential-cache--daemon /a",
    "git log",
  ];
  // Only the subcommand right after the first git decides, so "log" or "show" further on changes
  // nothing. Whatever isn't recognised, even an empty line, counts as a possible owner.
  const others = ["git commit -m git log", "git", "/A b/git commit", "git stash show", "git-commit log", ""];
  expect([...harmless, ...others].filter(mayHoldLock)).toEqual(others);
});
