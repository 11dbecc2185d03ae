import { rmSync, statSync } from "node:fs";
import { homedir } from "node:os";
import { join } from "node:path";
import { setTimeout as wait } from "node:timers/promises";
import { hostPlatform } from "../../core/platform.ts";
import { repositoryRootOf } from "../../core/programs/git.ts";
import { runProgram } from "../../core/programs/run-program.ts";
import { settingsFoldersOf } from "../commands/own-history.ts";
import { foldersOfCommand } from "../commands/reached-paths.ts";

const LISTING_TIMEOUT_MS = 10_000;
/** A git that only looks, such as an editor's, is soon gone. Another may wait for its user. */
const FIRST_PAUSE_MS = 250;
const LONGEST_PAUSE_MS = 60_000;

/** False also for a git that a script starts, whose lock then stays. */
export const runsGit = (command: string): boolean => /(?:^|[\s;&|(`'"/\\])git(?:\.exe)?(?=[\s"']|$)/i.test(command);

/** Of the repository in which a command has started, and of those that it may have entered. */
export async function removeLeftGitLocks(
  command: string,
  folder: string,
  startedAt: string,
  isGitAlive: () => Promise<boolean> = askSystemForGit,
): Promise<void> {
  await Promise.all(repositoriesOf(command, folder).map((root) => removeLeftLock(root, startedAt, isGitAlive)));
}

function repositoriesOf(command: string, folder: string): string[] {
  // Only the shell knows where "cd $folder" leads, so that is any folder.
  const text = command.replace(/\$(?!\{?(?:HOME|PWD)\b)(?:\w+|\{\w+\})/g, "*");
  const { folders } = foldersOfCommand(text, { folder, homePath: homedir(), platform: hostPlatform() });
  return [...new Set(folders.flatMap((path) => repositoryRootOf(path) ?? []))];
}

/**
 * Git refuses every change while its lock is there, and one that is killed leaves it for good. A lock is surely nobody's
 * when it was made between the action's start and the end of the last run, and no git is alive that could own it.
 */
async function removeLeftLock(root: string, startedAt: string, isGitAlive: () => Promise<boolean>): Promise<void> {
  const lock = join(settingsFoldersOf(root)[0]!, "index.lock");
  const found = statSync(lock, { throwIfNoEntry: false });
  const presentRunBegan = Date.now() - process.uptime() * 1000;
  if (!found || found.mtimeMs < Date.parse(startedAt) || found.mtimeMs > presentRunBegan) return;
  for (let pause = FIRST_PAUSE_MS; await isGitAlive(); pause = Math.min(2 * pause, LONGEST_PAUSE_MS)) {
    await wait(pause, undefined, { ref: false });
  }
  // Another git may have made its own meanwhile.
  const present = statSync(lock, { throwIfNoEntry: false });
  if (present?.ino !== found.ino || present.mtimeMs !== found.mtimeMs) return;
  rmSync(lock);
  console.warn(`The lock of a git that was killed has been removed: ${lock}`);
}

/** Throws when the system doesn't tell. */
async function askSystemForGit(): Promise<boolean> {
  if (hostPlatform() === "win32") return namesGit(await listed("tasklist.exe", "/FO", "CSV", "/NH"));
  const programs = await listed("ps", "-A", "-o", "pid=", "-o", "comm=");
  const gits = [...programs.matchAll(/^ *(\d+) +(.*)$/gm)].filter(([, , name]) => namesGit(name!));
  if (gits.length === 0) return false;
  const { stdout } = await runProgram("ps", ["-o", "args=", "-p", gits.map(([, id]) => id).join()], {
    timeoutMs: LISTING_TIMEOUT_MS,
  });
  return stdout.trim().split("\n").some(mayHoldLock);
}

async function listed(program: string, ...args: string[]): Promise<string> {
  const { stdout, exitCode } = await runProgram(program, args, { timeoutMs: LISTING_TIMEOUT_MS });
  if (exitCode !== 0 || !stdout.trim()) throw new Error("The running programs can't be listed.");
  return stdout;
}

/** Reads a list of programs, one a line: names or paths, or on Windows the name in quotes before other columns. */
export const namesGit = (programs: string): boolean => /^(?:"|.*\/)?git(?:-[\w-]+)?(?:\.exe".*)?\s*$/im.test(programs);

/** Takes the command line of a git. Some live on for hours, and never change an index. */
export const mayHoldLock = (commandLine: string): boolean =>
  !/^\S*git[ -](?:fsmonitor--daemon|credential-[\w-]+|daemon|cat-file|log|show)(?: |$)/.test(commandLine);
