import {
  type DramaGenerationJob,
  isDramaGenerationUnderWay,
  type PromptCorvantaDramaGenerationQueueState,
} from "../../../../shared/drama/generation-records.ts";
import { ORDER_UNCERTAIN } from "../../../../shared/drama/project-records.ts";
import { PROMPT_CORVANTA_IMAGE_FEEDBACK } from "../../../../shared/media/image-feedback.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";

export const isOfCanvas = ({ target, canvasNodeId }: DramaGenerationJob): boolean =>
  target === "canvas" && Boolean(canvasNodeId);

/** Between two looks at it, an ordered video only waits in our queue: the gateway is making it. */
const shownStatus = ({ status, phase }: DramaGenerationJob) =>
  status === "queued" && phase === "polling" ? "running" : status;

/** Shows in the projects how far their jobs have got. */
export function syncDramaQueueAttempts(
  host: CorvantaBackendHost,
  { jobs }: PromptCorvantaDramaGenerationQueueState,
): void {
  const byProject = Map.groupBy(jobs, ({ projectId }) => projectId);
  for (const { id, canvas, generationAttempts } of host.promptCorvantaDramaProjects.projects) {
    const ofProject = byProject.get(id) ?? [];
    const attempts = new Map(generationAttempts.map((attempt) => [attempt.id, attempt]));
    for (const job of ofProject) {
      const { jobId, outputUri, errorMessage } = job;
      const status = shownStatus(job);
      if (!isOfCanvas(job)) {
        const attempt = attempts.get(job.attemptId);
        if (attempt) Object.assign(attempt, { status, jobId, outputUri, errorMessage });
        continue;
      }
      const node = canvas?.nodes.find((candidate) => candidate.id === job.canvasNodeId);
      if (!node) continue;
      Object.assign(node, { status, jobId: jobId || node.jobId });
      if (errorMessage === null) delete node.errorMessage;
      else node.errorMessage = errorMessage;
    }
  }
}

/** The job of an ordered video was damaged on the disk. Without it nobody waits for the video, and its shot would wait for ever. */
export function endLostAttempts(host: CorvantaBackendHost): void {
  const jobIds = new Set(host.dramaGenerationQueue.list().map(({ jobId }) => jobId));
  for (const { generationAttempts } of host.promptCorvantaDramaProjects.projects) {
    for (const attempt of generationAttempts) {
      if (!isDramaGenerationUnderWay(attempt.status) || jobIds.has(attempt.jobId ?? "")) continue;
      const errorMessage = PROMPT_CORVANTA_IMAGE_FEEDBACK.submissionUncertain;
      Object.assign(attempt, { status: "failed", errorCode: ORDER_UNCERTAIN, errorMessage });
    }
  }
}
