// Puts a user's folders in order after a run that was killed in the middle.
import { hash } from "node:crypto";
import { existsSync } from "node:fs";
import { readFile, rm, rmdir } from "node:fs/promises";
import { dirname, join } from "node:path";
import { writeFileAtomic } from "../../../core/storage/atomic-file.ts";
import { DEPLOYMENT_RECORD } from "../pages/deploy-texts.ts";
import { restoreLastBuild } from "../pages/last-build.ts";
import { removeHalfInstalled } from "../pages/node-project.ts";
import type { NotedRun } from "./run-notes.ts";

const traces = ["installing", "lastBuild", "changedFiles", "siteCopy", "workingFolder"] as const;

/** Returns the run without what is in order now. */
export async function clearLeftovers(run: NotedRun): Promise<NotedRun> {
  const { installing, lastBuild, changedFiles = [], siteCopy, workingFolder } = run;
  const steps: (() => unknown)[] = [
    () => installing && removeHalfInstalled(installing),
    ...changedFiles.map((file) => () => restoreFile(file)),
    () => lastBuild && restoreLastBuild(lastBuild),
    () => siteCopy && rm(siteCopy, { recursive: true, force: true }),
    () => workingFolder && removeWorkingFolder(workingFolder),
  ];
  // What can't be put in order keeps nothing else from it.
  for (const step of steps) {
    try {
      await step();
    } catch (error) {
      console.warn(`[publishing] A leftover of "${run.name}" stays:`, error);
    }
  }
  return Object.fromEntries(
    Object.entries(run).filter(([name]) => !traces.some((trace) => trace === name)),
  ) as NotedRun;
}

/** What somebody has changed since is theirs. */
async function restoreFile({ path, original, digest }: NonNullable<NotedRun["changedFiles"]>[number]): Promise<void> {
  const present = await readFile(path).catch(() => null);
  if (!present || hash("sha256", present) !== digest) return;
  if (original === null) await rm(path);
  else await writeFileAtomic(path, Buffer.from(original, "base64"));
}

/** Of a deploy that ended, its record stays. */
async function removeWorkingFolder(folder: string): Promise<void> {
  if (existsSync(join(folder, DEPLOYMENT_RECORD))) return;
  await rm(folder, { recursive: true, force: true });
  // Goes only if it is empty.
  await rmdir(dirname(folder)).catch(() => {});
}
