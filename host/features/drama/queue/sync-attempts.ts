import type {
  DramaGenerationJob,
  PromptCorvantaDramaGenerationQueueState,
} from "../../../../shared/drama/generation-records.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";

export const isOfCanvas = ({ target, canvasNodeId }: DramaGenerationJob): boolean =>
  target === "canvas" && Boolean(canvasNodeId);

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
      const { status, jobId, outputUri, errorMessage } = job;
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
