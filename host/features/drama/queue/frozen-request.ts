/*
 * Builds the request that a queued job is bound to, either as a deep copy of the one it was given
 * or from the job's own fields.
 */
import type { DramaGenerationJob, DramaGenerationRequest } from "../../../../shared/drama/generation-records.ts";
import { DEFAULT_DRAMA_RATIO } from "../../../../shared/drama/reading-rules.ts";

export interface NewDramaJob
  extends Pick<
      DramaGenerationJob,
      "projectId" | "shotId" | "attemptId" | "providerId" | "prompt" | "durationMs" | "mode"
    >,
    Partial<
      Pick<
        DramaGenerationJob,
        | "id"
        | "episodeId"
        | "ownerId"
        | "resolution"
        | "references"
        | "createdAt"
        | "maxAttempts"
        | "target"
        | "canvasNodeId"
      >
    > {
  request?: Omit<DramaGenerationRequest, "jobId"> & { jobId?: string };
}

/** The order that a job keeps for its whole life. A repeated run must send exactly what the first one sent. */
export function frozenRequest(job: NewDramaJob, jobId: string): DramaGenerationRequest {
  if (job.request) {
    // A missing jobId is filled in below; a different one would tie the order to another job.
    if (job.request.jobId && job.request.jobId !== jobId)
      throw new Error("Frozen request job identity differs from queue identity");
    return { ...structuredClone(job.request), jobId };
  }
  const references = structuredClone(job.references ?? []);
  // The mode follows from the references and not from job.mode. Durations round to whole seconds,
  // at least one: 5400 ms gives 5, and 400 ms rounds to 0 and is raised to 1.
  return {
    providerId: job.providerId,
    prompt: job.prompt,
    ratio: DEFAULT_DRAMA_RATIO,
    durationSeconds: Math.max(1, Math.round(job.durationMs / 1000)),
    mode: references.length > 0 ? "reference" : "text",
    ...(job.resolution && { resolution: job.resolution }),
    references,
    jobId,
  };
}
