/*
 * Keeps the jobs that order videos, runs the due ones one after another through a worker, and
 * records how each run ends. enqueue stores a queued job, drain claims it, and the worker's answer
 * or error leads to succeeded, failed or queued again with a later time. State changes after the
 * start go through #change, which stores the new job, then calls persist, then onChange. A job
 * whose video is still being made goes back to the queue as polling and isn't counted as a
 * failure. It sets no timer: the owner asks nextWakeAt and drains again.
 */
import { randomUUID } from "node:crypto";
import { statSync } from "node:fs";
import { isAbsolute } from "node:path";
import { fileURLToPath } from "node:url";
import type {
  DramaGenerationJob,
  PromptCorvantaDramaGenerationQueueState,
} from "../../../../shared/drama/generation-records.ts";
import { nowIso } from "../../../core/clock.ts";
import { frozenRequest, type NewDramaJob } from "./frozen-request.ts";

/** Jobs are replaced and never changed, so whoever holds one has a copy. */
type Job = Readonly<DramaGenerationJob>;

export interface DramaQueueProgress {
  jobId?: string;
  phase?: string;
  providerStatus?: string;
  progressPercent?: number;
}

export interface DramaQueueResult {
  jobId?: string;
  outputUri?: string;
}

export interface DramaRunContext {
  /** Fires when the job is cancelled or the queue stops. */
  signal: AbortSignal;
  /** The job may have been ordered by an earlier run. */
  resumed: boolean;
  onProgress(progress: DramaQueueProgress): void;
}

export type DramaQueueWorker = (job: Job, context: DramaRunContext) => Promise<DramaQueueResult>;

export interface DramaQueueOptions {
  now?(): string;
  /**
   * Default for orders that bring no limit of their own; it counts failures, not polls.
   */
  maxAttempts?: number;
  retryDelayMs?: number;
  /** How long a video that is still being made is left alone. */
  pollDelayMs?: number;
  initial?: Pick<PromptCorvantaDramaGenerationQueueState, "jobs">;
  /** Is called before `onChange`, which may rely on what it stores. */
  persist?(snapshot: PromptCorvantaDramaGenerationQueueState): void;
  onChange?(job: Job): void;
}

/** The gateway is still making the video: not a failure, however long it takes. */
export class DramaVideoPendingError extends Error {
  readonly code = "velmora_video_pending";
  readonly velmoraTaskId: string;
  /** What keeps us from fetching it, such as a missing account. */
  readonly obstacle: string | null;

  constructor(velmoraTaskId: string, obstacle: string | null = null) {
    super("velmora_video_pending");
    this.velmoraTaskId = velmoraTaskId;
    this.obstacle = obstacle;
  }
}

/** A failure that another run of the same job may overcome. */
export class RetryableDramaError extends Error {
  /**
   * The queue reads this flag and not the class, so another error with retryable true is treated
   * alike.
   */
  readonly retryable = true;
}

const MAX_FAILURES = 3;
const RETRY_DELAY_MS = 1_000;

const messageOf = (error: unknown) => (error instanceof Error ? error.message : "");
const isOpen = ({ status }: Job) => status === "queued" || status === "running";

/** Runs the paid videos of all dramas, one run at a time. A job is never ordered again: another try is another job. */
export class PromptCorvantaDramaGenerationQueue {
  /** In the order of their creation. They are the history of what was paid for, and none is removed. */
  readonly #jobs = new Map<string, Job>();
  readonly #options: DramaQueueOptions;
  readonly #maxAttempts: number;
  readonly #retryDelayMs: number;
  readonly #pollDelayMs: number;
  /**
   * Set while a worker runs, and the way by which cancel and stop reach its signal.
   */
  #run: { id: string; controller: AbortController } | undefined;
  #draining: Promise<Job[]> | undefined;
  #stopped = false;

