// Puts a user's folders in order after a run that was killed in the middle.
import { hash } from "node:crypto";
import { existsSync } from "node:fs";
import { readFile, rm, rmdir } from "node:fs/promises";
import { dirname, join } from "node:path";
import { setTimeout as delay } from "node:timers/promises";
import { writeFileAtomic } from "../../../core/storage/atomic-file.ts";
import { DEPLOYMENT_RECORD } from "../pages/deploy-texts.ts";
import { restoreLastBuild } from "../pages/last-build.ts";
import { removeHalfInstalled } from "../pages/node-project.ts";
import { WRANGLER_DEPLOY_TIMEOUT_MS } from "../wrangler/run-command.ts";
import type { NotedRun } from "./run-notes.ts";

/** On a busy machine a build outlives the killed application by some seconds. */
const outliveMs = 5_000;
const lookAgainMs = 500;

/** Returns the run without what is in order now. The rest is left for the next start. */
export async function clearLeftovers(run: NotedRun): Promise<NotedRun> {
  const { builder, installing, lastBuild, changedFiles = [], siteCopy, workingFolder, ...cleared } = run;
  const left: Partial<NotedRun> = {};
  // What can't be put in order keeps nothing else from it.
  async function clear(step: () => unknown, trace: Partial<NotedRun>): Promise<void> {
    try {
      await step();
    } catch (error) {
      console.warn(`[publishing] A leftover of "${run.name}" stays:`, error);
      Object.assign(left, trace, builder && { builder });
    }
  }
  if (builder) await buildEnded(builder);
  if (installing) await clear(() => removeHalfInstalled(installing), { installing });
  for (const file of changedFiles)
    await clear(() => restoreFile(file), { changedFiles: [...(left.changedFiles ?? []), file] });
  if (lastBuild)
    await clear(() => restoreLastBuild(lastBuild, builder ? WRANGLER_DEPLOY_TIMEOUT_MS : outliveMs), { lastBuild });
  if (siteCopy) await clear(() => rm(siteCopy, { recursive: true, force: true }), { siteCopy });
  if (workingFolder) await clear(() => removeWorkingFolder(workingFolder), { workingFolder });
  return { ...cleared, ...left };
}

/** It would write into what is restored. After its time limit, the id may be another program's. */
async function buildEnded({ pid, startedAt }: NonNullable<NotedRun["builder"]>): Promise<void> {
  while (isRunning(pid) && Date.now() < startedAt + WRANGLER_DEPLOY_TIMEOUT_MS)
    await delay(lookAgainMs, undefined, { ref: false });
}

function isRunning(pid: number): boolean {
  try {
    return process.kill(pid, 0);
  } catch {
    return false;
  }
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
