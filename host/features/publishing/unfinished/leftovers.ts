// Puts a user's folders in order after a run that was killed in the middle.
import { hash } from "node:crypto";
import { existsSync } from "node:fs";
import { readFile, rm, rmdir } from "node:fs/promises";
import { dirname, join } from "node:path";
import { setTimeout as delay } from "node:timers/promises";
import { isProcessRunning } from "../../../core/programs/process-tree.ts";
import { replaceSourceFile, requireProject } from "../html-studio/source-file.ts";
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
  const project = projectOfRun(run);
  // What can't be put in order keeps nothing else from it.
  async function clear(step: () => unknown, trace: Partial<NotedRun>): Promise<void> {
    try {
      await step();
    } catch (error) {
      console.warn(`[publishing] A leftover of "${run.name}" stays:`, error);
      Object.assign(left, trace);
    }
  }
  function clearInProject(step: () => unknown, trace: Partial<NotedRun>): Promise<void> {
    const whereItWas = () => {
      if (project) requireProject(project);
      return step();
    };
    return clear(whereItWas, trace);
  }
  // What was written after a build that ended unseen may be the user's.
  const outlivedMs = builder && (await hasOutlived(builder)) ? WRANGLER_DEPLOY_TIMEOUT_MS : outliveMs;
  if (installing) await clearInProject(() => removeHalfInstalled(installing), { installing });
  for (const file of changedFiles)
    await clearInProject(() => restoreFile(file), { changedFiles: [...(left.changedFiles ?? []), file] });
  if (lastBuild) await clearInProject(() => restoreLastBuild(lastBuild, outlivedMs), { lastBuild });
  if (siteCopy) await clear(() => rm(siteCopy, { recursive: true, force: true }), { siteCopy });
  if (workingFolder) await clear(() => removeWorkingFolder(workingFolder), { workingFolder });
  return { ...cleared, ...left };
}

/** The folder in which the run has changed something. */
export function projectOfRun({ source, lastBuild, installing, changedFiles }: NotedRun): string | undefined {
  const inProject = lastBuild?.folder ?? installing ?? changedFiles?.[0]?.path;
  return source?.sourcePath ?? (inProject && dirname(inProject));
}

/**
 * Waits for the end of a build that goes on without the application, since it would write into what is restored. After its
 * time limit, the id may be another program's.
 */
async function hasOutlived({ pid, startedAt }: NonNullable<NotedRun["builder"]>): Promise<boolean> {
  const isBuilding = () => isProcessRunning(pid) && Date.now() < startedAt + WRANGLER_DEPLOY_TIMEOUT_MS;
  if (!isBuilding()) return false;
  while (isBuilding()) await delay(lookAgainMs, undefined, { ref: false });
  return true;
}

/** What somebody has changed since is theirs. */
async function restoreFile({ path, original, digest }: NonNullable<NotedRun["changedFiles"]>[number]): Promise<void> {
  const present = await readFile(path).catch(() => null);
  if (!present || hash("sha256", present) !== digest) return;
  if (original === null) await rm(path);
  else replaceSourceFile(path, Buffer.from(original, "base64"));
}

/** Of a deploy that ended, its record stays. */
async function removeWorkingFolder(folder: string): Promise<void> {
  if (existsSync(join(folder, DEPLOYMENT_RECORD))) return;
  await rm(folder, { recursive: true, force: true });
  // Goes only if it is empty.
  await rmdir(dirname(folder)).catch(() => {});
}