  constructor(options: DramaQueueOptions = {}) {
    this.#options = options;
    this.#maxAttempts = countOr(MAX_FAILURES, options.maxAttempts);
    this.#retryDelayMs = Math.max(0, Math.trunc(options.retryDelayMs ?? RETRY_DELAY_MS));
    // The floor of one second keeps a zero retry delay from turning polling into a tight loop; an
    // explicit pollDelayMs is taken as given.
    this.#pollDelayMs = options.pollDelayMs ?? Math.max(RETRY_DELAY_MS, this.#retryDelayMs);
    const interrupted: Job[] = [];
    for (const stored of options.initial?.jobs ?? []) {
      const job = this.#restored(stored);
      this.#jobs.set(job.id, job);
      if (stored.status === "running") interrupted.push(job);
    }
    // The persist and the calls come after the whole map is filled, so the snapshot has all jobs.
    // Without interrupted jobs no status has changed and nothing is stored.
    if (interrupted.length === 0) return;
    options.persist?.(this.snapshot());
    for (const job of interrupted) options.onChange?.(job);
  }

  /** Answers the job that exists already for this identity or attempt. */
  enqueue(input: NewDramaJob): Job {
    if (this.#stopped) throw new Error("Drama generation queue is stopped");
    const id = input.id || `drama-job-${randomUUID()}`;
    // Looking up the attempt too stops a second paid order for it under a fresh id.
    const existing = this.#jobs.get(id) ?? this.#jobOfAttempt(input);
    if (existing) {
      const { projectId, shotId, attemptId } = existing;
      if (
        projectId !== input.projectId ||
        attemptId !== input.attemptId ||
        (existing.id === id && shotId !== input.shotId)
      )
        throw new Error("Drama generation job identity belongs to another project or attempt");
      if (shotId !== input.shotId) throw new Error("Drama generation attempt identity belongs to another shot");
      return existing;
    }
    const request = frozenRequest(input, id);
    // It also becomes nextAttemptAt, so a new job is due as soon as that moment has come.
    const createdAt = input.createdAt ?? this.#now();
    const resolution = request.resolution ?? input.resolution;
    return this.#change({
      id,
      jobId: id,
      projectId: input.projectId,
      shotId: input.shotId,
      attemptId: input.attemptId,
      ...(input.episodeId && { episodeId: input.episodeId }),
      providerId: request.providerId,
      prompt: request.prompt,
      durationMs: input.durationMs,
      ...(input.ownerId !== undefined && { ownerId: input.ownerId }),
      mode: input.mode,
      ...(resolution !== undefined && { resolution }),
      request,
      references: structuredClone(request.references ?? []),
      createdAt,
      updatedAt: createdAt,
      status: "queued",
      runCount: 0,
      maxAttempts: countOr(this.#maxAttempts, input.maxAttempts),
      nextAttemptAt: createdAt,
      outputUri: null,
      errorMessage: null,
      ...(input.target && { target: input.target }),
      ...(input.canvasNodeId && { canvasNodeId: input.canvasNodeId }),
    });
  }

  claimNext(at = this.#now()): Job | undefined {
    const jobs = [...this.#jobs.values()];
    // One run at a time: #run covers this queue's worker, and the status covers a job claimed from
    // outside drain.
    if (this.#stopped || this.#run || jobs.some(({ status }) => status === "running")) return undefined;
    const moment = Date.parse(at);
    const due = jobs.filter(
      ({ status, nextAttemptAt }) => status === "queued" && !(nextAttemptAt && Date.parse(nextAttemptAt) > moment),
    );
    // A video that isn't ordered yet doesn't wait for those that the gateway is making.
    const next = due.find(({ phase }) => phase !== "polling") ?? due[0];
    if (!next) return undefined;
    const { runCount, phase = "submitting" } = next;
    // runCount grows at the claim and not at the end, so a run cut short by a crash still counts.
    return this.#change({
      ...next,
      status: "running",
      runCount: runCount + 1,
      phase,
      updatedAt: at,
      nextAttemptAt: null,
    });
  }

