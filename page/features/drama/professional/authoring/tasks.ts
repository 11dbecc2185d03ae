// The AI's work as the canvas shows it: the host's records, and over them the requests of this canvas.
import type { DramaAuthoringTask } from "../../../../../shared/drama/authoring-records.ts";

/** A request of this canvas. The host makes a record of its own for it, with another id. */
export interface AuthoringRequest extends DramaAuthoringTask {
  /** Absent until there is a project. */
  projectId?: string;
}

type Work = Pick<DramaAuthoringTask, "kind" | "episodeId" | "targetId">;

const keyOf = ({ kind, episodeId, targetId }: Work) => JSON.stringify([kind, episodeId, targetId ?? null]);

export const isSameWork = (a: Work, b: Work): boolean =>
  a.kind === b.kind && a.episodeId === b.episodeId && a.targetId === b.targetId;

/** One task for each piece of work: the newest record, or the request that covers it. */
export function mergedTasks(
  stored: readonly DramaAuthoringTask[] = [],
  requests: readonly AuthoringRequest[] = [],
): DramaAuthoringTask[] {
  const tasks = new Map<string, DramaAuthoringTask>();
  for (const task of [...stored, ...requests]) tasks.set(keyOf(task), task);
  return [...tasks.values()];
}

/** Returns true if the host's records tell as much as the request does. */
export function isCovered(request: AuthoringRequest, stored: readonly DramaAuthoringTask[] = []): boolean {
  const newest = stored.findLast((task) => isSameWork(task, request));
  if (!newest || request.status === "running") return false;
  return newest.status === "running" ? request.status === "succeeded" : newest.createdAt >= request.createdAt;
}

/** What runs or failed, and then the one success that is the newest. */
export function listedTasks(tasks: readonly DramaAuthoringTask[]): DramaAuthoringTask[] {
  const hasSucceeded = ({ status }: DramaAuthoringTask) => status === "succeeded";
  const newest = tasks.filter(hasSucceeded).sort((a, b) => (a.updatedAt < b.updatedAt ? 1 : -1))[0];
  return [...tasks.filter((task) => !hasSucceeded(task)), ...(newest ? [newest] : [])];
}
