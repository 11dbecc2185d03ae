import { rmSync, statSync } from "node:fs";
import { join } from "node:path";
import { setTimeout as wait } from "node:timers/promises";
import { hostPlatform } from "../../core/platform.ts";
import { repositoryRootOf } from "../../core/programs/git.ts";
import { runProgram } from "../../core/programs/run-program.ts";
import { settingsFoldersOf } from "../commands/own-history.ts";

const LISTING_TIMEOUT_MS = 10_000;
/** A git that only looks, such as an editor's, is soon gone. */
const LOOKS = 5;
const BETWEEN_LOOKS_MS = 1000;

/** False also for a git that a script starts, whose lock then stays. */
export const runsGit = (command: string): boolean => /(?:^|[\s;&|(`'"/\\])git(?:\.exe)?(?=[\s"']|$)/i.test(command);

/**
 * Git refuses every change while its lock is there, and one that is killed leaves it for good. A lock is surely nobody's
 * when it was made between the action's start and the end of the last run, and no git is alive that could own it.
 */
export async function removeLeftGitLock(
  workspacePath: string,
  startedAt: string,
  isGitAlive: () => Promise<boolean> = askSystemForGit,
): Promise<void> {
  const root = workspacePath && repositoryRootOf(workspacePath);
  if (!root) return;
  const lock = join(settingsFoldersOf(root)[0]!, "index.lock");
  const found = statSync(lock, { throwIfNoEntry: false });
  const presentRunBegan = Date.now() - process.uptime() * 1000;
  if (!found || found.mtimeMs < Date.parse(startedAt) || found.mtimeMs > presentRunBegan) return;
  for (let looks = 1; await isGitAlive(); looks += 1) {
    if (looks === LOOKS) return console.warn(`A git is running, so this lock stays: ${lock}`);
    await wait(BETWEEN_LOOKS_MS, undefined, { ref: false });
  }
  // Another git may have made its own meanwhile.
  const present = statSync(lock, { throwIfNoEntry: false });
  if (present?.ino !== found.ino || present.mtimeMs !== found.mtimeMs) return;
  rmSync(lock);
  console.warn(`The lock of a git that was killed has been removed: ${lock}`);
}

/** Throws when the system doesn't tell. */
async function askSystemForGit(): Promise<boolean> {
  const [program, args] =
    hostPlatform() === "win32" ? ["tasklist.exe", ["/FO", "CSV", "/NH"]] : ["ps", ["-A", "-o", "comm="]];
  const { stdout, exitCode } = await runProgram(program, args, { timeoutMs: LISTING_TIMEOUT_MS });
  if (exitCode !== 0 || !stdout.trim()) throw new Error("The running programs can't be listed.");
  return namesGit(stdout);
}

/** Reads a list of programs, one a line: names or paths, or on Windows the name in quotes before other columns. */
export const namesGit = (programs: string): boolean => /^(?:"|.*\/)?git(?:-[\w-]+)?(?:\.exe".*)?\s*$/im.test(programs);
