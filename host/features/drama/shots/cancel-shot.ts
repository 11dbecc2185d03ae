/*
 * Cancels video jobs in the drama queue: those of one shot, those that a caller's test picks, or
 * those of a project that were added after a given moment. The first and the last are special
 * cases of the second, which passes over jobs that are no longer under way.
 */
import { type DramaGenerationJob, isDramaGenerationUnderWay } from "../../../../shared/drama/generation-records.ts";
import type { DramaProjectDocument } from "../../../../shared/drama/project-records.ts";
import type { InDramaProject } from "../../../../shared/drama/requests.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import { dramaProject } from "../projects/find-project.ts";
import { endOpenVideoLog } from "./end-video-log.ts";

export function cancelPromptCorvantaDramaShot(
  host: CorvantaBackendHost,
  { projectId, shotId }: InDramaProject & { shotId: string },
): DramaProjectDocument {
  const project = dramaProject(host, projectId);
  if (!project) throw new Error("短剧项目不存在");
  // The jobs go first: `recordVideoLog` ignores events of cancelled jobs, so a late one can't
  // overwrite the log entry that is closed next.
  host.cancelDramaJobs((job) => job.projectId === projectId && job.shotId === shotId);
  endOpenVideoLog(host, projectId, { targetId: shotId }, { status: "cancelled", errorMessage: "镜头视频生成已取消" });
  return project;
}

export function cancelDramaJobs(host: CorvantaBackendHost, isMeant: (job: DramaGenerationJob) => boolean): void {
  for (const job of host.dramaGenerationQueue.list()) {
    if (isDramaGenerationUnderWay(job.status) && isMeant(job)) host.dramaGenerationQueue.cancel(job.id);
  }
}

/** For `whenSaved`: whoever is told that an order failed must not find its videos paid for later. */
export function watchDramaOrders(host: CorvantaBackendHost) {
  // Read at the call, so it has to run before the order. If jobs 1 and 2 are known and the order
  // adds 3, the returned function cancels only 3, and only if it belongs to the project.
  const known = new Set(host.dramaGenerationQueue.list().map(({ id }) => id));
  return ({ project }: { project: DramaProjectDocument }): void =>
    host.cancelDramaJobs(({ id, projectId }) => projectId === project.id && !known.has(id));
}
