import { existsSync, utimesSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { folderWith } from "../../test-host.fixture.ts";
import { namesGit, removeLeftGitLock, runsGit } from "./left-git-lock.ts";

const hoursAgo = (hours: number) => new Date(Date.now() - hours * 3_600_000);
const nobody = async () => false;

/** A repository and a linked worktree of it, each with a lock. */
function lockedFolders() {
  const folder = folderWith({
    "main/.git/index.lock": "",
    "main/.git/worktrees/branch/index.lock": "",
    "main/.git/worktrees/branch/commondir": "../..\n",
  });
  const linked = join(folder, "main/.git/worktrees/branch");
  folderWith({ "branch/.git": `gitdir: ${linked}\n` }, folder);
  return [
    { workspace: join(folder, "main"), lock: join(folder, "main/.git/index.lock") },
    { workspace: join(folder, "branch"), lock: join(linked, "index.lock") },
  ];
}

test.each([
  ["from the action's time goes", 1, nobody, false],
  ["from before the action stays", 3, nobody, true],
  ["from this run stays", 0, nobody, true],
  ["of a git that may live stays", 1, () => Promise.reject(new Error("Nobody can tell")), true],
])("a lock %s, also that of a linked worktree", async (_, hours, isGitAlive, remains) => {
  for (const { workspace, lock } of lockedFolders()) {
    utimesSync(lock, hoursAgo(hours), hoursAgo(hours));
    await removeLeftGitLock(workspace, hoursAgo(2).toISOString(), isGitAlive).catch(() => {});
    expect(existsSync(lock)).toBe(remains);
  }
});

test("a lock that another git made while the system was asked stays", async () => {
  const [{ workspace, lock }] = lockedFolders() as [{ workspace: string; lock: string }];
  utimesSync(lock, hoursAgo(1), hoursAgo(1));
  const replaced = async () => {
    writeFileSync(lock, "another");
    return false;
  };
  await removeLeftGitLock(workspace, hoursAgo(2).toISOString(), replaced);
  expect(existsSync(lock)).toBe(true);
});

test("a living git is found in what each system lists", () => {
  const alive = [
    "sh\ngit\n",
    "/sbin/launchd\n/Library/Developer/usr/bin/git\n",
    '"a.exe","1"\r\n"git.exe","8","Console"\r\n',
  ];
  const none = [
    "sh\ngit <defunct>\n(git)\n",
    "/Applications/GitKraken\ngitea\n",
    '"github.exe","1"\r\n"a.exe","8","git"\r\n',
  ];
  expect([...alive, ...none].map(namesGit)).toEqual([true, true, true, false, false, false]);
});

test("only a command that starts git counts as one that may have left its lock", () => {
  const git = ["git commit -m x", "cd a && git add .", '"C:\\Git\\bin\\git.exe" add .', "/usr/bin/git\nls"];
  const others = ["echo x; sleep 40", "npm install digit", "cat .git/config", "ls .git"];
  expect([...git, ...others].map(runsGit)).toEqual([true, true, true, true, false, false, false, false]);
});
