import { rmSync, statSync } from "node:fs";
import { join } from "node:path";
import { repositoryRootOf } from "../../core/programs/git.ts";

/**
 * Git refuses every change while its lock is there, and one that is killed leaves it for good. Only a lock from between the
 * action's start and the end of the last run is surely nobody's.
 */
export function removeLeftGitLock(workspacePath: string, startedAt: string): void {
  const root = workspacePath && repositoryRootOf(workspacePath);
  if (!root) return;
  const lock = join(root, ".git", "index.lock");
  const made = statSync(lock, { throwIfNoEntry: false })?.mtimeMs;
  const presentRunBegan = Date.now() - process.uptime() * 1000;
  if (made === undefined || made < Date.parse(startedAt) || made > presentRunBegan) return;
  rmSync(lock);
  console.warn(`The lock of a git that was killed has been removed: ${lock}`);
}
