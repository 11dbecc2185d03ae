/*
 * Turns the stored queue member back into jobs at a start, leaving out single entries that fail
 * the shape check and refusing the member as a whole when it holds no list.
 */
import type { DramaGenerationJob } from "../../../../shared/drama/generation-records.ts";
import { DRAMA_GENERATION_STATUSES } from "../../../../shared/drama/generation-records.ts";
import { isCount, isOneOf, isRecord, isText } from "../../../../shared/rules.ts";
import type { StoredRecords } from "../../../core/storage/stored-records.ts";

const MEMBER = "promptCorvantaDramaGenerationQueue";

/** A damaged job costs only itself: its video can't be fetched any more, but the application starts. */
export function storedDramaJobs(stored: StoredRecords): DramaGenerationJob[] {
  // An absent member means an empty queue, so a first start isn't taken for damage.
  const state = stored.document[MEMBER] ?? { jobs: [] };
  const jobs = isRecord(state) && Array.isArray(state.jobs) ? state.jobs : stored.refuse(MEMBER);
  const valid = stored.validOf(MEMBER, jobs, isStoredJob) as DramaGenerationJob[];
  if (valid.length < jobs.length) console.warn(`[drama] Left out ${jobs.length - valid.length} damaged video jobs.`);
  return valid;
}

function isStoredJob(job: unknown): boolean {
  if (!isRecord(job) || !isOneOf(DRAMA_GENERATION_STATUSES)(job.status)) return false;
  const { id, jobId, request, nextAttemptAt } = job;
  const texts = [id, job.projectId, job.shotId, job.attemptId, job.providerId, job.prompt, job.createdAt];
  // A request without a jobId falls back to the job's own id and so passes; one that names another
  // job, say "b" inside job "a", makes the job count as damaged.
  const names = isRecord(request) && request.jobId ? request.jobId : id;
  return (
    texts.every(isText) &&
    id !== "" &&
    (!jobId || jobId === id) &&
    names === id &&
    (request === undefined || isRecord(request)) &&
    [job.runCount, job.maxAttempts].every(isCount) &&
    (nextAttemptAt == null || Number.isFinite(Date.parse(String(nextAttemptAt))))
  );
}
