// Records every video job before any work on it starts, and runs a few for each owner at a time. A job that may have
// reached a provider is only ever resumed.
import type { PromptCorvantaVideoGenerationRequest } from "../../../../shared/media/generation.ts";
import type { PromptAttachmentSnapshot } from "../../../../shared/session/queue/submission.ts";
import { nowIso } from "../../../core/clock.ts";

export interface VideoJobInput {
  id: string;
  /** A wallet's id, or the gateway account's. */
  ownerId: string;
  /** Equal for the same request. */
  fingerprint: string;
  request: PromptCorvantaVideoGenerationRequest;
  sessionId: string;
  projectPath: string;
  outputDirectory: string;
  referenceAttachments?: PromptAttachmentSnapshot[];
}

export const VIDEO_JOB_STATUSES = [
  "queued",
  "running",
  "deferred",
  "unknown",
  "succeeded",
  "failed",
  "cancelled",
] as const;

/** Never changed in place: a change replaces it. */
export interface PromptCorvantaVideoGenerationJob extends VideoJobInput {
  createdAt: string;
  updatedAt: string;
  /** "deferred" waits for its owner; "unknown" may still be at work at the provider. */
  status: (typeof VIDEO_JOB_STATUSES)[number];
  submissionStarted: boolean;
  mustResume: boolean;
  errorMessage: string | null;
}
type Job = PromptCorvantaVideoGenerationJob;

export interface PromptCorvantaVideoGenerationQueueState {
  schemaVersion: 1;
  jobs: readonly Readonly<Job>[];
}

export interface PromptCorvantaVideoQueueWorkerContext {
  resumeOnly: boolean;
  markSubmissionStarted(): void;
  defer(reason: string): void;
  markUnknown(reason: string): void;
}

/** Returning ends the job as its context was told, or else as a success; throwing fails it. */
export type VideoWorker = (job: Job, context: PromptCorvantaVideoQueueWorkerContext) => Promise<void>;

export interface VideoQueueOptions {
  now?(): string;
  concurrency?: number;
  maxIncomplete?: number;
  initial?: Pick<PromptCorvantaVideoGenerationQueueState, "jobs">;
  persist?(state: PromptCorvantaVideoGenerationQueueState): void;
}

interface Pass {
  worker: VideoWorker;
  ownerId?: string;
  /** The jobs that take a slot of their owner: those that run, and those that ended "unknown". */
  slots: Map<string, Job>;
  running: number;
  end: PromiseWithResolvers<void>;
}

export const isFinished = ({ status }: Job): boolean =>
  status === "succeeded" || status === "failed" || status === "cancelled";
const isSettled = (job: Job) => isFinished(job) || job.status === "unknown";
export const videoJobKey = ({ ownerId, id }: Pick<Job, "ownerId" | "id">): string => `${ownerId}:${id}`;

export type PromptCorvantaVideoGenerationQueue = ReturnType<typeof createPromptCorvantaVideoGenerationQueue>;

