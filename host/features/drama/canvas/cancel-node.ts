/*
 * Cancels the picture of a canvas node: ends its jobs, closes the newest image log entry that is
 * still under way, and marks the node.
 */
import { isDramaGenerationUnderWay } from "../../../../shared/drama/generation-records.ts";
import type { DramaProjectDocument } from "../../../../shared/drama/project-records.ts";
import type { InDramaCanvasNode } from "../../../../shared/drama/requests.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import { requireCanvasNode } from "./find-node.ts";

/** The gateway draws on, and the image is ignored when it comes. */
export function cancelPromptCorvantaDramaCanvasNode(
  host: CorvantaBackendHost,
  place: InDramaCanvasNode,
): DramaProjectDocument {
  const { jobId } = requireCanvasNode(host, place).node;
  if (jobId) host.cancelDramaJobs((job) => job.jobId === jobId);

  // Looked up anew, because cancelling jobs runs other code that may touch the records.
  const { project, node } = requireCanvasNode(host, place);
  const entry = project.generationLogs?.findLast(
    ({ type, targetId, status }) => type === "image" && targetId === node.id && isDramaGenerationUnderWay(status),
  );
  if (entry) {
    const end = { status: "cancelled", updatedAt: new Date().toISOString(), errorMessage: "画布生图已取消" } as const;
    host.recordDramaGenerationLog(project.id, { ...entry, ...end }, "cancelled");
  }
  // The job id stays on the node: a later click uses it to tell whether the run still goes on.
  node.status = "cancelled";
  host.schedulePersist();
  return project;
}