  updateProgress(id: string, progress: DramaQueueProgress, at = this.#now()): Job {
    const job = this.#known(id);
    // A late report for a job that has ended is ignored and not an error.
    if (this.#stopped || job.status !== "running") return job;
    checkIdentity(job, progress);
    const { phase, providerStatus, progressPercent } = progress;
    // Written as a negation so that NaN is refused too.
    if (progressPercent !== undefined && !(progressPercent >= 0 && progressPercent <= 100))
      throw new Error("Drama generation progress must be between 0 and 100");
    return this.#change({
      ...job,
      ...(phase !== undefined && { phase }),
      ...(providerStatus !== undefined && { providerStatus }),
      ...(progressPercent !== undefined && { progressPercent }),
      updatedAt: at,
    });
  }

  succeed(id: string, result: DramaQueueResult, at = this.#now()): Job {
    const job = this.#known(id);
    if (this.#stopped || job.status === "cancelled") return job;
    requireRunning(job);
    checkIdentity(job, result);
    // localVideo may throw while the new job is being built. Nothing is stored then, the job is
    // still running, and #drain can pass the error to #setBack.
    return this.#change({
      ...job,
      status: "succeeded",
      updatedAt: at,
      outputUri: localVideo(result.outputUri),
      errorMessage: null,
      nextAttemptAt: null,
      progressPercent: 100,
      providerStatus: "succeeded",
      retryable: false,
    });
  }

  fail(id: string, message: string, at = this.#now(), retryable = true): Job {
    const job = this.#known(id);
    if (this.#stopped || job.status === "cancelled") return job;
    requireRunning(job);
    // Runs that only found the video unfinished don't count. With runCount 6 and 5 polls there is
    // 1 failure.
    const failures = job.runCount - (job.pendingPollCount ?? 0);
    const isRetried = retryable && failures < job.maxAttempts;
    // The wait doubles with each failure: 1000 ms after the first and 2000 after the second by
    // default. With a limit of 3 the third isn't retried. retryable stays true there, since it
    // tells of the error and not of the tries left.
    return this.#change({
      ...job,
      status: isRetried ? "queued" : "failed",
      updatedAt: at,
      errorMessage: message || "Generation failed",
      outputUri: null,
      nextAttemptAt: isRetried ? later(at, this.#retryDelayMs * 2 ** Math.max(0, failures - 1)) : null,
      retryable,
    });
  }

  cancel(id: string, at = this.#now()): Job {
    const job = this.#known(id);
    if (this.#stopped || !isOpen(job)) return job;
    const errorMessage = "Generation cancelled";
    const end = { updatedAt: at, nextAttemptAt: null, errorMessage, retryable: false };
    const cancelled = this.#change({ ...job, ...end, status: "cancelled" });
    // The status is stored before the signal fires, so whatever the worker does on abort meets a
    // cancelled job.
    if (this.#run?.id === id) this.#run.controller.abort();
    return cancelled;
  }

  /** Runs all jobs that are due, and answers those that the runs settled. */
  drain(worker: DramaQueueWorker): Promise<Job[]> {
    if (this.#stopped) return Promise.resolve([]);
    // Calls during a drain share its promise, and the worker they pass isn't used. Clearing the
    // field in finally lets the next call start afresh even after an error.
    this.#draining ??= this.#drain(worker).finally(() => {
      this.#draining = undefined;
    });
    return this.#draining;
  }

  stop(): void {
    this.#stopped = true;
    // The job keeps its running status, which is what a later start takes as the mark of an
    // interrupted run.
    this.#run?.controller.abort();
  }

  dispose(): void {
    this.stop();
  }

  retry(id: string): never {
    this.#known(id);
    throw new Error("Create a new generation attempt and job identity to retry");
  }

  nextWakeAt(): string | undefined {
    if (this.#stopped) return undefined;
    // A queued job without a time counts as due now. The answer may lie in the past.
    const due = this.list().flatMap(({ status, nextAttemptAt }) =>
      status === "queued" ? [nextAttemptAt ?? this.#now()] : [],
    );
    return due.sort((one, other) => Date.parse(one) - Date.parse(other))[0];
  }

  get(id: string): Job | undefined {
    return this.#jobs.get(id);
  }

  list(): Job[] {
    return [...this.#jobs.values()];
  }

  snapshot(): PromptCorvantaDramaGenerationQueueState {
    return { schemaVersion: 1, jobs: this.list() };
  }

  async #drain(worker: DramaQueueWorker): Promise<Job[]> {
    const settled: Job[] = [];
    // The caller has its answer before the first job changes.
    await Promise.resolve();
    // Asks afresh each time, so jobs that were added or fell due during a run are taken in the
    // same drain.
    for (let job = this.claimNext(); job; job = this.claimNext()) {
      const { id } = job;
      const controller = new AbortController();
      this.#run = { id, controller };
      try {
        // From the second run on, or with a phase other than submitting, the worker is told that
        // an order may exist already.
        const result = await worker(job, {
          signal: controller.signal,
          resumed: job.runCount > 1 || job.phase !== "submitting",
          onProgress: (progress) => this.updateProgress(id, progress),
        });
        // After a stop neither an answer nor an error is recorded.
        if (!this.#stopped) settled.push(this.succeed(id, result));
      } catch (error) {
        if (!this.#stopped) settled.push(this.#setBack(id, error));
      } finally {
        this.#run = undefined;
      }
    }
    return settled;
  }

  #setBack(id: string, error: unknown): Job {
    const job = this.#known(id);
    const at = this.#now();
    // A cancelled job skips this branch, and fail below returns it unchanged.
    if (job.status === "running" && isPendingReport(job, error)) {
      return this.#change({
        ...job,
        pendingPollCount: (job.pendingPollCount ?? 0) + 1,
        status: "queued",
        phase: "polling",
        errorMessage: error.obstacle,
        retryable: true,
        updatedAt: at,
        nextAttemptAt: later(at, this.#pollDelayMs),
      });
    }
    const isRetryable = error instanceof Error && "retryable" in error && error.retryable === true;
    return this.fail(id, messageOf(error), at, isRetryable);
  }

  #restored(stored: DramaGenerationJob): Job {
    const jobId = stored.jobId || stored.id;
    // The request is frozen again, so a stored job whose request names another jobId throws here.
    const request = frozenRequest(stored, jobId);
    const job = { ...stored, jobId, request, references: structuredClone(request.references ?? []) };
    if (job.status !== "running") return job;
    const now = this.#now();
    // Queued and due now. runCount stays, which makes the next run a resumed one.
    return {
      ...job,
      status: "queued",
      nextAttemptAt: now,
      errorMessage: "Recovered after host restart",
      updatedAt: now,
    };
  }

  #change(job: Job): Job {
    // The map comes first because the snapshot is taken from it.
    this.#jobs.set(job.id, job);
    this.#options.persist?.(this.snapshot());
    this.#options.onChange?.(job);
    return job;
  }

  #jobOfAttempt({ projectId, attemptId }: NewDramaJob): Job | undefined {
    return this.list().find((job) => job.projectId === projectId && job.attemptId === attemptId);
  }

  #known(id: string): Job {
    const job = this.#jobs.get(id);
    if (!job) throw new Error(`Drama generation job ${id} not found`);
    return job;
  }

  #now(): string {
    return this.#options.now?.() ?? nowIso();
  }
}