export function createPromptCorvantaVideoGenerationQueue(options: VideoQueueOptions = {}) {
  const { now = nowIso, initial } = options;
  const concurrency = Math.max(1, Math.floor(options.concurrency ?? 2));
  const maxIncomplete = Math.max(concurrency, Math.floor(options.maxIncomplete ?? 5));
  const jobs = new Map((initial?.jobs ?? []).map((job) => [videoJobKey(job), job]));
  const waiters = new Map<string, PromiseWithResolvers<Job>>();
  let pass: Pass | undefined;
  let isStopped = false;

  /** Shares the unchanged jobs with the snapshot before, so that a save encodes only what changed. */
  const snapshot = (): PromptCorvantaVideoGenerationQueueState => ({ schemaVersion: 1, jobs: [...jobs.values()] });
  const persist = () => options.persist?.(snapshot());

  function change(key: string, members: Partial<Job>): Job {
    const job = { ...jobs.get(key)!, ...members, updatedAt: now() };
    jobs.set(key, job);
    return job;
  }

  function tryToPersist(): void {
    try {
      persist();
    } catch {
      // The next change stores this one too, and nothing is submitted before `markSubmissionStarted` has succeeded.
    }
  }

  const servedBy = ({ ownerId }: Pass) => [...jobs.values()].filter((job) => !ownerId || job.ownerId === ownerId);

  function startJobs(current: Pass): void {
    const waiting = servedBy(current).filter(({ status }) => status === "queued" && !isStopped);
    waiting.sort((a, b) => Number(b.mustResume) - Number(a.mustResume) || a.createdAt.localeCompare(b.createdAt));
    for (const job of waiting) {
      if ([...current.slots.values()].filter(({ ownerId }) => ownerId === job.ownerId).length >= concurrency) continue;
      const started = change(videoJobKey(job), { status: "running" });
      current.slots.set(videoJobKey(job), job);
      current.running += 1;
      tryToPersist();
      queueMicrotask(() => run(current, started));
    }
    if (current.running > 0) return;
    pass = undefined;
    current.end.resolve();
  }

  async function run(current: Pass, job: Job): Promise<void> {
    const key = videoJobKey(job);
    const outcome = await outcomeOf(current.worker, job);
    current.running -= 1;
    if (outcome.status !== "unknown") current.slots.delete(key);
    if (!isStopped) {
      const ended = change(key, outcome);
      tryToPersist();
      if (isSettled(ended)) {
        waiters.get(key)?.resolve(ended);
        waiters.delete(key);
      }
    }
    startJobs(current);
  }

  async function outcomeOf(worker: VideoWorker, job: Job): Promise<Partial<Job>> {
    const key = videoJobKey(job);
    const outcome: Partial<Job> = { status: "succeeded", errorMessage: null };
    try {
      await worker(structuredClone(job), {
        resumeOnly: job.mustResume || job.submissionStarted,
        markSubmissionStarted() {
          if (jobs.get(key)!.submissionStarted) return;
          change(key, { submissionStarted: true });
          persist();
        },
        defer: (errorMessage) => void Object.assign(outcome, { status: "deferred", errorMessage }),
        markUnknown: (errorMessage) =>
          void Object.assign(outcome, { status: "unknown", errorMessage, mustResume: true }),
      });
      return outcome;
    } catch (error) {
      return { status: "failed", errorMessage: error instanceof Error ? error.message : "Video generation failed" };
    }
  }

  const interrupted = [...jobs].filter(([, { status }]) => status === "running");
  for (const [key, job] of interrupted)
    change(key, { status: "queued", mustResume: job.mustResume || job.submissionStarted });
  if (interrupted.length > 0) persist();

  return {
    snapshot,
    get: (ownerId: string, id: string): Job | null => structuredClone(jobs.get(videoJobKey({ ownerId, id })) ?? null),

    /** Starts nothing. Returns the existing job for a repeated request. */
    enqueue(input: VideoJobInput): Job {
      const existing = jobs.get(videoJobKey(input));
      if (existing && existing.fingerprint !== input.fingerprint) throw new Error("video_queue_conflict");
      if (existing) return structuredClone(existing);
      const incomplete = [...jobs.values()].filter((job) => job.ownerId === input.ownerId && !isFinished(job));
      if (incomplete.length >= maxIncomplete) throw new Error("video_queue_full");
      const createdAt = now();
      const job: Job = {
        ...input,
        createdAt,
        updatedAt: createdAt,
        status: "queued",
        submissionStarted: false,
        mustResume: false,
        errorMessage: null,
      };
      jobs.set(videoJobKey(job), structuredClone(job));
      persist();
      return job;
    },

    /** Runs the jobs of the owner, or of all. While a pass runs, that one is returned, whomever it serves. */
    drain(worker: VideoWorker, ownerId?: string): Promise<void> {
      if (pass) return pass.end.promise;
      if (isStopped) return Promise.resolve();
      const current: Pass = { worker, ownerId, slots: new Map(), running: 0, end: Promise.withResolvers() };
      pass = current;
      for (const job of servedBy(current)) {
        if (job.status !== "deferred" && job.status !== "unknown") continue;
        change(videoJobKey(job), { status: "queued", mustResume: job.mustResume || job.status === "unknown" });
      }
      startJobs(current);
      return current.end.promise;
    },

    /** Lets the running pass start the jobs that were enqueued since it last chose. */
    chooseAgain(): void {
      if (pass) startJobs(pass);
    },

    /** Resolves when the job has ended or become "unknown". */
    async waitFor(ownerId: string, id: string): Promise<Job> {
      const key = videoJobKey({ ownerId, id });
      const job = jobs.get(key);
      if (!job) throw new Error("video_queue_job_missing");
      if (isSettled(job)) return structuredClone(job);
      if (!waiters.has(key)) waiters.set(key, Promise.withResolvers());
      return structuredClone(await waiters.get(key)!.promise);
    },

    /** For good. What runs stays "running", and the next restore resumes it. */
    stop(): void {
      isStopped = true;
    },
  };
}