export const createPromptCorvantaDramaGenerationQueue = (
  options?: DramaQueueOptions,
): PromptCorvantaDramaGenerationQueue => new PromptCorvantaDramaGenerationQueue(options);

const later = (at: string, delayMs: number) => new Date(Date.parse(at) + delayMs).toISOString();

/**
 * Fractions are cut off and the result is at least 1: 2.9 gives 2, 0 gives 1, and NaN or infinity
 * gives the fallback.
 */
const countOr = (fallback: number, count: number | undefined) =>
  count !== undefined && Number.isFinite(count) ? Math.max(1, Math.trunc(count)) : fallback;

function requireRunning({ id, status }: Job): void {
  if (status !== "running") throw new Error(`Drama generation job ${id} is not running`);
}

function checkIdentity({ jobId }: Job, reported: { jobId?: string }): void {
  if (reported.jobId && reported.jobId !== jobId)
    throw new Error("Drama generation report belongs to another job identity");
}

/**
 * Only an order with this billing, and with a task to ask for, can be polled. Otherwise the same
 * error has no retryable flag and fails the job.
 */
function isPendingReport({ request }: Job, error: unknown): error is DramaVideoPendingError {
  const isBilled =
    request.providerId === "velmora" && request.billingMode === "velmora" && request.billingVersion === 1;
  return isBilled && error instanceof DramaVideoPendingError && error.velmoraTaskId !== "";
}

function localVideo(uri: string | undefined): string {
  if (!uri) throw new Error("Generation returned no local video artifact");
  const path = uri.startsWith("file:") ? fileURLToPath(uri) : uri;
  if (!isAbsolute(path)) throw new Error("Generated video artifact must be an absolute local file");
  // A missing path gives undefined instead of an exception, so it ends in the same message as a
  // folder or an empty file.
  const file = statSync(path, { throwIfNoEntry: false });
  if (!file?.isFile() || file.size === 0) throw new Error("Generated video artifact is missing or empty");
  return path;
}
